#pragma once
// Outlines of characters become polygons that can be extruded. An extrusion has one outline only, so every hole is
// joined to the contour around it by a bridge, along which the outline goes in and comes back.

#include "text3d/glyphs.h"

#include <QPolygonF>

/// One piece of a character.
struct ContourRecord {
    QPolygonF points; // millimetres, clockwise, holes included; the last one is the first again
    int glyph = 0;
    int number = 0; // from 1 through the whole text; the holes take the numbers behind that of their piece
    int holes = 0;
};

/// In the order of the characters, and within each from the narrowest piece to the widest.
/// `height` is that of the letters: the smaller they are, the finer the polygons.
std::vector<ContourRecord> OutlinesToContours(const std::vector<GlyphRecord> &glyphs, double height);
