#pragma once
// Colours as files (".rxc", ".qtm"): a picture of the colour's sample, and behind it the colour with its name.

#include "engine/materials.h"

struct ColorFile {
    ColorRecord record;
    QString name;
    QByteArray data; // the material block, with the product information; may be empty
};

namespace RX_UTIL
{
/// Nothing for a file that is gone, damaged or no colour.
std::optional<ColorFile> LoadColorFile(const QString &path);
/// With a new picture. An old file stays whole when this fails.
bool SaveColorFileFromImage(const QString &path, const ColorFile &color);
/// As `Qmi_SetColor`, and the colour's material data follow.
int SetColor(int color, const ColorRecord &record, const QString &name);
} // namespace RX_UTIL

/// The scene's colour with the name and the values of the file, made when there is none; -1 when it can't be read.
int Mai_GetColorIndexFromFile(const QString &path);
