#include "main/furnishing/mount.h"

#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/palette/libraryfolders.h"
#include "main/parts/footing.h"

static constexpr double High = 300; // above the floor: there showers and wall cabinets begin

Mount Furnishing::mountOf(const SceneObject &part, const QString &folder)
{
    if (isFitting(part.part))
        return Mount::InWall;
    const PartsCategory category = Pal_GetPartsCategory(folder);
    const Box3 box = part.ownBox();
    const bool isOutdoors = category == PartsCategory::Exterior;
    if (category == PartsCategory::Ceiling || (box.max.z < 1 && box.min.z < -1 && !isOutdoors))
        return Mount::Hanging; // what hangs lies below its origin
    if (isFolderForWalls(folder) || (box.min.z > High && !isOutdoors))
        return Mount::OnWall;
    return isMadeForWalls(box) && !isOutdoors ? Mount::Flat : Mount::Standing;
}

double Furnishing::heightOnWall(const SceneObject &part)
{
    if (isFitting(part.part) || holdOf(part).kind == Hold::Standing)
        return 0;
    const Vec3 foot = footPoints(part.viewBox())[0];
    const double height = foot.z - spaceAt(foot, {&part, 1}).floor;
    return height > High ? height : 0;
}

void Furnishing::hangAtItsHeight(const SceneObject &part)
{
    const double own = part.ownBox().min.z * part.realPlacement().scale.z, height = heightOnWall(part);
    if (own > High && height > 0)
        part.shift({0, 0, own - height});
}
