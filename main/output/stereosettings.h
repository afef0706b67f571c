#pragma once
// How strong a stereo picture is, and the sliders that choose it for the full screen and for files.

#include <QGroupBox>

class SliderControl;

struct StereoStrength {
    int Parallax = 65;     ///< mm between the eyes
    int depth = 4;         ///< how far the scene lies behind the screen
    bool SwapSide = false; ///< each eye gets the other's picture; no page of this edition offers it
};

class StereoSliders : public QGroupBox
{
public:
    /// The sliders stand as they were stored under this key of the settings. With `ownTables` the key may also hold
    /// the values of their positions.
    StereoSliders(const QString &title, const char *key, bool ownTables);
    StereoStrength strength() const { return {m_parallax.value(), m_depth.value()}; }
    void store() const;

private:
    struct Scale {
        std::vector<int> values;
        int first; // position of the first value
        SliderControl *slider = nullptr;
        int value() const;
    };
    void readTable(Scale &scale, const QByteArray &name, bool asTexts);

    const char *m_key;
    Scale m_parallax{{55, 65, 75}, -1}, m_depth{{0, 2, 4, 6, 8}, -2};
};

namespace DispModeSetting3DMin
{
struct Choice {
    StereoStrength strength;
    int AnaglyphMode;
};
/// The dialog before a stereo picture is saved; empty when cancelled.
std::optional<Choice> Execute(QWidget *owner, bool anaglyph);
} // namespace DispModeSetting3DMin
