#pragma once
// What a line drawing holds, and the table that turns handles into drawings.

#include "HostUtil/wire/wire.h"

#include <QImage>
#include <optional>

using WirePoint = glm::dvec2;

/// Empty at first.
struct WireExtent {
    WirePoint min{0}, max{0};
    bool found = false;

    void add(const WirePoint &point)
    {
        min = found ? glm::min(min, point) : point;
        max = found ? glm::max(max, point) : point;
        found = true;
    }
    void add(std::span<const WireLine> lines)
    {
        for (const WireLine &line : lines) {
            add(WirePoint(line.x1, line.y1));
            add(WirePoint(line.x2, line.y2));
        }
    }
    void grow(double margin)
    {
        min -= margin;
        max += margin;
    }
};

struct WireImage {
    QImage picture;
    int flags = 0;
    WirePoint origin{0}, size{0};
};

/// Without any, the position is the upper left corner.
enum WireAlignment { AnchorLeft = 1, AnchorRight = 2, AnchorCentre = 4, AnchorBottom = 0x20, AnchorMiddle = 0x40 };

struct WireDimensionText {
    QString text;
    int alignment = 0;
    double sizeFactor = 0;
    WirePoint position{0}, direction{1, 0}, up{0, 1};
};

struct WireCaption : WireDimensionText {
    WireColour colour = 0;
    WireFont font;
    bool relative = false, fitted = false;
};

struct WireLineSet {
    enum Kind { LeftChain = 1, TopChain, RightChain, BottomChain, LeftSlopes, RightSlopes, Extra = 20 };
    struct Circle {
        WirePoint centre;
        double radius;
    };
    Kind kind = Extra;
    WirePoint translation{0};
    glm::dmat2 matrix{1.0}; ///< places extra lines; of the others, which lie in place, it tells the axis
    std::vector<WireLine> lines;
    std::vector<WireDimensionText> texts;
    std::vector<Circle> circles;

    static bool isSlopes(Kind kind) { return kind == LeftSlopes || kind == RightSlopes; }
};
using WireDimensionSet = std::vector<WireLineSet>;

struct WireDataMetric {
    int unit = 0;
    double value = 0;
    int integer = 0;
    std::optional<WireFont> font{};
};

struct WIREDATA {
    int viewKind = 0, excluded = 0, options = 0;
    WireExtent extent;
    double halfWidth = 0, halfHeight = 0;
    std::vector<WireLine> lines;
    std::vector<WireCaption> captions;
    std::vector<WireImage> images;
    std::map<int, WireDimensionSet> dimensions; // by view kind
    std::map<int, WireLineSet> extraLines;
    std::map<int, WireDataMetric> metrics = {
        {WireLineWidth, {WireUnitPaper, 0.13, 0}},      {WireLineColour, {WireUnitColour, 0, 0}},
        {WireDimensionWidth, {WireUnitPaper, 0.13, 0}}, {WireDimensionColour, {WireUnitColour, 0, 0}},
        {WireTextColour, {WireUnitColour, 0, 0}},       {WireTextSize, {WireUnitNumber, 200, 200}},
        {WireDecimals, {WireUnitColour, 0, 0}},         {WireSlopeMarks, {WireUnitNumber, 1000, 1000}},
    };

    const WireDataMetric *FindMetric(int id) const;
    /// Those of the drawing's own view.
    std::span<const WireLineSet> shownDimensions() const;
};

/// The room that pens and texts take, in drawing units.
struct WireSizes {
    double linePen = 0, dimensionPen = 0, text = 0;
};
/// Around the `WireContent` asked for. Captions never count.
WireExtent drawingExtent(const WIREDATA &drawing, const WireSizes &sizes, int content);

inline bool hasContent(int content, WireContent wanted) { return content == 0 || (content & wanted); }

namespace Qmc_Items
{
/// The lowest free handle, from 1.
int Issue(WIREDATA drawing);
/// Null when the handle names none.
WIREDATA *Find(int handle);
void Release(int handle);
} // namespace Qmc_Items
