/*
 * Finds the points of drawn shapes that lie within CatchReach of a pixel, and draws the mark of
 * one of them. Rays around the pixel tell which shapes are near. Their shown edges are then turned
 * into candidates, each of which leaves short pieces of its line behind, by which its visibility
 * is judged at the end. Edges of walls are also gathered across shapes, since corners of walls
 * come from pairs of them and can be sought only after the last shape. A search serves one pixel
 * and runs in the order add, addCornersOfWalls, found.
 */
#include "main/views/catching.h"

#include "engine/placement.h"
#include "engine/shapes.h"
#include "main/core/camera.h"
#include "main/core/coordinates.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/foundation/state.h"
#include "main/views/marks.h"

#include <QLineF>
#include <QPainter>
#include <set>

using namespace Qt::StringLiterals;

namespace
{

// The turn is counted from straight on: a regular rim of 12 pieces turns by 30 degrees at each
// vertex and passes as round, one of 8 pieces turns by 45 and has corners.
constexpr double RoundTurn = 35; // degrees; less from one piece of an edge to the next belongs to a curve

struct ShapePlace {
    int part, shape;
    auto operator<=>(const ShapePlace &) const = default;
};

// Sends rays in eight directions on circles of 2, 4, 6 and 8 pixels, 32 in all, because a single
// ray would miss an edge just beside the pointer. The set keeps one entry for a shape that is hit
// many times, so its edges are offered once.
std::set<ShapePlace> shapesAround(int pane, QPointF pixel)
{
    constexpr double Thinnest = 2; // pixels, of a wall where the whole house is in sight
    std::set<ShapePlace> shapes;
    for (double reach = Thinnest; reach <= CatchReach; reach += Thinnest)
        for (int angle = 0; angle < 360; angle += 45)
            for (const PickHit &hit : pickEverywhere(rayAt(pane, pixel + QLineF::fromPolar(reach, angle).p2()), pane))
                shapes.insert({hit.part, hit.shape});
    return shapes;
}

// Beyond the ends of the line this is the distance to the nearer end. An edge seen end on has no
// length here and counts as a point.
double distanceTo(const QLineF &line, QPointF pixel)
{
    const QPointF along = line.p2() - line.p1(), way = pixel - line.p1();
    const double length = QPointF::dotProduct(along, along);
    const double share = length > 0 ? std::clamp(QPointF::dotProduct(way, along) / length, 0.0, 1.0) : 0;
    return QLineF(line.pointAt(share), pixel).length();
}

bool meet(const Vec3 &a, const Vec3 &b) { return glm::distance(a, b) < 0.01; }

class Search
{
public:
    Search(int pane, QPointF pixel, const std::optional<Vec3> &from) : m_pane(pane), m_pixel(pixel), m_from(from) {}

