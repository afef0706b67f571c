#include "main/output/arrange.h"

#include "companions/imagefx/imagefx.h"
#include "platform/inifile.h"

#include <cmath>

using namespace Qt::StringLiterals;

namespace
{
const QString ArtCommands[] = {u"PAINTS"_s, u"COLORPENCIL"_s, u"STIPPLE"_s};
const QString Outline = u"OUTLINE"_s, Contrast = u"CONTRAST"_s;

int rounded(double value) { return int(std::nearbyint(value)); }

/// The first `count` texts as numbers; empty when one is missing or none.
std::vector<int> numbers(const QStringList &texts, int count)
{
    std::vector<int> values;
    for (int i = 0; i < count; ++i) {
        bool isNumber = false;
        const double value = texts.value(i).toDouble(&isNumber);
        if (!isNumber || !(std::abs(value) < 32768))
            return {};
        values.push_back(rounded(value));
    }
    return values;
}

std::optional<ArrangeButton> FindArrangeButton(const ArrangeCatalog &catalog, const QString &caption,
                                               const QString &command, int level)
{
    for (const ArrangeGroup &group : catalog)
        for (const ArrangeButton &button : group.buttons)
            if (group.Caption == caption && button.Command == command && button.Type == QString::number(level))
                return button;
    return {};
}

QImage painted(const QImage &picture, const ArrangeButton &effect)
{
    const bool paints = effect.Command == ArtCommands[0], pencil = effect.Command == ArtCommands[1];
    const std::vector<int> p = numbers(effect.Params, paints ? 3 : 5);
    if (p.empty())
        return {};
    if (paints)
        return QMIL_WaterColorPaint(picture, 7 - p[0]);
    return QMIL_LineDrawing(picture, {p[0], p[1], p[2], p[3], p[4]}, pencil ? std::max(1, rounded(p[2] / 2.0)) : 0);
}
} // namespace

ArrangeCatalog LoadArrangeIni(const QString &path)
{
    const IniFile file(path);
    const auto count = [&](const QString &section, const QString &key) {
        return std::clamp(file.number(section, key), 0, 99);
    };
    ArrangeCatalog catalog(count(u"ArrangePalette"_s, u"GroupNum"_s));
    for (int g = 1; ArrangeGroup & group : catalog) {
        group.Caption = file.text(u"Group%1"_s.arg(g), u"Caption"_s);
        group.buttons.resize(count(u"Group%1"_s.arg(g), u"ArrangeNum"_s));
        for (int b = 1; ArrangeButton & button : group.buttons) {
            const QString section = u"Button"_s + QString::number(g) + QString::number(b++);
            button = {file.text(section, u"Command"_s), file.text(section, u"Type"_s), {}};
            for (int p = 1; p <= count(section, u"ParamNum"_s); ++p)
                button.Params << file.text(section, u"Param%1"_s.arg(p));
        }
        ++g;
    }
    return catalog;
}

ArrangeEffectList UpdateSelectedArrange(const ArrangeCatalog &catalog, const ArrangePaletteSettings &settings)
{
    ArrangeEffectList effects;
    if (const int art = settings.artEffect - 1; art >= 0)
        if (const auto effect = FindArrangeButton(catalog, u"アート効果"_s, ArtCommands[art], settings.artLevels[art]))
            effects.push_back(*effect);
    if (auto effect = FindArrangeButton(catalog, u"輪郭線"_s, Outline, settings.outlineLevel);
        effect && settings.outlineLevel > 0) {
        const QRgb colour = settings.outlineColour;
        for (int i = 2; i < std::min<qsizetype>(4, effect->Params.size()); ++i)
            effect->Params[i] = u"%1,%2,%3"_s.arg(qRed(colour)).arg(qGreen(colour)).arg(qBlue(colour));
        effects.push_back(*effect);
    }
    if (auto effect = FindArrangeButton(catalog, u"コントラスト"_s, Contrast, 1);
        effect && (settings.brightness != 0 || settings.contrast != 0)) {
        effect->Params = QStringList{QString::number(settings.brightness), QString::number(settings.contrast)};
        effects.push_back(*effect);
    }
    return effects;
}

QRgb ILUtil::RGBTextToColor(const QString &text, QRgb missing)
{
    const std::vector<int> parts = numbers(text.split(u','), 3);
    const auto part = [&](int i) { return std::clamp(parts[i], 0, 255); };
    return parts.empty() ? missing : qRgb(part(0), part(1), part(2));
}

bool ILUtil::needsOutlines(const ArrangeEffectList &effects)
{
    return std::ranges::find(effects, Outline, &ArrangeButton::Command) != effects.end();
}

QImage ILUtil::ILUTL_ArrangeImage(const ArrangeEffectList &effects, QImage picture, std::span<const QLineF> outlines)
{
    const ArrangeButton *art = nullptr;
    for (const ArrangeButton &effect : effects) {
        const std::vector<int> p = numbers(effect.Params, 2);
        if (effect.Command == Outline) {
            if (p.empty() || effect.Params.size() < 4)
                return {};
            if (p[1] > 0)
                picture = QMIL_DrawLineArrange(picture, outlines, RGBTextToColor(effect.Params[3], 0), p[1] - 1);
        } else if (effect.Command == Contrast) {
            if (p.empty())
                return {};
            picture = QMIL_ContrastBrightness(picture, rounded(p[1] * 127 / 10.0), rounded(p[0] * 255 / 10.0));
        } else if (std::ranges::count(ArtCommands, effect.Command) > 0) {
            art = &effect;
        }
    }
    return art ? painted(picture, *art) : picture;
}
