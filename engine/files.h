#pragma once
// Undo records, scene files and scripts, reading files without a scene, imports and exports.

#include "engine/basics.h"
#include "engine/scene.h"
#include <QByteArray>
#include <QImage>
#include <QString>
#include <functional>
#include <map>
#include <memory>
#include <optional>

enum FileCode {            // results of file functions; 0 and more is success
    FileFailed = -1,       // anything else
    FileUnreadable = -2,   // missing, no permission to read, read error
    FileWrongKind = -3,    // not a file of this format
    FileTooNew = -4,       // written by a later version
    FileDamaged = -5,      // lengths, counts or check sums do not fit
    FileNoPermission = -6, // the target may not be written
    FileDiskFull = -7,
    FileNoMemory = -8,
    FileTextureMissing = -21, // a referenced texture file could not be saved
};

// Undo
struct OperationTag {
    int type = 0;
    QString caption;
    bool onlyViews = false; // the step changed nothing else
    bool isApart = false;   // and joins no other that did so, either
};

/// All changes until the end become one step; locks, display switches and the selection don't. Ends an open record.
int Qmi_BeginRecord(int type, const QString &caption);
/// Drops what could be redone. Where nothing has changed it makes no step and drops nothing; where only the views have,
/// neither, and the step joins the newest one if that is of this kind, too, unless one of them is to stay apart. -1
/// when none is open.
int Qmi_EndRecord(bool apart = false);
/// Takes everything back and leaves no step; -1 when none is open.
int Qmi_CancelRecord();

/// Makes the newest step and the `former` one, right before it, a single step, and gives its id. -1 when the former
/// lies elsewhere, or both together come to nothing.
int Qmi_JoinSteps(int former);

/// Off: changes belong to no step, and older steps leave them alone.
void Qmi_EnableUndo(bool on);
/// How many edits are kept, with the looking around between them; negative means 16.
void Qmi_SetUndoLevel(int steps);
/// Also drops an open record, without taking it back.
void Qmi_ClearUndo();
/// Level 1 is the newest step to undo, -1 the next to redo. Above 0, or -1 without such a step.
int Qmi_GetLastOperationID(int level);
/// Type and caption as given to `Qmi_BeginRecord`.
bool Qmi_GetOperationTag(int id, OperationTag &tag);
/// Data of the program that undo with the scene: `get` is asked at both ends of a record, `set` takes them back.
void Qmi_RegisterAppState(int state, std::function<QByteArray()> get, std::function<void(const QByteArray &)> set);

// Reading and writing scenes
struct LoadInfo {
    QString name, comment;
    int saveOption = 0;
};
struct SaveOptions {
    QString comment;
    QImage thumbnail;   // becomes the picture at the start of the file
    int saveOption = 3; // kept in the file, given back by the next load
    bool force = false; // save although a texture's picture is missing
};

/// Parent -1: the file becomes the scene, and the result is 0. Else it becomes a new part there, without its lights and
/// views, and the result is its index. A `FileCode` on failure, which changes nothing.
int Qmi_LoadFile(int parent, const QString &path, LoadInfo *info = nullptr);
/// The scene (part 0) or one part, with all pictures. A failure leaves the old file whole.
int Qmi_SaveFile(int part, const QString &path, const SaveOptions &options);
/// The same without a thumbnail.
int Qmi_SaveFileToMemory(int part, QByteArray &out);
/// Of the file loaded last; below 13 is an old format.
int Qmi_GetLastFileVersion();

// Scripts

/// Adds the script's parts below the part; -1 is the root, with lights, views and background too. A refused script
/// leaves nothing behind, and the log names the place.
int Qmi_LoadScript(int part, const QString &path);
int Qmi_LoadScriptFromMemory(int part, const QByteArray &script);

// Files without a scene
struct PictureSize {
    int width = 0, height = 0, bits = 0;
    qint64 length = 0;
};
/// Of the picture that a file begins with; `length` is where data behind it begin. This section needs no engine.
int Qmi_GetBmpSize(const QString &path, PictureSize &size);

/// False when the file has none or can't be read.
bool Qmi_GetFileComment(const QString &path, QString &comment);
/// Those of its top part; false without any.
bool Qmi_GetFileAttribute(const QString &path, QString &maker, AttributeText &text);
/// Part 0 is the file's top part, -1 its header.
int Qmi_GetExtendBlockData(const QString &path, int part, int id, QByteArray &data);
class ExtendBlockFile
{ // the head of a file, read once
public:
    QString name() const; // of the file's top part
    int data(int part, int id, QByteArray &data);

private:
    friend std::optional<ExtendBlockFile> Qmi_OpenExtendBlock(const QString &path);
    QString m_name;
    std::map<int, QByteArray> m_blocks, m_headerBlocks;
};
/// For several blocks of one file; nothing for a damaged one.
std::optional<ExtendBlockFile> Qmi_OpenExtendBlock(const QString &path);

// Imports and exports
struct DxfOptions {
    int face = 1, polyline = 1, mesh = 1, unit = 1;
};
/// The drawing's surfaces as a new part with a shape for each layer; gives its index. `leftOut` tells how many entities
/// had none that could be read, by the kind as the file calls it.
int Qmi_DXFRead(int parent, const QString &path, const DxfOptions &options, std::map<QString, int> *leftOut = nullptr);
/// What the perspective shows of the part, as a scene for the ray tracer.
int Qmi_RaytraceFileOut(int part, const QString &path, int width, int height);
