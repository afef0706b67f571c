// The lines of a shape as a draughtsman would see them in a pane, for tools that find places on them.

#include "engine/core/state.h"
#include "engine/geometry/wallpieces.h"
#include "engine/placement.h"
#include "engine/render/linepicture.h"
#include "engine/render/shownscene.h"
#include "engine/views/projection.h"

using namespace engine;

// An unknown pane, a part that is not found there or a shape number out of range gives an empty
// list.
std::vector<ShownEdge> Qmi_GetShownEdges(int pane, int part, int shape)
{
    const auto rays = pane >= 0 && pane < 4 ? paneRays(pane) : nullptr;
    const RayPart *shown = rays ? rays->find(part) : nullptr;
    if (!shown || shape < 0 || shape >= int(shown->shapes->shapes.size()))
        return {};
    const RayShape &body = shown->shapes->shapes[shape];
    const WallJoints joints(*shown->shapes->data, *body.data);
    const glm::dmat4 matrix = shown->toScene * body.toModel;
    // A shape pressed flat has no inverse matrix, which the next step needs.
    if (glm::determinant(matrix) == 0)
        return {};
    // Edges are judged in the shape's own coordinates, so the direction of view is taken back
    // there.
    const glm::dmat3 back = glm::inverse(glm::dmat3(matrix));
    const Projection projection = paneProjection(pane);
    const Vec3 towards = -projection.ray({0, 0}).direction;
    std::vector<ShownEdge> edges;
    for (const MeshEdges::Edge &edge : body.edges->list()) {
        const Vec3 from = transformed(matrix, Vec3(edge.from)), to = transformed(matrix, Vec3(edge.to));
        // In a parallel view one direction serves for the whole shape; in perspective it runs from
        // the start of the edge to the eye.
        const MeshEdges::Kind kind = edge.seen(back * (projection.parallel ? towards : projection.eye - from));
        if ((kind == MeshEdges::Sharp || kind == MeshEdges::Gentle) && !joints.hide(edge.from, edge.to))
            edges.push_back({from, to});
    }
    return edges;
}

// Serves the panes 0 to 2. Without a scene the answer still has one entry for each piece, so that
// callers can index it alike.
std::vector<LineInk> Qmi_GetLineInk(int pane, std::span<const LinePiece> pieces)
{
    const auto rays = pane >= 0 && pane < 3 ? paneRays(pane) : nullptr;
    if (!rays || pieces.empty())
        return std::vector(pieces.size(), LineInk::None);
    const PictureOrder order = pictureOrder({.pane = pane, .size = state().view.panes[pane].size.expandedTo({1, 1})});
    LinePicture picture;
    return inkOf(*rays, picture.linesOf(order, *rays), order.format.size, pieces);
}
