#pragma once
// How shapes stand in the house, where that differs from the way they were made. The design keeps them as they are, so
// whatever comes or goes around them, nothing has to be put back. Everyone who draws, picks or walks meets them so.

#include "engine/slabs.h"

#include <map>
#include <span>

namespace engine
{
struct ModelData;
/// By part.
using ModelsAsBuilt = std::map<int, std::shared_ptr<const ModelData>>;
ModelsAsBuilt modelsAsBuilt();
} // namespace engine

/// The rule is asked whenever the scene is drawn or picked, and must not use rays itself.
void Qmi_SetRuleOfBuilding(std::function<engine::ModelsAsBuilt()> rule);

using PlanOutline = std::vector<glm::dvec2>;
/// A ceiling under floors that are built on it: below all of them, and open with them where one of the ways leads up.
/// All is in the coordinates to which the matrix leads from those of the ceiling's part.
std::shared_ptr<const engine::ShapeData> ceilingUnder(const engine::ShapeData &ceiling, const glm::dmat4 &fromPart,
                                                      std::span<const SlabPlan> floors,
                                                      std::span<const PlanOutline> ways);
