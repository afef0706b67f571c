#pragma once
// A colour while it is edited. Its dark part, its highlight and its glow are the base colour at another brightness, so
// they follow every change of the base.

#include "engine/materials.h"

namespace COL_MAIN
{
double MaxComponent(const Color3 &color);
/// The same hue with this largest component; black stays black.
Color3 ScaleByMaxComponent(const Color3 &color, double largest);
} // namespace COL_MAIN

class ColorDraft
{
public:
    /// On the scales that the user sees: 0 to 255, degrees for the hue, percent for the rest.
    enum Value { Red, Green, Blue, Hue, Saturation, Brightness, Transparency, Reflection, Highlight, Emission };
    static int maximum(Value value) { return value <= Blue ? 255 : value == Hue ? 360 : 100; }

    explicit ColorDraft(const ColorRecord &record = {});
    const ColorRecord &record() const { return m_record; }

    double get(Value value) const;
    void set(Value value, double number);
    void setBase(const Color3 &base);

    /// Reflection 20 and highlight 30.
    bool hasStandardReflection() const { return m_standardReflection; }
    void setStandardReflection(bool standard);

private:
    void readHsv();
    void followBase();

    ColorRecord m_record;
    Vec3 m_hsv{0};                     // kept, for grey has no hue and black no saturation
    std::optional<double> m_darkLevel; // nothing: as the base
    double m_reflectionLevel, m_emissionLevel;
    bool m_standardReflection;
};
