#pragma once
// A slab lies level and is equally thick everywhere: a floor or a ceiling. Seen from above it is an area, and each room
// may have a covering of its own on its top and on its underside.

#include "engine/basics.h"

#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace engine
{
struct ShapeData;
}

struct PlanLine {
    glm::dvec2 from{}, to{};
};

struct SlabPlan {
    double bottom = 0, top = 0;
    std::vector<PlanLine> edges; // with the slab on their left
    bool covers(const glm::dvec2 &place) const;
};
/// In the coordinates to which the matrix leads from those of the shape's part. Nothing for any other body.
std::optional<SlabPlan> slabPlan(const engine::ShapeData &shape, const glm::dmat4 &fromPart);

/// An edge of the slab itself, or a border of a covering on its top or its underside.
enum class SlabLine { Edge, OnTop, Below };
/// A line up to this share of its length, and where it lies now.
struct MovedStretch {
    double until = 1;
    PlanLine now;
};
using LineRule = std::function<std::vector<MovedStretch>(SlabLine kind, const PlanLine &line)>;

/// The shape becomes the slab that it was `before`, with its lines where the rule says. It stays a box or a drawn
/// section while it can be one, and its pictures lie where they did. Nothing happens where no slab would be left.
void moveSlabLines(int model, int shape, const engine::ShapeData &before, const glm::dmat4 &fromPart,
                   const LineRule &where);
