#pragma once
// What the files of parts and materials tell about their product. Read without an engine; of a damaged file,
// whatever is sound.

#include "engine/materials.h"

#include <QImage>
#include <QString>
#include <optional>

namespace proppane
{

struct PartsDetailRecord {
    QString Series, ProductName, Color, PriceUnit, SizeW, SizeD, SizeH, Feature, Material, Style, Maker, Name;
    QString ModelNumber, Price, Remarks;

    double PowerNormal = 0, PowerSummer = 0, PowerWinter = 0, PowerStandby = 0, Generation = 0;
    QString PowerUnit, GenerationUnit;
};

struct PartDetails {
    PartsDetailRecord record;
    QByteArray photo; ///< a picture file; empty for none
};
/// The texts come from the part's extension blocks, or else from the attributes of its model.
/// Nothing when the file is no model file.
std::optional<PartDetails> readPartDetails(const QString &path);

struct PictureAttributes {
    PartsDetailRecord record;                  ///< `SizeH` is the length, `SizeD` the thickness
    std::optional<TextureFileMapping> mapping; ///< nothing for a plain picture
    QList<QByteArray> photos;                  ///< picture files that show the material in use
};
/// Nothing when the file does not begin with a whole picture.
std::optional<PictureAttributes> readPictureDetails(const QString &path);

} // namespace proppane
