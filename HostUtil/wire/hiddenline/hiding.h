#pragma once
// Cuts edges down to what is seen of them.

#include "HostUtil/wire/hiddenline/seenshape.h"

namespace hle
{

/// All that can hide an edge.
struct Screens {
    Screens(std::span<const SeenShape> seen, const EyeSpace &eye, const Work &work);

    std::span<const SeenShape> shapes;
    const EyeSpace &eye;
    BoxTree tree; // of the shapes
    /// Millimetres by which things that were meant to meet may miss each other. Triangles count as that much larger,
    /// so that nothing shines through their joints.
    double slack = 0;
};

/// One for each thread.
class EdgeCutter
{
public:
    explicit EdgeCutter(const Screens &screens);
    /// Appends the visible pieces.
    void cut(const Segment &edge, std::vector<HleLine> &lines);

private:
    /// A triangle in whose plane the edge lies, and which lies beside a piece of it.
    struct Neighbour {
        Span span;
        int side;    // 0 left, 1 right
        double lean; // angle by which it runs away from the eye
        double shapeSize;
        int shape, material;
    };

    void meet(int shape, int triangle);
    void hide(Span hidden);
    void aim();
    void hideSeams();
    bool isSeam(double share) const;

    const Screens &m_screens;
    const double m_slack, m_samePlane;
    Segment m_edge;
    Vec3 m_left{0}, m_away{0}; // unit vectors across the edge
    double m_speck = 0;        // share of the edge below which a piece is a rounding error
    Probe m_probe;
    std::vector<Span> m_visible; // in order
    std::vector<Neighbour> m_neighbours;
    std::vector<double> m_marks;
};

} // namespace hle
