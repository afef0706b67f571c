// Dimension chains along the four sides of a drawing, and the slope marks of its roofs.

#include "HostUtil/wire/labels.h"
#include "engine/packed.h"

namespace
{
// Millimetres from the drawing's extent.
constexpr double ExtensionStart = 750, PartialChain = 1500, OverallChain = 1900;
constexpr double DotRadius = 50, TextGap = 50, ShortestWithText = 500, SlopeLength = 1000;

/// Positions along a side; or pitch, x and y of each slope mark.
struct Chain {
    WireLineSet::Kind kind;
    std::vector<double> values{};

    bool isSlopes() const { return WireLineSet::isSlopes(kind); }
};
using Chains = std::vector<Chain>;

/// Nothing when the block is shorter than it says or holds what is no number.
std::optional<Chains> parse(int viewKind, QByteArrayView block)
{
    using enum WireLineSet::Kind;
    // The order here is the order of the block: the counts are read in it, and so are the values.
    Chains chains = viewKind == WireFromAbove
                        ? Chains{{BottomChain}, {TopChain}, {LeftChain}, {RightChain}}
                        : Chains{{BottomChain}, {TopChain}, {LeftChain}, {LeftSlopes}, {RightChain}, {RightSlopes}};
    PackedReader reader(block.toByteArray());
    for (Chain &chain : chains) {
        // A slope count means marks of three numbers each. The count is held against the size of
        // the block before any memory is taken: 5 marks need 15 numbers, so a block under 120
        // bytes is refused at once.
        const qint64 count = qint64(reader.number()) * (chain.isSlopes() ? 3 : 1);
        if (count < 0 || count > block.size() / qint64(sizeof(double)))
            return {};
        chain.values.resize(size_t(count));
    }
    for (const bool slopes : {false, true}) // all positions stand before the marks
        for (Chain &chain : chains)
            if (chain.isSlopes() == slopes)
                for (double &value : chain.values)
                    if (value = reader.number<double>(); !std::isfinite(value))
                        return {};
    return reader.ok() ? std::optional(chains) : std::nullopt;
}

void addLine(WireLineSet &set, const WirePoint &from, const WirePoint &to)
{
    set.lines.push_back({from.x, from.y, to.x, to.y});
}

/// `sense` is -1 where the model's axis runs to the left.
WireLineSet chainSet(const Chain &chain, const WireExtent &frame, double sense, int decimals)
{
    WireLineSet set;
    set.kind = chain.kind;
    const std::vector<double> &places = chain.values;
    // Fewer than two places leave nothing to measure. The set returned is empty but still tells
    // its kind.
    if (places.size() < 2)
        return set;
    const bool upright = chain.kind == WireLineSet::LeftChain || chain.kind == WireLineSet::RightChain;
    const bool low = chain.kind == WireLineSet::LeftChain || chain.kind == WireLineSet::BottomChain;
    const WirePoint axis = upright ? WirePoint(0, 1) : WirePoint(sense, 0);
    const WirePoint across = upright ? WirePoint(1, 0) : WirePoint(0, 1), outwards = low ? -across : across;
    const WirePoint base = across * (low ? frame.min : frame.max);
    // Turns a place along the side and a distance from the extent into a point. For the bottom
    // chain with the extent's lower edge at -100, place 3000 at distance 1500 is (3000, -1600), or
    // (-3000, -1600) with a `sense` of -1.
    const auto at = [&](double place, double distance) { return base + outwards * distance + axis * place; };
    set.matrix = {axis, outwards};

    // Draws one dimension line, and its figure above the middle when the piece is long enough.
    const auto measure = [&](double from, double to, double distance) {
        addLine(set, at(from, distance), at(to, distance));
        if (std::abs(to - from) < ShortestWithText)
            return;
        // The absolute value keeps the text from running backwards when `sense` is -1. `up` is the
        // direction turned left by a quarter, so upright figures stand to the left of their line.
        const WirePoint direction = glm::abs(axis), up(-direction.y, direction.x);
        // A length of 909.9999999 is 910: without decimals the text is cut off, not rounded.
        const double length = std::round(std::abs(to - from) * 1e7) / 1e7;
        set.texts.push_back({FormatDimensionValue(length, decimals, true, false), AnchorCentre | AnchorBottom, 1,
                             at((from + to) / 2, distance) + up * TextGap, direction, up});
    };
    // Places 0, 1200, 1500 and 4000 give pieces of 1200, 300 and 2500, the middle one without a
    // figure, and an overall length of 4000.
    for (size_t i = 1; i < places.size(); ++i)
        measure(places[i - 1], places[i], PartialChain);
    // First and last place are taken for the ends, so the places must come in order along the
    // side.
    measure(places.front(), places.back(), OverallChain);
    // The lines at both ends run through the partial chain out to the overall one. The loop after
    // this therefore draws lines for the inner places only, but dots for all.
    for (const double end : {places.front(), places.back()}) {
        addLine(set, at(end, ExtensionStart), at(end, OverallChain));
        set.circles.push_back({at(end, OverallChain), DotRadius});
    }
    for (size_t i = 0; i < places.size(); ++i) {
        if (i > 0 && i + 1 < places.size())
            addLine(set, at(places[i], ExtensionStart), at(places[i], PartialChain));
        set.circles.push_back({at(places[i], PartialChain), DotRadius});
    }
    return set;
}

WireLineSet slopeSet(const Chain &marks, double sense)
{
    constexpr double Run = 10; // pitches are the rise over this
    WireLineSet set;
    set.kind = marks.kind;
    set.matrix[0][0] = sense;
    const double side = marks.kind == WireLineSet::RightSlopes ? 1 : -1;
    // Steps of three are within bounds because `parse` sizes the values of slopes in threes.
    for (size_t i = 0; i < marks.values.size(); i += 3) {
        const double pitch = marks.values[i], angle = std::atan(pitch / Run);
        const WirePoint middle(sense * marks.values[i + 1], marks.values[i + 2]);
        // The sloping side is always SlopeLength long. A pitch of 10 gives 45 degrees and two legs
        // of about 707. The level leg lies on top, and the upright one hangs from the corner on
        // the outer side.
        const WirePoint half(side * SlopeLength * std::cos(angle) / 2, 0), rise(0, SlopeLength * std::sin(angle));
        const WirePoint tip = middle - half, corner = middle + half, foot = corner - rise;
        addLine(set, tip, corner);
        addLine(set, corner, foot);
        addLine(set, foot, tip);
        // The pitch stands beside the upright leg, the run above the level one.
        set.texts.push_back({FormatDimensionValue(pitch, 3, false, false),
                             AnchorMiddle | (side > 0 ? AnchorLeft : AnchorRight), 1,
                             (corner + foot) / 2.0 + WirePoint(side * TextGap, 0)});
        set.texts.push_back({FormatDimensionValue(Run, 3, false, false), AnchorCentre | AnchorBottom, 1,
                             middle + WirePoint(0, TextGap)});
    }
    return set;
}

void attach(WIREDATA &drawing, int viewKind, const Chains &chains)
{
    // The frame is taken from the drawing's lines, from which the chains keep their distances.
    const WireExtent frame = drawingExtent(drawing, {}, WireContentLines);
    const double sense = viewKind == WireFromLeft || viewKind == WireFromBack ? -1 : 1;
    // Without this metric, lengths are written with no decimals.
    const WireDataMetric *decimals = drawing.FindMetric(WireDecimals);
    WireDimensionSet sets;
    for (const Chain &chain : chains)
        sets.push_back(chain.isSlopes() ? slopeSet(chain, sense)
                                        : chainSet(chain, frame, sense, decimals ? decimals->integer : 0));
    // Replaces what was attached for this view kind before and leaves the other kinds alone.
    drawing.dimensions[viewKind] = std::move(sets);
}

// Gives `to` a bottom chain only where it has none or an empty one; its own positions are never
// overwritten. The missing case arises when a block could not be parsed and left no chains at all.
void lendBottomChain(const Chains &from, Chains &to)
{
    const auto given = std::ranges::find(from, WireLineSet::BottomChain, &Chain::kind);
    if (given == from.end())
        return;
    if (const auto own = std::ranges::find(to, WireLineSet::BottomChain, &Chain::kind); own == to.end())
        to.push_back(*given);
    else if (own->values.empty())
        *own = *given;
}
} // namespace

