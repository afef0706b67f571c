#pragma once
// The file dialogs and the about box that the programs of the suite share. All are modal and answer true when the
// user confirmed. `regKey` names the calling product, whose settings they use; `folder` is shown first, and where it
// is empty or gone, the user's documents.
// What nothing here calls is there for other programs of the suite.

#include "platform/productkey.h"

#include <QImage>
#include <QString>

inline const QString BuiltInRegKey = SuiteRegKey + QStringLiteral("3D Domiva Designer XEL 4");

/// Chooses a design or a floor plan by its picture and comment. The desktop has no dialog that could show these,
/// so all five lead to the library's own. Cancel leaves the path as it was; only the two with a T empty it.
bool DomivaOpenDialog(QString &path, const QString &folder);
bool DomivaOpenDialogEx(QString &path, const QString &folder, const QString &regKey);
bool DomivaOpenDialogEx2(QString &path, const QString &folder, const QString &regKey, const QString &caption);
bool DomivaOpenTDialog(QString &path, const QString &folder, const QString &caption);
bool DomivaOpenTDialogEx(QString &path, const QString &folder, const QString &caption, const QString &regKey);

/// The same for a part file or a DXF drawing.
bool DomivaImportDialog(QString &path, const QString &folder, const QString &caption);

struct SaveChoice {
    QString folder, name; ///< the name with or without its ending
    QString comment;

    QString path() const { return folder + (folder.endsWith(u'/') ? QString() : QStringLiteral("/")) + name; }
};
/// Asks where a design is to be saved, and before it names an existing file. `picture` is what the file will show.
bool DomivaSaveDialog(SaveChoice &choice, const QImage &picture, const QString &caption);

enum class MoveMode { Move = 0, Copy = 1 };
/// Asks for another category of the parts library and sends the file there, under a numbered name where its own is
/// taken. False, with an empty `newPath`, also when that failed; the user has been told then, and nothing is lost.
bool DomivaPartsMoveDialog(MoveMode mode, const QString &source, QString &newPath);
bool DomivaPartsMoveDialogEx(MoveMode mode, const QString &source, QString &newPath, const QString &regKey);
/// The same, and the left or right twin of the file goes with it.
bool DomivaPartsMoveTDialog(MoveMode mode, const QString &source, QString &newPath, const QString &caption);
bool DomivaPartsMoveTDialogEx(MoveMode mode, const QString &source, QString &newPath, const QString &caption,
                              const QString &regKey);
/// For a room set, whose categories are the folders beside its own.
bool DomivaRoomSetMoveTDialogEx(MoveMode mode, const QString &source, const QString &caption);

/// Chooses a sample floor plan by size and direction, which are folders below `folder`, or by questions on living.
bool DomivaSampleDiruvaDialogEx(QString &path, const QString &folder, const QString &regKey);

bool DomivaAboutDialog(const QString &graphicsLibrary);
/// Shows nothing unless the product code has three characters.
bool DomivaAboutDialogEx(const QString &graphicsLibrary, const QString &regKey, const QString &productCode,
                         const QString &productTitle);

/// The name of a product's key in the settings store, where this program's keys stand at the top.
inline QString productKey(const QString &regKey, const QString &name)
{
    return storedKey((regKey.isEmpty() ? BuiltInRegKey : regKey) + u'\\' + name);
}
