#pragma once
// Material files, and their data in the scene: a colour or texture that came from such a file keeps the file's
// material block as an extension block, which follows its values. Results are 0 or a `QtmErrorCode`.
// What nothing here calls is there for other programs of the suite.

#include "engine/materials.h"

enum QtmErrorCode { QtmFailed = -1, QtmNoFile = -2, QtmNotOpened = -3, QtmNoTag = -4, QtmWrongClass = -5 };

using QtmHandle = std::optional<QtbFile>;
/// The material data of one file; empty without any.
using QtmData = QByteArray;

int QTMOpen(const QString &path, QtmHandle &file);
int QTMClose(QtmHandle &file);
bool IsQtmColorFile(const QString &path);

/// Product information by its name.
int QTMGetAttributeLong(const QtmHandle &file, const QString &name, int &value);
int QTMGetAttributeData(const QtmHandle &file, const QString &name, QString &text);

int QTMGetMappingDesc(const QtmHandle &file, TextureFileMapping &mapping);
int QTMGetMappingInfo(const QtmHandle &file, int &bumpKind, double &bumpValue, bool &realSize, Vec2 &size);
int QTMGetRefInfo(const QtmHandle &file, TextureSurface &surface);
int QTMGetSpecularInfo(const QtmHandle &file, Color3 &specular, Color3 &emission, double &highlight);
/// The colour of a colour file; of a texture, white with its surface values.
int QTMGetMaterialDesc(const QtmHandle &file, ColorRecord &record);

/// Empty without a file.
QtmData QTMCreateData(const QtmHandle &file);
/// These leave the data as they were when they fail.
int QTMUpdateDataByMaterial(QtmData &data, const ColorRecord &record, const QString &name);
int QTMUpdateDataByTexture(QtmData &data, int texture);
inline constexpr auto &QTMUpdateColorFile = QTMUpdateDataByMaterial;
int QTMSaveColorFile(const QString &path, const QString &name, const QString &imagePath, const ColorRecord &record,
                     const QtmData &data = {});

/// The data of the file go to a colour or a texture of the scene.
int CreateQtmColorExtendInfo(int color, const QString &path);
int CreateQtmTextureExtendInfo(int texture, const QString &path);
int LoadQtmColorExtendInfo(const QString &path, ColorRecord &record, QString &name, QtmData &data);
int SetQtmColorExtendInfo(int color, const QtmData &data);
/// Whether the colour holds exactly these data; never for empty ones.
bool CompQtmColorExtendInfo(const QtmData &data, int color);
/// After a change of the values. One without material data is left alone.
void UpdateQtmColorExtendInfo(int color);
void UpdateQtmTextureExtendInfo(int texture);
