/*
 * Moves colours between files and the colour table of the engine. A colour file is a picture of
 * the colour followed by a material block with the values, so it can be viewed as a bitmap.
 * ColorFile carries the raw data along with record and name, which lets a colour be changed
 * without losing the rest of its block.
 */
#include "main/materials/colorfiles.h"

#include "HostUtil/qtm.h"
#include "engine/colorsample.h"
#include "engine/materialblock.h"
#include "engine/pictures.h"
#include "formats/filekinds.h"
#include "platform/files.h"

std::optional<ColorFile> RX_UTIL::LoadColorFile(const QString &path)
{
    ColorFile color;
    if (LoadQtmColorExtendInfo(path, color.record, color.name, color.data) < 0)
        return {};
    return color;
}

bool RX_UTIL::SaveColorFileFromImage(const QString &path, const ColorFile &color)
{
    // Data without a readable block gives a standard one. Only colour and name are replaced in it.
    MaterialBlock block = MaterialBlock::read(color.data).value_or(MaterialBlock::standard());
    block.setColor(color.record, color.name);
    const QImage sample = drawColorSample(color.record, {64, 64}, Qt::white, true);
    return replaceFile(path, bitmapFile(sample) + block.bytes()) == WriteResult::Done;
}

int RX_UTIL::SetColor(int color, const ColorRecord &record, const QString &name)
{
    const int result = Qmi_SetColor(color, record, name);
    if (result >= 0)
        UpdateQtmColorExtendInfo(color);
    return result;
}

// Looks for a colour with the same name and record before it creates one, so that using a file
// again need not add a duplicate. Returns -1 if the file cannot be read.
int Mai_GetColorIndexFromFile(const QString &path)
{
    const std::optional<ColorFile> file = RX_UTIL::LoadColorFile(path);
    if (!file)
        return -1;
    // For such a file the extra data must match as well, and a newly created colour receives it.
    const bool isProduct = fileKind(path) == FileTexture; // two products may look alike
    QString name;
    for (int color = Qmi_GetTopColorIndex(name); color >= 0; color = Qmi_GetNextColorIndex(color, name))
        if (ColorRecord record; name == file->name && Qmi_GetColor(color, record, name) >= 0 &&
                                record == file->record && (!isProduct || CompQtmColorExtendInfo(file->data, color)))
            return color;
    const int color = Qmi_CreateColor();
    if (Qmi_SetColor(color, file->record, file->name) >= 0 && isProduct)
        SetQtmColorExtendInfo(color, file->data);
    return color;
}
