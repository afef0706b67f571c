#pragma once
// When the window fades in and out and when it goes, by what the pointer does. Knows no widget and no clock.

#include "proppane/settings.h"

#include <QPoint>
#include <QSize>

namespace proppane
{

/// The window stands on top of the palette. It stays while the pointer is on it or below it, and fades when the
/// pointer is above it or to its right.
class Presence
{
public:
    struct Pointer {
        QPoint position; ///< from the window's top left corner
        bool pressed = false;
    };

    explicit Presence(const CProductSetting &setting) : m_setting(setting) {}

    /// A window that is shown already keeps its opacity.
    void show(const Pointer &pointer, QSize window);
    void hide() { m_phase = Hidden; }
    /// The pointer has moved on the window.
    void touch();
    /// So many milliseconds later. `enlarged`: the large picture stands beside the window.
    void pass(int milliseconds, const Pointer &pointer, bool enlarged);

    bool isShown() const { return m_phase != Hidden; }
    double opacity() const { return m_alpha / Opaque; }

private:
    enum Phase { Hidden, Appearing, Returning, Standing, Leaving };
    static constexpr double Opaque = 255;

    bool isInTheWay(const Pointer &pointer) const;
    bool isAtHeightOfTexts(QPoint position) const;
    void watch(int milliseconds, QPoint position, bool enlarged);
    void fade(int milliseconds);

    CProductSetting m_setting;
    Phase m_phase = Hidden;
    double m_alpha = 0;
    QSize m_window;
    QPoint m_atShow;
    bool m_held = false;    // the press that brought the window lasts
    bool m_touched = false; // the pointer has been on the window since it was shown
    int m_away = 0;         // milliseconds since the pointer left
};

} // namespace proppane