WireResult AttachDimensionData(int handle, int viewKind, QByteArrayView block)
{
    WIREDATA *drawing = Qmc_Items::Find(handle);
    if (!drawing || block.isEmpty())
        return WireBadArgument;
    const std::optional<Chains> chains = parse(viewKind, block);
    // A bad block ends the call before the drawing is touched.
    if (!chains)
        return WireBadDimensions;
    attach(*drawing, viewKind, *chains);
    return WireDone;
}

WireResult AttachAllDimensionData(int handle, std::span<const WireDimensionEntry> entries)
{
    WIREDATA *drawing = Qmc_Items::Find(handle);
    if (!drawing || entries.empty())
        return WireBadArgument;
    std::map<int, Chains> views;
    // Here a bad block does not fail the call but counts as a view without chains, which may still
    // borrow a bottom chain below. If a view kind comes twice, the later entry wins.
    for (const WireDimensionEntry &entry : entries)
        views[entry.viewKind] = parse(entry.viewKind, entry.block).value_or(Chains());
    // Opposite views show the same axis along the bottom, so one can stand in for the other, and
    // `sense` mirrors the positions when they are attached. Lending both ways is harmless: once
    // the first call has filled a gap, the second finds nothing to do.
    for (const auto &[one, opposite] : {std::pair(WireFromLeft, WireFromRight), {WireFromFront, WireFromBack}})
        if (views.contains(one) && views.contains(opposite)) {
            lendBottomChain(views[opposite], views[one]);
            lendBottomChain(views[one], views[opposite]);
        }
    for (const auto &[viewKind, chains] : views)
        attach(*drawing, viewKind, chains);
    return WireDone;
}
