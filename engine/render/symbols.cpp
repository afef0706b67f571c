/*
 * Paints flat symbols over the finished picture of one pane. drawSymbols() makes a painter object
 * for a single call and runs its steps in a fixed order, in which later ones cover earlier ones.
 * Points of the scene pass through one matrix to pixels: single points by place(), which may give
 * none, and lines by within(), which cuts them to the pane. Sizes of dots, arrows and beams are in
 * pixels and so do not change with the zoom. What to show is read from the engine's state, and
 * nothing is kept from one call to the next.
 */
#include "engine/render/symbols.h"

#include "engine/lights/scenelights.h"
#include "engine/placement.h"
#include "engine/render/lines.h"
#include "engine/scene/handles.h"
#include "engine/views/panes.h"

#include <QPainter>
#include <glm/gtc/constants.hpp>

namespace engine
{

namespace
{
const QColor Accent(0x2f, 0x74, 0xb5), Marked(0xf2, 0x7a, 0x1a), Halo(255, 255, 255, 190);
const QColor SensorColour(0x1f, 0xa1, 0x8a), LampColour(0xff, 0xd2, 0x4a), LampRim(0xa8, 0x7a, 0x10);

// A way too short to have a direction gives the null point. Callers test for it and draw a symbol
// that points nowhere.
QPointF unit(QPointF way)
{
    const double length = std::hypot(way.x(), way.y());
    return length > 1e-9 ? way / length : QPointF();
}
// A quarter turn: (1, 0) becomes (0, 1), which is downwards in the pane.
QPointF across(QPointF way) { return {-way.y(), way.x()}; }
QPointF around(double angle) { return {std::cos(angle), std::sin(angle)}; }
QColor pale(QColor colour, int alpha)
{
    colour.setAlpha(alpha);
    return colour;
}

// Serves one picture and one pane. The painter works on the picture from construction until the
// object goes, and `scene` is only referred to, so both must outlive it.
class Symbols
{
public:
    Symbols(QImage &picture, int pane, const PanePicture &scene)
        : m_painter(&picture), m_pane(pane), m_scene(scene), m_size(state().view.panes[pane].size),
          m_projection(paneProjection(pane)), m_toPixels(toPixels(m_projection, m_size))
    {
        m_painter.setRenderHint(QPainter::Antialiasing);
    }

    void lights()
    {
        const int display = Qmi_GetExtEnv(ItemLightSymbols);
        const auto &all = scene().lights;
        // Lights that are off show only when current or while lights are dragged. In those same
        // two cases walls do not hide a symbol, so that it can still be found and gripped.
        for (int i = all.next(0); display != LightSymbolsHidden && i >= 0; i = all.next(i + 1)) {
            const LightData &data = *all.get(i);
            const bool current = i == state().view.currentLight;
            if (data.on || current || display == LightSymbolsDragged)
                light(lightInViews(data), i == 0, data.on, current, current || display == LightSymbolsDragged);
        }
    }

    void sensors()
    {
        const PartData *part = scene().parts.get(state().selection.currentPart);
        if (!state().selection.sensors || !part)
            return;
        // The box is laid out in the part's own coordinates, half the size to each side of the
        // position; the matrix then places and turns it with the part.
        for (const Sensor &sensor : part->sensors)
            box({sensor.position - sensor.size / 2.0, sensor.position + sensor.size / 2.0},
                viewMatrix(state().selection.currentPart), SensorColour);
    }

    void path()
    {
        constexpr int Steps = 400;
        const int lead = state().view.currentLead;
        double total = 0;
        if (lead < 0 || Qmi_GetPathTime(lead, total) < 0)
            return;
        const QColor colour(160, 160, 80);
        std::vector<std::pair<Vec3, Vec3>> steps;
        View view;
        // Each step begins where the last one ended; the first has no length, as there is nothing
        // before it. For a path of 10 seconds the views are 0.025 seconds apart. A time without a
        // view ends the line early.
        for (int i = 0; i <= Steps && Qmi_GetViewByTime(lead, total * i / Steps, view) >= 0; ++i)
            steps.emplace_back(steps.empty() ? view.eye : steps.back().second, view.eye);
        lines(steps, QPen(colour, 2, Qt::SolidLine, Qt::RoundCap));
    }