    void add(const ShapePlace &place)
    {
        // offer() takes the part and shape of a line from here, so this comes before the first
        // candidate.
        m_place = place;
        const std::vector<ShownEdge> edges = Qmi_GetShownEdges(m_pane, place.part, place.shape);
        const std::vector<Extent> extents = extentsOf(place, edges);
        constexpr double SkirtingBoard = 300; // mm; they are low walls, and nobody measures a room from one to another
        const bool ofWall = isWallShape(Qmi_GetPartsModelIndex(place.part), place.shape);
        // The third extent is the one along z, thus the height, because extentsOf() puts the
        // directions of the panes first.
        if (ofWall && extents[2].max - extents[2].min < SkirtingBoard)
            return;
        for (const ShownEdge &edge : edges) {
            const auto a = pixelOf(m_pane, edge.from), b = pixelOf(m_pane, edge.to);
            if (!a || !b || distanceTo({*a, *b}, m_pixel) >= CatchReach)
                continue;
            // An end at which a curve goes on is no corner, and a piece with such an end has no
            // middle worth catching. Where both ends go on, the piece can only yield a side.
            const bool curved[] = {goesOn(edges, edge, edge.from), goesOn(edges, edge, edge.to)};
            // The end of a wall may be buried in the next one, so it isn't offered as a corner
            // here. addCornersOfWalls() finds corners where two gathered edges meet, also two of
            // the same wall.
            if (ofWall)
                m_walls.push_back({place.part, place.shape, edge});
            if (!curved[0] && !ofWall)
                offer(Caught::Corner, edge.from, edge);
            if (!curved[1] && !ofWall)
                offer(Caught::Corner, edge.to, edge);
            if (!curved[0] && !curved[1])
                offer(Caught::Middle, (edge.from + edge.to) / 2.0, edge);
            if (curved[0] && curved[1])
                offerSides(extents, edge);
            const Vec3 way = edge.to - edge.from;
            const double length = glm::dot(way, way);
            // The shares below are divided by this. Written as a negation, the test turns away NaN
            // as well.
            if (!(length > 0))
                continue;
            const auto onEdge = [&](double share) { return edge.from + way * std::clamp(share, 0.0, 1.0); };
            // The right angle is meant as the pane shows it: the share comes from the flattened
            // vectors but is applied in space. In the plan, from (40, 30, 0) to an edge from (0,
            // 0, 0) to (100, 0, 50), it is 4000 / 10000 = 0.4, and the foot is (40, 0, 20). An
            // edge seen end on has no foot.
            if (const Vec3 across = m_from ? flat(*m_from - edge.from) : Vec3(0); m_from)
                if (const double seen = glm::dot(flat(way), flat(way)); seen > 0)
                    offer(Caught::Foot, onEdge(glm::dot(across, flat(way)) / seen), edge);
            // The result is projected onto the edge and clamped, so the point stays on it even
            // where the line of sight passes beyond its end.
            Vec3 nearest;
            if (Qmi_LineLineIntersect(rayAt(m_pane, m_pixel), {edge.from, way}, nearest) >= 0)
                offer(Caught::Edge, onEdge(glm::dot(nearest - edge.from, way) / length), edge);
        }
    }

    /// Walls run into each other: a corner is where their lines meet, wherever each of them ends within the other.
    void addCornersOfWalls()
    {
        for (size_t i = 0; i < m_walls.size(); ++i)
            for (size_t j = 0; j < i; ++j)
                if (const auto corner = meetingOf(m_walls[i].line, m_walls[j].line)) {
                    // m_place still names the shape added last. The second line brings its own
                    // part and shape along.
                    m_place = {m_walls[i].part, m_walls[i].shape};
                    offer(Caught::Corner, *corner, m_walls[i].line, &m_walls[j]);
                }
    }

    /// What a line drawing doesn't show isn't caught, and what is pale there only where nothing else is. Who points
    /// between the corner of a room and that of a cupboard in it means the room.
    std::vector<Caught> found()
    {
        // The answers are used by index, inks[i] for m_pieces[i]. The perspective isn't asked, and
        // its candidates count as fully drawn.
        const std::vector<LineInk> inks =
            m_pane == PanePerspective ? std::vector(m_pieces.size(), LineInk::Full) : Qmi_GetLineInk(m_pane, m_pieces);
        const auto inkOf = [&](const Found &found) {
            // A line counts by the better of its two pieces, a meeting by the worse of its two
            // lines: both must show for their corner to be caught. This relies on LineInk rising
            // from None to Full.
            const auto ofLine = [&](size_t first) { return std::max(inks[first], inks[first + 1]); };
            return std::min(ofLine(found.pieces), ofLine(found.pieces + (found.isMeeting ? 2 : 0)));
        };
        std::erase_if(m_found, [&](const Found &found) { return inkOf(found) == LineInk::None; });
        // Kind goes before distance, so a corner 7 pixels away precedes an edge right under the
        // pointer if neither is pale. Within a kind, points of a single line are set back by 4
        // pixels: at 2 pixels one counts as 6 and loses to a meeting of walls at 5, at 0.5 it
        // counts as 4.5 and wins.
        std::ranges::stable_sort(m_found, {}, [&](const Found &found) {
            const double distance = QLineF(found.caught.pixel, m_pixel).length();
            return std::tuple(inkOf(found) == LineInk::Pale, found.caught.kind,
                              found.isMeeting ? distance : distance + CatchReach / 2);
        });
        std::vector<Caught> all;
        std::ranges::transform(m_found, std::back_inserter(all), &Found::caught);
        return all;
    }

private:
    /// Within the plane of the pane, as it measures; the perspective measures in space.
    Vec3 flat(Vec3 way) const
    {
        if (m_pane != PanePerspective)
            way[m_pane == PaneFront ? 1 : m_pane == PaneSide ? 0 : 2] = 0;
        return way;
    }

