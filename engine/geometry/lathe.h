#pragma once
// Bodies made by turning points about the Z axis.

#include "engine/geometry/surfaces.h"

#include <optional>

namespace engine
{

/// The kept part of a turn in degrees, anticlockwise seen from above; equal angles keep the whole.
struct Turn {
    Turn(double start, double end);
    double start, sweep;
    bool whole;
    double at(double fraction) const; // radians
};

class Lathe
{
public:
    Lathe(SurfaceBuilder &surface, const Turn &turn, int divisions);

    /// Turns the point at a distance from the axis, and gives the number of its row of vertices.
    int row(double distance, double height);
    int divisions() const { return m_divisions; }
    /// The vertex after so many divisions.
    int at(int row, int division) const;

    /// Fills the space between two rows. Outside lies to the right of the way from one to the other, where
    /// x is the distance and y the height; so do the normals, which are shaded smoothly round the turn or
    /// not.
    void band(int from, int to, Vec2 normalFrom, Vec2 normalTo, int face, bool smooth = true);
    /// A flat disc, or its kept sector, inside a row; `centre` is the vertex on the axis.
    void disc(int row, int centre, bool up, int face);
    /// The flat faces at both ends of a partial turn, through these rows and a vertex on the axis, if one is given.
    void closeEnds(const std::vector<int> &rows, int face, std::optional<int> centre = {});

private:
    struct Row {
        int first;
        double distance;
    };
    SurfaceBuilder &m_surface;
    const Turn m_turn;
    const int m_divisions;
    std::vector<Row> m_rows;
};

} // namespace engine
