#include "main/walk/doors.h"

#include "engine/motion.h"
#include "engine/placement.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/fittings.h"
#include "main/core/house.h"
#include "main/core/hungthings.h"
#include "main/core/partqueries.h"
#include "main/core/perdesign.h"
#include "main/foundation/state.h"
#include "main/walk/methods.h"

#include <algorithm>
#include <map>

namespace Walk
{
namespace
{

constexpr double Near = 1500;     // mm before it a door opens
constexpr double Shoulders = 300; // beside the way: so near a panel is in it, too
constexpr double Body = 100;      // beside the way: so near to a panel nobody comes by
constexpr double Stride = 0.1;    // seconds, in which a path is gone through
constexpr double Spare = 0.4;     // seconds for which a panel is open before somebody comes
const Vec3 Belt(0, 0, -400);      // below the eye

/// A thing that a motion moves, as thin as the panel of a door.
class Panel
{
public:
    static std::optional<Panel> of(int part)
    {
        Panel panel;
        panel.m_part = part;
        const int model = Qmi_GetPartsModelIndex(part);
        MotionEnd end = MotionEnd::Stay;
        int repetitions = 1;
        if (Qmi_GetActionType(model, end, repetitions) < 0 || (end != MotionEnd::Stay && repetitions == 0))
            return {};
        Qmi_GetActionOffset(model, Qmi_GetActionNum(model) - 1, panel.m_end);
        MotionKey key; // one that stays open for a while is so before its end
        for (int i = 0; Qmi_GetActionOffset(model, i, key) >= 0; ++i)
            if (key.position == panel.m_end.position && key.rotation == panel.m_end.rotation)
                break;
        panel.m_secondsToOpen = key.time;
        Qmi_GetPartsBoundary(part, BoxFrame::Own, panel.m_box);
        panel.m_atRest = panel.matrixAt(0);
        panel.m_atEnd = panel.matrixAt(panel.m_end.time);
        const Vec3 size = panel.size();
        return std::min(size.x, size.y) <= DeepestOnWall ? std::optional(panel) : std::nullopt;
    }

    int part() const { return m_part; }
    double secondsToOpen() const { return m_secondsToOpen; }
    double width() const { return std::max(size().x, size().y); }
    /// As the leaf of a door does, unlike a panel that slides.
    bool turns() const { return m_end.rotation != Vec3(0); }
    /// Where it may come over somebody.
    bool isInSwing(const Vec3 &place) const
    {
        return glm::length((place - edges().hinge) * Vec3(1, 1, 0)) < width() + Shoulders;
    }
    /// One who finds it open before him, or its free edge, goes round that.
    struct Round {
        double ahead; // mm until he is there
        Vec3 aside;   // as far as there is room
    };
    std::optional<Round> wayRound(const Way &way) const
    {
        const auto [hinge, edge] = edges();
        const Vec3 out = glm::normalize((edge - hinge) * Vec3(1, 1, 0)), through(out.y, -out.x, 0);
        const Vec3 direction = glm::normalize(way.to - way.from);
        const double ahead = glm::dot(hinge - way.to, through) / glm::dot(direction, through);
        const Vec3 met = way.to + direction * ahead;
        if (!metOn(way, m_end.time, Shoulders) || !(std::abs(ahead) < width()) ||
            glm::dot(met - hinge, out) < 0) // behind its wall
            return {};
        double room = 2 * Shoulders;
        for (const PickHit &hit : wholeHouseAlong({{edge.x, edge.y, met.z}, out}))
            if (!isPartWithin(hit.part, m_part))
                room = std::min(room, hit.distance);
        return Round{ahead, out * (glm::dot(edge - met, out) + room / 2)};
    }

