/*
 * Keeps a colour record consistent while single values of it change. A change of the base goes
 * through followBase(), which derives the dark, specular and emission colours again from the base
 * and a remembered level for each. The levels and the HSV numbers are kept beside the record,
 * because the record alone loses them when the base turns black or grey.
 */
#include "main/materials/colordraft.h"

using namespace COL_MAIN;

// Indexed by Red, Green and Blue, which must therefore stay the first three enumerators, in this
// order.
constexpr double Color3::*Channels[] = {&Color3::r, &Color3::g, &Color3::b};

double COL_MAIN::MaxComponent(const Color3 &color) { return std::max({color.r, color.g, color.b}); }

Color3 COL_MAIN::ScaleByMaxComponent(const Color3 &color, double largest)
{
    const double now = MaxComponent(color);
    return now > 0 ? Color3{color.r / now * largest, color.g / now * largest, color.b / now * largest} : Color3();
}

// The constructor also normalises the record, so an untouched draft may differ from its source; to
// find out whether something was edited, compare with another fresh draft. The standard values are
// compared as float, so that 0.2 matches whether it was stored as float or double.
ColorDraft::ColorDraft(const ColorRecord &record)
    : m_record(record), m_reflectionLevel(MaxComponent(record.specular)),
      m_emissionLevel(MaxComponent(record.emission)),
      m_standardReflection(float(m_reflectionLevel) == 0.2f && float(record.highlight) == 0.3f)
{
    // A dark part as bright as the base in whole percent counts as equal and follows it: 0.504 and
    // 0.5 both give 50. With 0.4 beside 0.8 the level 0.4 is kept.
    if (qRound(MaxComponent(record.dark) * 100) != qRound(MaxComponent(record.base) * 100))
        m_darkLevel = MaxComponent(record.dark);
    m_record.refraction = std::round(record.refraction * 100) / 100;
    // The low 16 bits become 1 or 0, depending on whether there is any mirroring; the higher bits
    // are kept.
    m_record.mirrorFlag = (record.mirrorFlag & ~0xffff) | (record.mirror > 0);
    readHsv();
}

double ColorDraft::get(Value value) const
{
    switch (value) {
    case Transparency:
        return (1 - m_record.opacity) * 100;
    case Reflection:
        return m_reflectionLevel * 100;
    case Highlight:
        return m_record.highlight * 100;
    case Emission:
        return m_emissionLevel * 100;
    default:
        return value <= Blue ? m_record.base.*Channels[value] * 255 : m_hsv[value - Hue];
    }
}

void ColorDraft::set(Value value, double number)
{
    number = std::clamp<double>(number, 0, maximum(value));
    if (value == Transparency) {
        m_record.opacity = (100 - number) / 100;
    } else if (value == Highlight) {
        m_record.highlight = number / 100;
    } else if (value == Reflection) {
        // The level is stored even if the base is black and the product therefore black too, so
        // the reflection returns with the next brighter base.
        m_record.specular = ScaleByMaxComponent(m_record.base, m_reflectionLevel = number / 100);
    } else if (value == Emission) {
        m_record.emission = ScaleByMaxComponent(m_record.base, m_emissionLevel = number / 100);
    } else if (value <= Blue) {
        Color3 base = m_record.base;
        base.*Channels[value] = number / 255;
        setBase(base);
    } else {
        // The number is kept as entered and not read back from the colour: hue 360 stays 360,
        // though it is converted as 0, and a hue set at saturation 0 is not lost.
        m_hsv[value - Hue] = number;
        const QColor base =
            QColor::fromHsvF(float(std::fmod(m_hsv[0], 360) / 360), float(m_hsv[1] / 100), float(m_hsv[2] / 100));
        m_record.base = {base.redF(), base.greenF(), base.blueF()};
        followBase();
    }
}

void ColorDraft::setBase(const Color3 &base)
{
    m_record.base = base;
    readHsv();
    followBase();
}

void ColorDraft::setStandardReflection(bool standard)
{
    m_standardReflection = standard;
    if (standard) {
        set(Reflection, 20);
        set(Highlight, 30);
    }
}

void ColorDraft::readHsv()
{
    const Vec3 rgb = glm::clamp(Vec3(m_record.base.r, m_record.base.g, m_record.base.b), 0.0, 1.0);
    const QColor base = QColor::fromRgbF(float(rgb[0]), float(rgb[1]), float(rgb[2]));
    // QColor reports a negative hue for greys; the previous hue then stays.
    m_hsv = {base.hsvHueF() < 0 ? m_hsv[0] : base.hsvHueF() * 360, base.hsvSaturationF() * 100, base.valueF() * 100};
}

void ColorDraft::followBase()
{
    m_record.dark = m_darkLevel ? ScaleByMaxComponent(m_record.base, *m_darkLevel) : m_record.base;
    m_record.specular = ScaleByMaxComponent(m_record.base, m_reflectionLevel);
    m_record.emission = ScaleByMaxComponent(m_record.base, m_emissionLevel);
}
