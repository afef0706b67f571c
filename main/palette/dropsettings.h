#pragma once
// How a texture or a colour from the palette is laid, as the controls beside the row have it.

#include <QObject>
#include <optional>

class DropSettings : public QObject
{
    Q_OBJECT
public:
    enum Target { WholePart = 0, Element = 1, Shape = 2, Face = 3 };
    static constexpr int AutomaticSize = 2, ManualSize = 9;

    /// Whoever writes one of these tells `changed`.
    int Pal_SizeIndex = AutomaticSize; // 0 to 8 the levels of the slider, from 0.5 to 5 times
    int Pal_ObjectIndex = Shape;
    int Pal_MethodIndex = 3;    // parallel, cylinder, sphere, box, keep the mapping
    int Pal_DirectionIndex = 0; // Z, Y, X
    int colorTarget = Shape;
    bool perElement = false;

    enum class Range { NotApplicable = 0, EachElement = 1, OuterWalls = 2, Roofs = 3, InnerWalls = 4 };
    /// What one drop covers in the present step of work.
    Range CheckPalTexCheckBox() const;

    /// A step that chooses target and method by itself keeps those of the user, and gives them back when it is left.
    void GetPalTexAllParam();
    void SetPalTexAllParam();

signals:
    void changed();
    /// With the slider: the texture that was dropped last takes the new size.
    void tileLevelChosen(int level);
    /// Between the two, all that the slider does is one step.
    void tileSliderHeld(bool held);

private:
    std::optional<std::pair<int, int>> m_kept;
};

/// They live as long as the main window.
DropSettings &dropSettings();
