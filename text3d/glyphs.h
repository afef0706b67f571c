#pragma once
// The outlines of a text's characters, as Qt's font engine gives them, each at its place on its line.

#include "text3d/textsettings.h"

#include <QFont>
#include <QPainterPath>
#include <vector>

struct GlyphRecord {
    QString character;    // with the marks and selectors that belong to it
    QPainterPath path;    // millimetres, y up, the top of the first line at 0; empty for a blank
    bool missing = false; // no installed font has an outline for it, so it shows as 〓
};

/// The installed font that stands in for "ＭＳ ゴシック", and for Japanese in fonts that have none.
QString japaneseFaceName();
QFont fontOf(const TextSettings &settings, int pixelSize);

/// One record for each character; line ends make none.
std::vector<GlyphRecord> GetGlyphOutlines(const TextSettings &settings);
