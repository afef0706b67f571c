#include "engine/geometry/faces.h"

namespace engine
{

static std::vector<const char *> faceNames(ShapeKind kind, const ShapeParameters &parameters)
{
    switch (kind) {
    case ShapeKind::Sphere:
        return {"球面", "断面"};
    case ShapeKind::Box:
        return {"上面", "底面", "正面", "背面", "左側面", "右側面"};
    case ShapeKind::Cylinder:
        return {"側面", "上面", "底面", "断面"};
    case ShapeKind::Pole:
        return {"側面", "上面", "底面"};
    case ShapeKind::Ring:
        return {"表面", "断面"};
    case ShapeKind::Revolve:
        return {"側面", "断面"};
    case ShapeKind::Pull:
    case ShapeKind::Sweep:
        return {"側面", "始端面", "終端面"};
    case ShapeKind::Wall:
        return {"正面", "背面", "左端面", "右端面", "上面", "底面", "開口部"};
    case ShapeKind::Roof:
        if (const auto *roof = std::get_if<RoofParameter>(&parameters); roof && roof->type == 1)
            return {"屋根面", "妻面", "底面"};
        return {"屋根面", "底面"};
    case ShapeKind::Polyhedron:
    case ShapeKind::Plugin:
        break;
    }
    return {};
}

int faceCount(const ShapeBody &body)
{
    if (const auto names = faceNames(body.kind, body.parameters); !names.empty())
        return int(names.size());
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
    if (const auto names = faceNames(body.kind, body.parameters); !names.empty())
        return QString::fromUtf8(names[face]);
    return count == 1 ? QStringLiteral("全面") : QStringLiteral("面%1").arg(face + 1);
}

} // namespace engine
