/*
 * Wraps the engine's material functions so that they answer with error codes, and keeps the
 * material data of a colour or texture in step with its values. Queries go from an open handle to
 * its material block, mostly through give, which turns a missing value into QtmNoTag. Updates
 * fetch the stored block, rework it with the present values and store it again.
 */
#include "HostUtil/qtm.h"

#include "engine/blocks.h"
#include "engine/materialblock.h"

namespace
{
// The caller's value stays untouched when nothing was found.
template <class T> int give(const std::optional<T> &found, T &value)
{
    if (found)
        value = *found;
    return found ? 0 : int(QtmNoTag);
}

int replace(QtmData &data, const QByteArray &updated)
{
    // An empty result is taken as the sign of failure.
    if (updated.isEmpty())
        return QtmFailed;
    data = updated;
    return 0;
}

// The function passed in decides whether owner is a colour or a texture. Its result must be
// exactly 0; a positive one counts as a failure, too.
int storeFile(int owner, const QString &path, int (*store)(int, int, const QByteArray &))
{
    const QtmHandle file = OpenQTB(path);
    if (!file)
        return QtmNotOpened;
    return store(owner, MaterialDataBlock, QTMCreateData(file)) == 0 ? 0 : int(QtmFailed);
}
} // namespace

int QTMOpen(const QString &path, QtmHandle &file)
{
    // The handle is overwritten either way, so after a failure it no longer holds the file it had
    // before.
    file = OpenQTB(path);
    return file ? 0 : int(QtmNotOpened);
}

// The exchange empties the handle and tells whether it held a file, so a second close gives
// QtmNoFile.
int QTMClose(QtmHandle &file) { return std::exchange(file, std::nullopt) ? 0 : int(QtmNoFile); }

bool IsQtmColorFile(const QString &path) { return IsColor(path); }

int QTMGetAttributeLong(const QtmHandle &file, const QString &name, int &value)
{
    if (!file)
        return QtmNoFile;
    const MaterialBlock &block = file->block();
    // A name with just a text is of the wrong class; one with neither gives QtmNoTag.
    return !block.integer(name) && block.text(name) ? int(QtmWrongClass) : give(block.integer(name), value);
}

int QTMGetAttributeData(const QtmHandle &file, const QString &name, QString &text)
{
    if (!file)
        return QtmNoFile;
    const MaterialBlock &block = file->block();
    // The integer is looked for first: the class is wrong even if the name has a text as well.
    return block.integer(name) ? int(QtmWrongClass) : give(block.text(name), text);
}

int QTMGetMappingDesc(const QtmHandle &file, TextureFileMapping &mapping)
{
    return file ? give(file->block().mapping(), mapping) : int(QtmNoFile);
}

int QTMGetMappingInfo(const QtmHandle &file, int &bumpKind, double &bumpValue, bool &realSize, Vec2 &size)
{
    TextureFileMapping mapping;
    // The error codes are all negative. The outputs are set after this test, so they keep their
    // values on a failure.
    if (const int code = QTMGetMappingDesc(file, mapping); code < 0)
        return code;
    bumpKind = mapping.bumpKind;
    bumpValue = mapping.bumpValue;
    realSize = mapping.realSize;
    size = {mapping.width, mapping.height};
    return 0;
}

int QTMGetRefInfo(const QtmHandle &file, TextureSurface &surface)
{
    return file ? give(file->block().surface(), surface) : int(QtmNoFile);
}

int QTMGetSpecularInfo(const QtmHandle &file, Color3 &specular, Color3 &emission, double &highlight)
{
    if (!file)
        return QtmNoFile;
    return file->block().highlight(specular, emission, highlight) ? 0 : int(QtmNoTag);
}

int QTMGetMaterialDesc(const QtmHandle &file, ColorRecord &record)
{
    if (!file)
        return QtmNoFile;
    record = file->block().color();
    return 0;
}

QtmData QTMCreateData(const QtmHandle &file) { return file ? GetQtmData(*file) : QtmData(); }

int QTMUpdateDataByMaterial(QtmData &data, const ColorRecord &record, const QString &name)
{
    return replace(data, UpdateQtmColorData(record, name, data));
}

int QTMUpdateDataByTexture(QtmData &data, int texture) { return replace(data, UpdateQtmTextureData(texture, data)); }

int QTMSaveColorFile(const QString &path, const QString &name, const QString &imagePath, const ColorRecord &record,
                     const QtmData &data)
{
    return SaveQtmFile(path, record, name, data, imagePath);
}

int CreateQtmColorExtendInfo(int color, const QString &path)
{
    return storeFile(color, path, Qmi_SetColorExtendBlockData);
}

int CreateQtmTextureExtendInfo(int texture, const QString &path)
{
    return storeFile(texture, path, Qmi_SetTextureExtendBlockData);
}

int LoadQtmColorExtendInfo(const QString &path, ColorRecord &record, QString &name, QtmData &data)
{
    const QtmHandle file = OpenQTB(path);
    if (!file)
        return QtmNotOpened;
    // Set before the colour is read, so with QtmNoTag the data are already those of the file.
    data = QTMCreateData(file);
    return GetRXCData(*file, record, name) < 0 ? int(QtmNoTag) : 0;
}

int SetQtmColorExtendInfo(int color, const QtmData &data)
{
    return Qmi_SetColorExtendBlockData(color, MaterialDataBlock, data);
}

bool CompQtmColorExtendInfo(const QtmData &data, int color)
{
    QtmData own;
    return Qmi_GetColorExtendBlockData(color, MaterialDataBlock, own) > 0 && own == data;
}

void UpdateQtmColorExtendInfo(int color)
{
    QtmData data;
    ColorRecord record;
    QString name;
    // The tests run from left to right: a colour without a block ends the chain before its values
    // are read, and a failed update ends it before anything is stored.
    if (Qmi_GetColorExtendBlockData(color, MaterialDataBlock, data) > 0 && Qmi_GetColor(color, record, name) >= 0 &&
        QTMUpdateDataByMaterial(data, record, name) == 0)
        SetQtmColorExtendInfo(color, data);
}

void UpdateQtmTextureExtendInfo(int texture)
{
    QtmData data;
    // Unlike with a colour, no values are fetched here: the update is given the texture's number
    // instead.
    if (Qmi_GetTextureExtendBlockData(texture, MaterialDataBlock, data) > 0 &&
        QTMUpdateDataByTexture(data, texture) == 0)
        Qmi_SetTextureExtendBlockData(texture, MaterialDataBlock, data);
}