    void offer(Caught::Kind kind, const Vec3 &point, const ShownEdge &edge, const LinePiece *meeting = nullptr)
    {
        const auto pixel = pixelOf(m_pane, point);
        if (!pixel || QLineF(*pixel, m_pixel).length() >= CatchReach)
            return;
        // The size is read before the pieces are added, as it is the index of the first of them.
        m_found.push_back({{kind, point, *pixel, edge}, m_pieces.size(), meeting != nullptr});
        addPieces({m_place.part, m_place.shape, edge}, point);
        if (meeting)
            addPieces(*meeting, point);
    }

    /// On both sides of a point of the line, for it may be hidden on one. Where it ends there is no piece.
    void addPieces(const LinePiece &line, const Vec3 &point)
    {
        const double length = 3 * Qmi_GetUnitFactor() / 100; // pixels
        // An end that coincides with the point still adds an empty piece. The indices in Found
        // expect exactly two for each line.
        for (const Vec3 &end : {line.line.from, line.line.to})
            if (const double whole = glm::distance(end, point); whole > 0.01)
                m_pieces.push_back(
                    {line.part, line.shape, {point, glm::mix(point, end, std::min(length / whole, 1.0))}});
            else
                m_pieces.push_back({});
    }

    std::optional<Vec3> meetingOf(const ShownEdge &one, const ShownEdge &other) const
    {
        constexpr double Near = 0.01;
        const Vec3 a = one.to - one.from, b = other.to - other.from, across = glm::cross(a, b);
        // Lines that look nearly parallel, with a sine below 0.01 or about 0.6 degrees, are turned
        // away: the slightest change would move their meeting point far along them.
        if (glm::length(glm::cross(flat(a), flat(b))) < 0.01 * glm::length(a) * glm::length(b))
            return {};
        const Vec3 between = other.from - one.from;
        // These are the shares at which the two lines come nearest to each other in space. Where
        // the cross product is zero they become NaN, which fails the comparisons below and gives
        // no corner.
        const double square = glm::dot(across, across), onOne = glm::dot(glm::cross(between, b), across) / square,
                     onOther = glm::dot(glm::cross(between, a), across) / square;
        // The overshoot is measured as a length, not as a share: at 1.0001 an edge of 50 mm passes
        // with 0.005 mm, one of 5000 mm fails with 0.5 mm.
        const auto isOn = [](double share, const Vec3 &way) {
            return std::abs(share - std::clamp(share, 0.0, 1.0)) * glm::length(way) < Near;
        };
        // The nearest points must also coincide, or the lines merely cross in the drawing, one
        // behind the other.
        const Vec3 point = one.from + a * onOne;
        return isOn(onOne, a) && isOn(onOther, b) && glm::distance(point, other.from + b * onOther) < Near
                   ? std::optional(point)
                   : std::nullopt;
    }

    /// Whether another piece of the same curve follows at that end.
    static bool goesOn(const std::vector<ShownEdge> &edges, const ShownEdge &edge, const Vec3 &end)
    {
        // Leads along the edge and out through the end, so that its angle to the next piece is the
        // turn, zero for a straight continuation.
        const Vec3 way = glm::normalize(end - (meet(end, edge.from) ? edge.to : edge.from));
        return std::ranges::any_of(edges, [&](const ShownEdge &next) {
            if (&next == &edge || (!meet(next.from, end) && !meet(next.to, end)))
                return false;
            const Vec3 on = (meet(next.from, end) ? next.to : next.from) - end;
            return glm::dot(on, way) > std::cos(glm::radians(RoundTurn)) * glm::length(on);
        });
    }

    /// How far a shape reaches in one direction.
    struct Extent {
        Vec3 way;
        double min = HUGE_VAL, max = -HUGE_VAL;
    };

