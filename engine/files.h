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
    FileTextureMissing = -21, // a referenced texture file could not be saved
};

// Undo
struct OperationTag {
    int type = 0;
    QString caption;
};

int Qmi_BeginRecord(int type, const QString &caption);
int Qmi_EndRecord();
int Qmi_CancelRecord();

void Qmi_EnableUndo(bool on);
void Qmi_SetUndoLevel(int steps);
void Qmi_ClearUndo();
int Qmi_Undo(int steps);
int Qmi_Redo(int steps);
int Qmi_GetLastOperationID(int level);
bool Qmi_GetOperationTag(int id, OperationTag &tag);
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

int Qmi_LoadFile(int parent, const QString &path, LoadInfo *info = nullptr);
int Qmi_SaveFile(int part, const QString &path, const SaveOptions &options);
int Qmi_SaveFileToMemory(int part, QByteArray &out);
int Qmi_GetLastFileVersion();

// Scripts
int Qmi_LoadScript(int part, const QString &path);
int Qmi_LoadScriptFromMemory(int part, const QByteArray &script);

// Files without a scene
struct PictureSize {
    int width = 0, height = 0, bits = 0;
    qint64 length = 0;
};
int Qmi_GetBmpSize(const QString &path, PictureSize &size);

bool Qmi_GetFileComment(const QString &path, QString &comment);
bool Qmi_GetFileAttribute(const QString &path, QString &maker, AttributeText &text);
int Qmi_GetExtendBlock(const QString &path, int part, int id, int &length);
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
std::optional<ExtendBlockFile> Qmi_OpenExtendBlock(const QString &path);

int Qmi_SaveThumbnail(const QString &source, const QString &target);

// Imports and exports
struct DxfOptions {
    int face = 1, polyline = 1, mesh = 1, unit = 1;
};
int Qmi_DXFRead(int parent, const QString &path, const DxfOptions &options);
int Qmi_RaytraceFileOut(int part, const QString &path, int width, int height);
int Qmi_ConvertToJpegEx(const QString &source, const QString &target, int quality);
int Qmi_PartsDirInfFileOut(int part, const QString &path);
