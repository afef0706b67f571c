#pragma once
// The spot whose hours of sun are counted: how the user points at it, and its mark in the panes. The mark is painted
// over the picture, so it is never saved and casts no shadow.

#include "engine/basics.h"

#include <QObject>
#include <optional>

class SunSpot : public QObject
{
    Q_OBJECT
public:
    /// Clicks in the plan choose the spot while this is on; switching it on shows the guide, which may refuse.
    void SetSunlightCheckMode(bool on);
    /// In the coordinates of the whole design, so that it stays where it is in every level.
    const std::optional<Vec3> &point() const { return m_point; }
    void setPoint(const std::optional<Vec3> &point);

signals:
    /// The point, or whether one is asked for.
    void changed();

private:
    std::optional<Vec3> m_point;
};
SunSpot &sunSpot();
