/*
 * Keeps the drawings in one table for the whole process and answers the calls that read a
 * drawing's lines, change its metrics or measure how much room it takes. A handle is the slot's
 * index plus one, and the functions here that take a handle go through `Qmc_Items::Find`.
 * Coordinates are stored as they were computed or attached; scaling and placing happen on copies
 * while they are read.
 */
#include "HostUtil/wire/wiredata.h"

#include "HostUtil/cad/geometry.h"
#include "HostUtil/wire/labels.h"

namespace
{
// A released slot stays as null, so the other handles keep their numbers. Growing the table moves
// only the owning pointers, so what `Find` returned stays valid until that handle is released.
std::vector<std::unique_ptr<WIREDATA>> drawings;

WireResult setMetric(int handle, int id, const WireDataMetric &metric)
{
    WIREDATA *drawing = Qmc_Items::Find(handle);
    if (!drawing)
        return WireBadArgument;
    drawing->metrics[id] = metric;
    return WireDone;
}

// The matrix turns and scales about the origin first; the translation is added after it and is not
// scaled.
WireLine placed(const WireLine &line, const glm::dmat2 &matrix, const WirePoint &translation = {})
{
    const WirePoint from = matrix * WirePoint(line.x1, line.y1) + translation,
                    to = matrix * WirePoint(line.x2, line.y2) + translation;
    return {from.x, from.y, to.x, to.y};
}
} // namespace

int Qmc_Items::Issue(WIREDATA drawing)
{
    // With handles 1, 2 and 3 issued and 2 released, the next drawing gets 2.
    auto slot = std::find(drawings.begin(), drawings.end(), nullptr);
    if (slot == drawings.end())
        slot = drawings.emplace(slot);
    *slot = std::make_unique<WIREDATA>(std::move(drawing));
    return int(slot - drawings.begin()) + 1;
}

WIREDATA *Qmc_Items::Find(int handle)
{
    // The range is tested before the index is used, so 0 and negative handles give null, as a
    // released slot does.
    return handle >= 1 && handle <= std::ssize(drawings) ? drawings[handle - 1].get() : nullptr;
}

void Qmc_Items::Release(int handle)
{
    if (Find(handle))
        drawings[handle - 1].reset();
}

const WireDataMetric *WIREDATA::FindMetric(int id) const
{
    // `WireDimensionFont` has no default entry, so callers get null for it until a font is set.
    const auto found = metrics.find(id);
    return found == metrics.end() ? nullptr : &found->second;
}

std::span<const WireLineSet> WIREDATA::shownDimensions() const
{
    const auto found = dimensions.find(viewKind);
    return found == dimensions.end() ? std::span<const WireLineSet>() : found->second;
}

WireExtent drawingExtent(const WIREDATA &drawing, const WireSizes &sizes, int content)
{
    WireExtent extent;
    if (hasContent(content, WireContentLines)) {
        extent.add(drawing.lines);
        // Half of the pen's width lies outside the line. Without lines the extent stays empty.
        if (extent.found)
            extent.grow(sizes.linePen / 2);
        for (const WireImage &image : drawing.images)
            if (!(image.flags & WireImagePlacement::OutsideExtent)) {
                extent.add(image.origin);
                extent.add(image.origin + image.size);
            }
    }
    if (hasContent(content, WireContentDimensions))
        for (const WireLineSet &set : drawing.shownDimensions()) {
            extent.add(set.lines);
            for (const WireLineSet::Circle &circle : set.circles) {
                extent.add(circle.centre - circle.radius);
                extent.add(circle.centre + circle.radius);
            }
            if (extent.found)
                extent.grow(sizes.dimensionPen / 2);
            for (const WireDimensionText &text : set.texts)
                if (const WireExtent box = GetLabelBox(text, sizes.text); box.found) {
                    extent.add(box.min);
                    extent.add(box.max);
                }
        }
    return extent;
}

WireResult DeleteWireData(int handle)
{
    Qmc_Items::Release(handle);
    return WireDone;
}

WireResult GetWireDataPtr(int handle, std::span<const WireLine> &lines)
{
    // One buffer serves all handles, so a call for another drawing also overwrites the lines given
    // out before.
    static std::vector<WireLine> handedOut;
    const WIREDATA *drawing = Qmc_Items::Find(handle);
    if (!drawing)
        return WireBadArgument;
    const bool scaled =
        std::min(std::abs(drawing->halfWidth), std::abs(drawing->halfHeight)) >= std::numeric_limits<double>::epsilon();
    handedOut.clear();
    // Both axes are divided by the half width to keep the proportions: with a half width of 2000,
    // the point (1000, 500) becomes (0.5, 0.25). A view with almost no width or height is passed
    // on unscaled.
    for (const WireLine &line : drawing->lines)
        handedOut.push_back(placed(line, glm::dmat2(scaled ? 1 / drawing->halfWidth : 1)));
    lines = handedOut;
    return WireDone;
}

WireResult OutputWireData(int handle, std::vector<WireLine> &lines, int kinds)
{
    const WIREDATA *drawing = Qmc_Items::Find(handle);
    if (!drawing)
        return WireBadArgument;
    // An unknown handle has returned by now, leaving the caller's lines untouched.
    lines.clear();
    if (kinds & WireComputedLines)
        lines = drawing->lines;
    if (kinds & WireExtraLines)
        for (const auto &[key, set] : drawing->extraLines)
            for (const WireLine &line : set.lines)
                lines.push_back(placed(line, set.matrix, set.translation));
    return WireDone;
}

WireResult SetWireDataMetricsF(int handle, int metric, int unit, double value)
{
    return setMetric(handle, metric, {unit, value, cad::truncated(value)});
}

WireResult SetWireDataMetricsI(int handle, int metric, int unit, int value)
{
    return setMetric(handle, metric, {unit, double(value), value});
}

WireResult SetWireDataMetricsI(int handle, int metric, int unit, const WireFont &font)
{
    return setMetric(handle, metric, {.unit = unit, .font = font});
}

WireResult CreateWireDataTest(int, int) { return WireDone; }
WireResult OutputWireImage(int) { return WireDone; }