    void camera()
    {
        const View view = framed(scene().document->camera).view;
        const bool edited = state().view.cameraMode;
        const auto eye = place(view.eye);
        // Drawn before the test for the eye, because the line and the target can lie in the pane
        // while the eye does not.
        if (edited)
            lines({{view.eye, view.eye + view.direction * view.distance}}, QPen(Accent, 1, Qt::DashLine));
        if (const auto target = place(view.eye + view.direction * view.distance); target && edited)
            dot(*target, 3.5, Qt::white, Accent);
        if (!eye)
            return;
        const QPointF ahead = unit(way(view.eye, view.direction));
        // Null when the camera looks straight into or out of the pane; then the dot stands alone,
        // without a beam.
        if (!ahead.isNull()) {
            // Pixels count downwards but drawPie() turns anticlockwise, hence the minus.
            const double radius = edited ? 70 : 40, facing = glm::degrees(std::atan2(-ahead.y(), ahead.x()));
            // The limit of 170 keeps the tangent finite, which it would not be at 180.
            const double across = std::tan(glm::radians(std::clamp(view.fieldOfView, 1.0, 170.0)) / 2);
            // Pane 2 shows the field of view as it is, the others show it narrowed by the
            // proportions of pane 3. For 90 degrees and proportions of 1.6 the half angle is 45 in
            // pane 2 and atan(1 / 1.6) = 32 elsewhere.
            const double half = glm::degrees(std::atan(m_pane == 2 ? across : across / paneProportions(3)));
            QRadialGradient beam(*eye, radius);
            beam.setColorAt(0, pale(Accent, 130));
            beam.setColorAt(1, pale(Accent, 20));
            m_painter.setPen(Qt::NoPen);
            m_painter.setBrush(beam);
            // drawPie() takes sixteenths of a degree: facing 0 with a half angle of 45 starts at
            // -720 and spans 1440.
            m_painter.drawPie(QRectF(*eye - QPointF(radius, radius), QSizeF(2 * radius, 2 * radius)),
                              qRound((facing - half) * 16), qRound(half * 32));
        }
        dot(*eye, edited ? 7 : 5.5, Accent, Qt::white);
    }

    void selection()
    {
        const auto frame = selectionFrame();
        if (!frame)
            return;
        box(frame->box, frame->matrix, Marked);
        std::vector<SelectionHandle> handles = selectionHandles(*frame, m_pane);
        // The farthest comes first, so that nearer handles are painted over it. Being stable, the
        // sort keeps handles of equal depth from changing places.
        std::ranges::stable_sort(handles, std::greater(), [&](const SelectionHandle &h) { return depthOf(h.point); });
        for (const SelectionHandle &each : handles)
            handle(each);
    }

private:
    // Not divided by w, as light() takes a distance in mm off it.
    double depthOf(const Vec3 &point) const { return (m_toPixels * glm::dvec4(point, 1)).z; }
    /// Nothing for a point behind the eye or far outside the pane.
    std::optional<QPointF> place(const Vec3 &point) const
    {
        const glm::dvec4 p = m_toPixels * glm::dvec4(point, 1);
        const QPointF pixel(p.x / p.w, p.y / p.w);
        // The test of w also throws out what the division made of a point level with the eye,
        // where w is 0.
        return p.w > 0 && pixel.manhattanLength() < 1e5 ? std::optional(pixel) : std::nullopt;
    }
    /// How far a point moves in the pane for a step of one mm.
    QPointF way(const Vec3 &point, const Vec3 &direction) const
    {
        return place(point + direction).value_or(QPointF()) - place(point).value_or(QPointF());
    }