    /// In the directions of the panes, and in its own, which differ where it is turned.
    static std::vector<Extent> extentsOf(const ShapePlace &place, const std::vector<ShownEdge> &edges)
    {
        // The order matters, as add() reads the height from the third.
        std::vector<Extent> extents = {{{1, 0, 0}}, {{0, 1, 0}}, {{0, 0, 1}}};
        const Placement turned = placementIn({}, place.part, asLevel(EditSelection.CurrentParts));
        Placement own;
        Qmi_GetShapeOffset(Qmi_GetPartsModelIndex(place.part), place.shape, own);
        const glm::dmat3 axes = rotationMatrix(turned.rotation) * rotationMatrix(own.rotation);
        // An axis already in the list is left out, or an unturned shape would have the same sides
        // offered twice.
        for (int axis = 0; axis < 3; ++axis)
            if (std::ranges::none_of(extents, [&](const Extent &one) { return isAlong(one.way, axes[axis]); }))
                extents.push_back({axes[axis]});
        for (Extent &extent : extents)
            for (const ShownEdge &edge : edges)
                for (const Vec3 &end : {edge.from, edge.to}) {
                    extent.min = std::min(extent.min, glm::dot(end, extent.way));
                    extent.max = std::max(extent.max, glm::dot(end, extent.way));
                }
        return extents;
    }

    // Opposite directions count as one, since an extent holds both of its limits.
    static bool isAlong(const Vec3 &a, const Vec3 &b) { return std::abs(glm::dot(a, b)) > 1 - 1e-9; }

    /// Where the rim of something round lies farthest out: there one measures its diameter.
    void offerSides(const std::vector<Extent> &extents, const ShownEdge &edge)
    {
        constexpr double Same = 0.01;
        for (const auto &[way, min, max] : extents)
            for (const double limit : {min, max}) {
                const bool from = std::abs(glm::dot(edge.from, way) - limit) < Same,
                           to = std::abs(glm::dot(edge.to, way) - limit) < Same;
                // With one end at the limit, that vertex lies farthest out; with both, the piece
                // runs along the limit and its middle is taken. A flat rim has no extent along its
                // normal, where its pieces would all be at the limit, so max - min keeps them out.
                if (from != to)
                    offer(Caught::Side, from ? edge.from : edge.to, edge);
                else if (from && flat(edge.to - edge.from) != Vec3(0) && max - min > Same)
                    offer(Caught::Side, (edge.from + edge.to) / 2.0, edge);
            }
    }

    const int m_pane;
    const QPointF m_pixel;
    const std::optional<Vec3> m_from;
    struct Found {
        Caught caught;
        size_t pieces;  // the first of two, on its line
        bool isMeeting; // two more follow, on the other line
    };
    ShapePlace m_place{}; // to which the present lines belong
    std::vector<Found> m_found;
    std::vector<LinePiece> m_pieces, m_walls;
};

} // namespace

// The list is empty where nothing is within reach. A corner shared by several edges may come once
// for each of them.
std::vector<Caught> catchAround(int pane, QPointF pixel, const std::optional<Vec3> &from)
{
    Search search(pane, pixel, from);
    for (const ShapePlace &place : shapesAround(pane, pixel))
        search.add(place);
    search.addCornersOfWalls();
    return search.found();
}

void drawCaught(QPainter &painter, int pane, const Caught &caught, const QColor &colour, const QRect &area)
{
    // Indexed by Caught::Kind, so the names must keep the order of that enumeration.
    static const QString names[] = {u"角"_s, u"端"_s, u"垂直"_s, u"中点"_s, u"辺"_s, u"グリッド"_s};
    painter.setRenderHint(QPainter::Antialiasing);
    // An edge left at its default has equal ends and no line to mark; the box and the name are
    // still drawn.
    if (const auto from = pixelOf(pane, caught.edge.from), to = pixelOf(pane, caught.edge.to);
        from && to && caught.edge.from != caught.edge.to)
        drawLineMark(painter, {*from, *to}, colour);
    painter.setPen(QPen(colour, 1.5));
    painter.setBrush(Qt::NoBrush);
    painter.drawRect(QRectF(caught.pixel - QPointF(6, 6), QSizeF(12, 12)));
    drawLabel(painter, caught.pixel, names[caught.kind], colour, area);
}