    /// How far one comes until he meets it in this moment of its motion.
    std::optional<double> metOn(const Way &way, double seconds, double beside = 0) const
    {
        const glm::dmat4 &toPanel = seconds == 0 ? m_atRest : seconds == m_end.time ? m_atEnd : matrixAt(seconds);
        const Vec3 from = transformed(toPanel, way.from), ahead = transformed(toPanel, way.to) - from;
        const Vec3 wider = (size().x > size().y ? Vec3(1, 0, 0) : Vec3(0, 1, 0)) * beside;
        const Vec3 low = m_box.min - wider - from, high = m_box.max + wider - from;
        double first = 0, last = 1;
        for (int axis = 0; axis < 3; ++axis) {
            const double step = std::abs(ahead[axis]) > 1e-6 ? ahead[axis] : 1e-6;
            first = std::max(first, std::min(low[axis] / step, high[axis] / step));
            last = std::min(last, std::max(low[axis] / step, high[axis] / step));
        }
        return first <= last ? std::optional(first * glm::distance(way.from, way.to)) : std::nullopt;
    }
    /// Or on its way there.
    bool isOpen() const
    {
        constexpr int RunningForward = 1, OpenOrRunningBack = 2;
        const int status = Qmi_GetActionStatus(m_part);
        return status == RunningForward ||
               (status == OpenOrRunningBack && std::ranges::none_of(Qmi_GetBegunMotions(), [this](auto &begun) {
                    return begun.part == m_part && begun.running;
                }));
    }
    /// Of its motion, where that rests.
    double presentTime() const { return isOpen() ? m_end.time : 0; }
    /// Whether it leaves the way free at one of its ends. One that turns does so for everybody.
    bool givesWay(const Way &way) const { return turns() || !metOn(way, m_end.time, Body) || !metOn(way, 0, Body); }
    /// Where one meets it who has to send it to its other end, or who comes between two that slide past each other.
    std::optional<double> barsAt(const Way &way) const
    {
        if (!givesWay(way))
            return metOn(way, presentTime(), Body);
        if (isOpen())
            return turns() ? std::nullopt : metOn(way, m_end.time);
        return turns() || !metOn(way, m_end.time, Body) ? metOn(way, 0, Shoulders) : std::nullopt;
    }
    /// Whether it stands in the way just now, and its motion takes it out of that.
    bool isLeaving(const Way &way, const BegunMotion &begun) const
    {
        const bool returns = begun.way > m_end.time; // on its way there and back
        const double now = returns ? 2 * m_end.time - begun.way : begun.way;
        return metOn(way, now, Body) && !metOn(way, begun.back || returns ? 0 : m_end.time, Body);
    }

private:
    /// From the coordinates of the panes into its own.
    glm::dmat4 matrixAt(double seconds) const
    {
        return glm::inverse(Qmi_GetPoseByTime(m_part, seconds)) *
               matrixBetween(asLevel(EditSelection.CurrentParts), Qmi_GetParentPartsIndex(m_part));
    }
    Vec3 size() const { return m_box.max - m_box.min; }
    /// Once it is open.
    struct Edges {
        Vec3 hinge, free;
    };
    Edges edges() const
    {
        const Vec3 middle = (m_box.min + m_box.max) / 2.0;
        const int along = size().x > size().y ? 0 : 1;
        const auto isMoved = [&](const Vec3 &end) {
            return glm::distance(transformed(glm::inverse(m_atRest), end), transformed(glm::inverse(m_atEnd), end));
        };
        Vec3 ends[] = {middle, middle};
        ends[0][along] = m_box.min[along];
        ends[1][along] = m_box.max[along];
        if (isMoved(ends[0]) > isMoved(ends[1]))
            std::swap(ends[0], ends[1]);
        return {transformed(glm::inverse(m_atEnd), ends[0]), transformed(glm::inverse(m_atEnd), ends[1])};
    }