    /// The piece of a line that lies in the pane, crisp where it is upright or level.
    std::optional<QLineF> within(glm::dvec4 a, glm::dvec4 b) const
    {
        // Keeps the cut ends and their round caps out of sight.
        constexpr double Room = 8;
        // Written for points not yet divided by w, so that a line running behind the eye is cut
        // correctly. The first plane asks for x + 8w >= 0, which means x / w >= -8.
        const glm::dvec4 planes[] = {
            {1, 0, 0, Room}, {0, 1, 0, Room}, {-1, 0, 0, m_size.width() + Room}, {0, -1, 0, m_size.height() + Room}};
        // The ends move with each cut, so their distances are worked out anew for the next plane.
        for (const glm::dvec4 &plane : planes)
            if (!cutAtPlane(a, b, glm::dot(plane, a), glm::dot(plane, b)))
                return {};
        // Opposite planes together already rule out a negative w; this catches the 0 that is left,
        // before the division.
        if (!(a.w > 0 && b.w > 0))
            return {};
        a /= a.w;
        b /= b.w;
        for (int axis = 0; axis < 2; ++axis)
            if (std::abs(a[axis] - b[axis]) < 0.01 && std::abs(a[1 - axis] - b[1 - axis]) > 8)
                a[axis] = b[axis] = std::floor(a[axis] + 0.01) + 0.5;
        return QLineF(a.x, a.y, b.x, b.y);
    }

    void lines(const std::vector<std::pair<Vec3, Vec3>> &ends, const QPen &pen)
    {
        m_painter.setPen(pen);
        for (const auto &[from, to] : ends)
            if (const auto line = within(m_toPixels * glm::dvec4(from, 1), m_toPixels * glm::dvec4(to, 1)))
                m_painter.drawLine(*line);
    }

    void box(const Box3 &box, const glm::dmat4 &matrix, const QColor &colour)
    {
        const auto corner = [&](int i) {
            // The bits of the corner's number choose between min and max: 1 for x, 2 for y, 4 for
            // z. Corner 5 lies at the greatest x and z and the smallest y.
            return transformed(matrix, glm::mix(box.min, box.max, glm::bvec3(i & 1, i & 2, i & 4)));
        };
        std::vector<std::pair<Vec3, Vec3>> edges;
        for (int i = 0; i < 8; ++i)
            for (const int bit : {1, 2, 4})
                if (!(i & bit))
                    edges.emplace_back(corner(i), corner(i | bit));
        lines(edges, QPen(colour, 1.5, Qt::SolidLine, Qt::RoundCap));
    }

    void dot(QPointF middle, double radius, const QColor &colour, const QColor &rim)
    {
        m_painter.setPen(QPen(rim, 1.5));
        m_painter.setBrush(colour);
        m_painter.drawEllipse(middle, radius, radius);
    }

