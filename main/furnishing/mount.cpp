#include "main/furnishing/mount.h"

#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/palette/libraryfolders.h"
#include "main/parts/footing.h"

static constexpr double High = 300; // above the floor: there showers and wall cabinets begin

Mount Furnishing::mountOf(const SceneObject &part, const QString &folder, double foot)
{
    if (isFitting(part.part))
        return Mount::InWall;
    const PartsCategory category = Pal_GetPartsCategory(folder);
    const Box3 box = part.ownBox();
    const bool isOutdoors = category == PartsCategory::Exterior;
    if (category == PartsCategory::Ceiling || (box.max.z < 1 && foot < -1 && !isOutdoors))
        return Mount::Hanging; // what hangs lies below its origin
    if (isFolderForWalls(folder) || (foot > High && !isOutdoors))
        return Mount::OnWall;
    return isMadeForWalls(box) && !isOutdoors ? Mount::Flat : Mount::Standing;
}

std::optional<int> Furnishing::visibleGroupOf(Mount mount, const QString &folder)
{
    using enum PartsCategory;
    const PartsCategory category = mount == Mount::Hanging ? Ceiling : Pal_GetPartsCategory(folder);
    return category == None ? std::nullopt : std::optional(int(category >= Door ? Lighting : category));
}

double Furnishing::footInFile(const SceneObject &part)
{
    const Placement placement = part.realPlacement();
    const double origin = glm::length(glm::dvec2(placement.position)) < 1e-3 ? placement.position.z : 0;
    return origin + part.ownBox().min.z * placement.scale.z;
}

double Furnishing::heightOnWall(const SceneObject &part)
{
    if (isFitting(part.part) || holdOf(part).kind == Hold::Standing)
        return 0;
    const Vec3 foot = footPoints(part.viewBox())[0];
    const double height = foot.z - spaceAt(foot, {&part, 1}).floor;
    return height > High ? height : 0;
}

void Furnishing::hangAt(double height, const SceneObject &part)
{
    if (const double now = heightOnWall(part); height > High && now > 0)
        part.shift({0, 0, height - now});
}