    int m_part = -1;
    MotionKey m_end;
    double m_secondsToOpen = 0;
    glm::dmat4 m_atRest, m_atEnd;
    Box3 m_box;
};

std::vector<Panel> findPanels()
{
    const int level = EditSelection.CurrentParts;
    std::vector<Panel> panels;
    for (int part = level; part >= 0; part = Qmi_GetNextPartsIndex(part))
        if (Qmi_GetActionStatus(part) >= 0 && isPartWithin(part, level))
            if (const auto panel = Panel::of(part))
                panels.push_back(*panel);
    return panels;
}

/// Those of the level. Every step asks for them.
const std::vector<Panel> &allPanels()
{
    static PerDesign<std::vector<Panel>> known;
    return known.get(findPanels);
}

const Panel *panelOf(int part)
{
    const auto found = std::ranges::find(allPanels(), part, &Panel::part);
    return found != allPanels().end() ? &*found : nullptr;
}

bool isBehindWall(const Way &way, double distance)
{
    const std::vector<PickHit> hits = wholeHouseAlong({way.from, glm::normalize(way.to - way.from)});
    return std::ranges::any_of(hits, [=](const PickHit &hit) { return hit.distance < distance && isWall(hit); });
}

/// Where he meets all through which he can step, also up from a terrace, and other windows have not begun yet.
Way aheadOf(const Vec3 &eye, const Vec3 &direction, double start, double end)
{
    constexpr double Shin = 250, Sill = 50;
    const double height = std::max(value(ClimbableHeight) * 10 + Sill, Shin); // above the floor
    const Vec3 from = walksOnFloors() ? eye - Vec3(0, 0, Qmi_GetTall() - height) : eye;
    return {from + direction * start, from + direction * end};
}

bool opensIn(int lead, int panel, double from, double to)
{
    double time = 0;
    for (int id = 0, part = -1; id < Qmi_GetPathActionNum(lead); ++id)
        if (Qmi_GetPathAction(lead, id, time, part) >= 0 && time >= from && time <= to && isPartWithin(panel, part))
            return true;
    return false;
}

} // namespace

/// Those of the nearest door that stand in the way, with their distances.
static std::vector<std::pair<double, const Panel *>> barsOn(const Way &way)
{
    constexpr double SameDoor = 300; // one behind it opens later
    std::vector<std::pair<double, const Panel *>> bars;
    for (const Panel &panel : allPanels())
        if (const auto distance = panel.barsAt(way))
            bars.emplace_back(*distance, &panel);
    const double nearest = bars.empty() ? 0 : std::ranges::min(bars).first;
    if (!bars.empty() && isBehindWall(way, nearest))
        return {};
    std::erase_if(bars, [nearest](const auto &bar) { return bar.first >= nearest + SameDoor; });
    return bars;
}

std::vector<int> startsOn(const Way &way)
{
    auto bars = barsOn(way);
    const auto isBetween = [&way](const auto &bar) { return !bar.second->givesWay(way); };
    if (const auto between = std::ranges::find_if(bars, isBetween); between != bars.end()) {
        if (std::ranges::any_of(bars, [&](const auto &bar) { return isBetween(bar) && bar.second->isOpen(); }))
            return {};
        const auto [distance, panel] = *between;
        const Vec3 place = way.from + glm::normalize(way.to - way.from) * distance;
        const auto doorway = doorwayAt(doorOf({.part = panel->part()}), place);
        bars = doorway ? barsOn(*doorway) : decltype(bars)();
    }
    std::vector<int> starts;
    for (const auto &[distance, panel] : bars)
        starts.push_back(panel->part());
    return starts;
}

std::vector<int> startsAhead(const Vec3 &eye, const Vec3 &direction, double speed)
{
    constexpr double Lead = 0.8; // seconds, in which most panels are out of the way
    return startsOn(aheadOf(eye, direction, 0, Near + Lead * speed));
}

bool hasToWait(const Vec3 &eye, const Vec3 &direction, bool isWaiting)
{
    constexpr double NextSteps = 350, Longer = 700;
    const Way way = aheadOf(eye, direction, 0, isWaiting ? Longer : NextSteps);
    return std::ranges::any_of(Qmi_GetBegunMotions(), [&way](const BegunMotion &begun) {
        const auto panel = begun.running ? panelOf(begun.part) : nullptr;
        return panel && panel->isLeaving(way, begun);
    });
}

std::optional<PickHit> panelOn(const Ray &ray, double reach)
{
    std::optional<PickHit> nearest;
    for (const Panel &panel : allPanels())
        if (const auto distance = panel.metOn({ray.origin, ray.origin + ray.direction * reach}, panel.presentTime());
            distance && *distance < reach) {
            reach = *distance;
            nearest = PickHit{.part = panel.part(), .distance = reach, .point = ray.origin + ray.direction * reach};
        }
    return nearest;
}

static const std::vector<int> &curtains()
{
    static PerDesign<std::vector<int>> known;
    return known.get([] {
        std::vector<int> parts;
        for (const HungThing &thing : thingsOnWalls())
            if (fittingOf(thing.on[0]))
                parts.push_back(thing.part);
        return parts;
    });
}

std::vector<int> givingWay()
{
    std::vector<int> parts = curtains();
    for (const BegunMotion &begun : Qmi_GetBegunMotions())
        if (panelOf(begun.part))
            parts.push_back(begun.part);
    return parts;
}

const PickHit *behindCurtain(const std::vector<PickHit> &hits)
{
    const auto found = std::ranges::find_if_not(hits, [&parts = curtains()](const PickHit &hit) {
        return std::ranges::any_of(parts, [&hit](int curtain) { return isPartWithin(hit.part, curtain); });
    });
    return found != hits.end() ? &*found : nullptr;
}

SceneObject doorOf(const PickHit &hit) { return fittingOf(hit).value_or(objectOf(hit)); }

std::optional<Way> doorwayBefore(const Vec3 &eye, const Vec3 &direction)
{
    constexpr double Reach = 500, Straight = 0.5;
    const Vec3 right(direction.y, -direction.x, 0);
    for (const double aside : {0, -100, 100, -200, 200}) {
        const Vec3 from = aheadOf(eye + right * aside, direction, 0, Reach).from;
        const std::vector<PickHit> hits = wholeHouseAlong({from, direction});
        const PickHit *const hit = behindCurtain(hits);
        if (!hit || hit->distance > Reach)
            continue;
        const auto way = doorwayAt(doorOf(*hit), hit->point - right * aside);
        if (!way)
            continue;
        const Vec3 through = glm::normalize(way->to - way->from), middle = (way->from + way->to) / 2.0;
        const double straight = glm::dot(through, direction);
        // Who has passed it may still meet its open leaf.
        if (std::abs(straight) > Straight && glm::dot(middle - eye, through) * straight > 0)
            return straight > 0 ? *way : Way{way->to, way->from};
    }
    return {};
}

std::optional<Way> doorwayAt(const SceneObject &door, const Vec3 &place)
{
    constexpr double Next = 20, Height = 400, Before = 300;
    constexpr double Handy = 200; // what is open already counts as so much nearer
    if (door.isShape())
        return {};
    std::vector<Panel> panels = allPanels();
    std::erase_if(panels, [&door](const Panel &panel) { return !isPartWithin(panel.part(), door.part); });
    if (!isFitting(door.part) && (panels.empty() || isPiece(door))) // a room is none because it has doors
        return {};
    Box3 box;
    Qmi_GetPartsBoundary(door.part, BoxFrame::Own, box);
    const Vec3 size = box.max - box.min, middle = (box.min + box.max) / 2.0;
    const int along = size.x > size.y ? 0 : 1;
    const auto wayAt = [&](double at) {
        Vec3 ends[] = {middle, middle};
        for (const int side : {0, 1}) {
            ends[side][along] = at;
            ends[side][1 - along] += side ? Before : -Before;
            ends[side].z = box.min.z + Height;
        }
        Qmi_TransferPoints(ends, door.part, asLevel(EditSelection.CurrentParts));
        return Way{ends[0], ends[1]};
    };
    const auto isFree = [&](const Way &way) {
        const double length = glm::distance(way.from, way.to);
        return std::ranges::all_of(panels, [&way](const Panel &panel) { return panel.givesWay(way); }) &&
               std::ranges::none_of(wholeHouseAlong({way.from, (way.to - way.from) / length}), [&](const PickHit &hit) {
                   return hit.distance < length && isPartWithin(hit.part, door.part) &&
                          std::ranges::none_of(
                              panels, [&hit](const Panel &panel) { return isPartWithin(hit.part, panel.part()); });
               });
    };
    const auto isOpen = [&](const Way &way) {
        return std::ranges::none_of(
            panels, [&way](const Panel &panel) { return panel.metOn(way, panel.presentTime()).has_value(); });
    };
    std::optional<Way> nearest;
    double least = HUGE_VAL;
    for (double at = box.min[along]; at < box.max[along]; at += Next) {
        const double from = at;
        double off = HUGE_VAL;
        for (Way way = wayAt(at); at < box.max[along] && isFree(way); way = wayAt(at += Next))
            off = std::min(off, glm::length(((way.from + way.to) / 2.0 - place) * Vec3(1, 1, 0)));
        if (at - Next - from < 2 * Body)
            continue;
        const Way way = wayAt((from + at - Next) / 2);
        if (isOpen(way))
            off -= Handy;
        if (off < least) {
            least = off;
            nearest = way;
        }
    }
    return nearest;
}

/// From each step of the path to the next one, at the height of the belt.
static std::vector<Way> stepsOf(int lead, const std::vector<Detour> &detours)
{
    std::vector<Way> steps;
    double length = 0;
    Qmi_GetPathTime(lead, length);
    View view;
    for (int i = 0; i * Stride <= length + Stride && viewOnPath(lead, detours, i * Stride, view) >= 0; ++i) {
        const Vec3 place = view.eye + Belt;
        steps.push_back({steps.empty() ? place : steps.back().to, place});
    }
    return steps;
}

/// Whether the leaf of a door, or the other one beside it, is in the way until it opens.
static bool isBarred(const Way &way, const Panel &leaf) { return way.from != way.to && leaf.metOn(way, 0, Shoulders); }

/// When a leaf is to begin, so that it is open before the visitor comes near it on his way through.
static std::optional<double> startOf(const Panel &leaf, const std::vector<Way> &steps)
{
    const auto through = std::ranges::find_if(steps, [&leaf](const Way &way) { return isBarred(way, leaf); });
    if (through == steps.end())
        return {};
    auto near = through;
    while (near != steps.begin() && leaf.isInSwing(near->from))
        --near;
    const double inTime = double(near - steps.begin()) * Stride - leaf.secondsToOpen() - Spare;
    while (near != steps.begin() && glm::distance(near->from, through->to) < Near)
        --near;
    return std::min(inTime, double(near - steps.begin()) * Stride);
}

/// Round the leaves that the visitor finds open.
static std::vector<Detour> detoursRoundLeaves(const std::vector<Way> &steps)
{
    constexpr double Ahead = 600, Longest = 4; // mm before the leaf he turns aside; seconds
    std::vector<Detour> detours;
    for (const Panel &leaf : allPanels()) {
        const auto start = leaf.turns() ? startOf(leaf, steps) : std::nullopt;
        double met = -HUGE_VAL;
        for (size_t i = 0; start && i < steps.size(); ++i) {
            const double time = double(i) * Stride, speed = glm::distance(steps[i].from, steps[i].to) / Stride;
            if (speed == 0 || time < std::max(*start, met + 1))
                continue;
            if (const auto round = leaf.wayRound(steps[i])) {
                detours.push_back({time + round->ahead / speed, round->aside, std::min(Ahead / speed, Longest)});
                met = time;
            }
        }
    }
    return detours;
}

std::vector<Detour> detoursOn(int lead)
{
    std::vector<Detour> detours;
    View from, to;
    double length = 0;
    Qmi_GetPathTime(lead, length);
    for (double time = Stride; time <= length + Stride && Qmi_GetViewByTime(lead, time, to) >= 0; time += Stride) {
        Qmi_GetViewByTime(lead, time - Stride, from);
        const Way way{from.eye + Belt, to.eye + Belt};
        const double steps = glm::distance(way.from, way.to);
        for (const PickHit &hit :
             steps > 0 ? wholeHouseAlong({way.from, (way.to - way.from) / steps}) : std::vector<PickHit>()) {
            if (hit.distance > steps)
                break;
            const auto door = fittingOf(hit);
            const auto panel = std::ranges::find_if(
                allPanels(), [&hit](const Panel &panel) { return isPartWithin(hit.part, panel.part()); });
            if (!door || (panel != allPanels().end() && panel->givesWay(way)))
                continue;
            if (const auto doorway = doorwayAt(*door, hit.point)) {
                const double share = hit.distance / steps;
                detours.push_back(
                    {time - Stride * (1 - share), ((doorway->from + doorway->to) / 2.0 - hit.point) * Vec3(1, 1, 0)});
                break;
            }
        }
    }
    // Both panels and the frame tell of the same door.
    const auto same =
        std::ranges::unique(detours, [](const Detour &a, const Detour &b) { return b.time - a.time < 1; });
    detours.erase(same.begin(), same.end());
    std::ranges::copy(detoursRoundLeaves(stepsOf(lead, detours)), std::back_inserter(detours));
    return detours;
}

int viewOnPath(int lead, const std::vector<Detour> &detours, double time, View &view)
{
    const int result = Qmi_GetViewByTime(lead, time, view);
    for (const Detour &detour : detours)
        view.eye += detour.aside * glm::smoothstep(0.0, 1.0, 1 - std::abs(time - detour.time) / detour.turn);
    return result;
}

std::vector<Opening> openingsOn(int lead, const std::vector<Detour> &detours)
{
    std::vector<Opening> openings;
    std::map<int, size_t> passed; // when he has come through the panel's door before
    const std::vector<Way> steps = stepsOf(lead, detours);
    for (size_t i = 0; i < steps.size(); ++i) {
        const Way &way = steps[i];
        if (way.from == way.to)
            continue;
        for (const Panel &panel : allPanels()) {
            if (panel.turns() ? passed.contains(panel.part()) || !isBarred(way, panel)
                              : !panel.metOn(way, 0) && !panel.metOn(way, panel.secondsToOpen()))
                continue;
            const bool isFirst = !passed.contains(panel.part());
            const size_t before = std::exchange(passed[panel.part()], i);
            size_t near = i;
            while (near > before && glm::distance(steps[near - 1].to, way.to) < panel.width()) // where it may swing
                --near;
            const double inTime = double(near) * Stride - panel.secondsToOpen() - Spare;
            while (near > before &&
                   (double(near) * Stride > inTime || glm::distance(steps[near - 1].to, way.to) < Near))
                --near;
            const double time = panel.turns() ? *startOf(panel, steps)
                                : isFirst     ? std::min(double(near) * Stride, inTime)
                                              : double(near) * Stride;
            if (!opensIn(lead, panel.part(), time, double(i) * Stride))
                openings.push_back({time, way});
        }
    }
    std::ranges::stable_sort(openings, {}, &Opening::time);
    return openings;
}

} // namespace Walk