    /// A square resizes, a ring turns, an arrow moves; the colour tells the axis.
    void handle(const SelectionHandle &handle)
    {
        const auto middle = place(handle.point);
        if (!middle)
            return;
        // The number counts axes from 1 and its sign does not matter for the colour. It must not
        // be 0, which would point before the first colour.
        const QColor colour(AxisColours[std::abs(handle.hit.number) - 1]);
        if (handle.hit.kind == HandleResize) {
            m_painter.setPen(QPen(colour, 1.5, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
            m_painter.setBrush(Qt::white);
            // Set on a whole pixel, so that the edges look alike wherever the square stands.
            m_painter.drawRect(QRectF(middle->toPoint() - QPointF(4.25, 4.25), QSizeF(8.5, 8.5)));
        } else if (handle.hit.kind == HandleTurn) {
            dot(*middle, 6, colour, Halo);
            dot(*middle, 2.5, Qt::white, Qt::transparent);
        } else if (const QPointF ahead = unit(way(handle.point, handle.direction)); ahead.isNull()) {
            // The arrow would point along the line of sight, where it has no direction in the
            // pane.
            dot(*middle, 5, colour, Halo);
        } else {
            const QPointF side = across(ahead), neck = *middle - ahead;
            m_painter.setPen(QPen(Halo, 1.2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
            m_painter.setBrush(colour);
            // The tip lies 9 pixels ahead of the middle and the end of the shaft 1 + 8 = 9 behind
            // it, so the arrow is centred on the point. The head is 14 wide, the shaft 5.
            m_painter.drawPolygon(
                QPolygonF({*middle + 9 * ahead, neck + 7 * side, neck + 2.5 * side, neck + 2.5 * side - 8 * ahead,
                           neck - 2.5 * side - 8 * ahead, neck - 2.5 * side, neck - 7 * side}));
        }
    }

    /// A place outside the pane comes towards the pane's middle until it is seen.
    QPointF broughtIn(QPointF place) const
    {
        constexpr double Margin = 16;
        const QPointF half(m_size.width() / 2.0, m_size.height() / 2.0), way = place - half;
        // Both axes are divided by the same number, so the direction from the middle is kept. In a
        // pane of 400 x 300 the place (568, 150) is 368 / 184 = 2 times too far out and comes to
        // (384, 150). The outer 1.0 leaves places within the margin alone, the inner ones keep the
        // divisor positive in a tiny pane.
        return half + way / std::max({1.0, std::abs(way.x()) / std::max(half.x() - Margin, 1.0),
                                      std::abs(way.y()) / std::max(half.y() - Margin, 1.0)});
    }

    /// Of the parallel lights only the sun has rays, so that no fill light is taken for it.
    void light(const LightRecord &light, bool sun, bool on, bool current, bool throughWalls)
    {
        constexpr double LampRoom = 300; // mm; a light within its lamp is seen
        const Vec3 point = lightSymbolPlace(light), direction = lightDirection(light.elevation, light.azimuth);
        auto middle = place(point);
        if (middle && light.kind == LightKind::Parallel && (sun || current))
            middle = broughtIn(*middle);
        // The picture behind is asked in device pixels, while the painter counts in the pane's
        // own, hence the ratio.
        if (!middle || (!throughWalls &&
                        m_scene.hides(*middle * m_painter.device()->devicePixelRatioF(), depthOf(point) - LampRoom)))
            return;
        const QColor rim = current ? Marked : on ? LampRim : QColor(Qt::gray);
        const QPointF ahead = unit(way(point, direction));
        m_painter.setPen(QPen(rim, 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        if (light.kind == LightKind::Spot && !ahead.isNull()) {
            // No minus as in camera(): around() gives pane coordinates directly. The spot angle
            // counts to each side, so 30 opens a cone of 60 degrees.
            const double facing = std::atan2(ahead.y(), ahead.x()),
                         half = glm::radians(std::clamp(light.spotAngle, 5.0, 80.0));
            m_painter.setBrush(pale(LampColour, on ? 110 : 0));
            m_painter.drawPolygon(
                QPolygonF({*middle, *middle + 24 * around(facing - half), *middle + 24 * around(facing + half)}));
        } else if (sun || light.kind != LightKind::Parallel) {
            for (int i = 0; i < 8; ++i)
                m_painter.drawLine(*middle + 8 * around(i * glm::quarter_pi<double>()),
                                   *middle + 11 * around(i * glm::quarter_pi<double>()));
        }
        // Starts at 14, clear of the sun's rays, which end at 11.
        if (light.kind == LightKind::Parallel && !ahead.isNull()) {
            const QPointF tip = *middle + 34 * ahead, barb = tip - 6 * ahead;
            m_painter.drawLines(
                {QLineF(*middle + 14 * ahead, tip), {tip, barb + 4 * across(ahead)}, {tip, barb - 4 * across(ahead)}});
        }
        // Comes last to cover the point of the cone.
        dot(*middle, current ? 5.5 : 4.5, on ? LampColour : QColor(Qt::white), rim);
    }

    QPainter m_painter;
    const int m_pane;
    const PanePicture &m_scene;
    const QSize m_size;
    const Projection m_projection;
    // Made from the two members above, which must stay declared before it.
    const glm::dmat4 m_toPixels;
};
} // namespace

void drawSymbols(QImage &picture, int pane, const PanePicture &scene)
{
    Symbols symbols(picture, pane, scene);
    const bool stereo = !state().view.panes[3].subViews[0].visible;
    // Pane 3 shows symbols only on request and not in stereo, and then without path and camera.
    if (pane != 3 || (Qmi_GetDrawOption(SymbolsInPerspective) && !stereo)) {
        symbols.lights();
        symbols.sensors();
        if (pane != 3) {
            symbols.path();
            symbols.camera();
        }
        // Painted last, so that no other symbol covers the handles.
        symbols.selection();
    }
}

} // namespace engine
