#pragma once
// From the choices of the arrangement palette, through the catalogue of effects, to the finished picture.

#include <QImage>
#include <QLineF>
#include <span>

enum ArtEffectType { NoArtEffect = 0, PaintEffect = 1, PencilEffect = 2, StippleEffect = 3 };
struct ArrangePaletteSettings {
    ArtEffectType artEffect = NoArtEffect;
    int artLevels[3] = {1, 1, 1}; ///< 1 to 3; each effect keeps its own
    int outlineLevel = 0;         ///< 0 to 3
    QRgb outlineColour = qRgb(0, 0, 0);
    int brightness = 0, contrast = 0; ///< -5 to 5
};

/// One level of one effect.
struct ArrangeButton {
    QString Command, Type;
    QStringList Params;
};
struct ArrangeGroup {
    QString Caption;
    std::vector<ArrangeButton> buttons;
};
using ArrangeCatalog = std::vector<ArrangeGroup>;
using ArrangeEffectList = std::vector<ArrangeButton>;

/// Empty when the file is missing.
ArrangeCatalog LoadArrangeIni(const QString &path);
/// Art effect, outline, tones, as far as they are chosen and the catalogue has them.
ArrangeEffectList UpdateSelectedArrange(const ArrangeCatalog &catalog, const ArrangePaletteSettings &settings);

namespace ILUtil
{
/// "10,20,30"; `missing` for any other text.
QRgb RGBTextToColor(const QString &text, QRgb missing);
bool needsOutlines(const ArrangeEffectList &effects);
/// On any thread. The art effect comes last, wherever it stands. Null when a parameter is missing or no number.
QImage ILUTL_ArrangeImage(const ArrangeEffectList &effects, QImage picture, std::span<const QLineF> outlines);
} // namespace ILUtil
