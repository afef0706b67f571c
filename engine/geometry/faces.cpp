/*
 * Counts and names a shape's faces from a fixed list of names where there is one, and otherwise
 * from the group numbers of its mesh. faceName takes its limit from faceCount, so both agree on
 * which numbers exist.
 */
#include "engine/geometry/faces.h"

#include "engine/data/shapekinds.h"

namespace engine
{

static const std::vector<const char *> &faceNames(const ShapeBody &body)
{
    static const std::vector<const char *> gable = {"屋根面", "妻面", "底面", "軒先"};
    const auto *roof = std::get_if<RoofParameter>(&body.parameters);
    return roof && roof->type == 1 ? gable : rowOf(body.kind).faces;
}

int faceCount(const ShapeBody &body)
{
    if (const auto &names = faceNames(body); !names.empty())
        return int(names.size());
    // Groups count from 0 and gaps count too: 0 and 2 give 3.
    int count = 1;
    for (int group : body.surface().mesh->groups)
        count = std::max(count, group + 1);
    return count;
}

QString faceName(const ShapeBody &body, int face)
{
    const int count = faceCount(body);
    if (face < 0 || face >= count)
        return {};
    if (const auto &names = faceNames(body); !names.empty())
        return QString::fromUtf8(names[face]);
    return count == 1 ? QStringLiteral("全面") : QStringLiteral("面%1").arg(face + 1);
}

} // namespace engine
