#include "main/tree/nodes.h"

#include "engine/data/scenedata.h"
#include "main/core/placement.h"
#include "main/foundation/state.h"
#include "main/uistate/turnaround.h"
#include "main/uistate/uictl.h"
#include "main/walk/paths.h"

using namespace Qt::StringLiterals;

namespace Tree
{
namespace
{

/// Anchors and inlines, which came with a VRML file.
std::optional<QString> webLink(const Node &node)
{
    QString url, text;
    int number = 0;
    const int found = node.is(Kind::Anchor)        ? Qmi_GetPartsAnchor(node.part, url, text)
                      : node.is(Kind::Inline)      ? Qmi_GetPartsInline(node.part, text, number)
                      : node.is(Kind::ShapeAnchor) ? Qmi_GetShapeAnchor(node.model, node.shape, url, text)
                                                   : Qmi_GetShapeInline(node.model, node.shape, text, number);
    return found < 0 ? std::nullopt : std::optional(text);
}

std::optional<QString> attributeName(int model)
{
    AttributeText text;
    bool counted = false;
    if (Qmi_GetAttribute(Qmi_GetAttributeIndex(model), text, counted) < 0)
        return {};
    return text.name.left(48).trimmed();
}

/// Those that wear a texture or show a colour of their own.
std::vector<Node> facesWithOwn(Kind kind, const Node &shape)
{
    const int colour = std::max(Qmi_GetShapeColor(shape.model, shape.shape), 0);
    std::vector<Node> faces;
    for (int face = 0, count = Qmi_GetPrimitiveListNum(shape.model, shape.shape); face < count; ++face) {
        const SurfaceLook look = Qmi_GetFaceLook(shape.model, shape.shape, face);
        if (kind == Kind::FaceTexture ? Qmi_GetPrimitiveTexture(shape.model, shape.shape, face) >= 0
                                      : look.texture < 0 && look.color != colour)
            faces.push_back({kind, shape.part, shape.model, shape.shape, face});
    }
    return faces;
}

/// Of the things that a detail's line stands for; without any it has no line.
int countOf(const Node &node)
{
    switch (node.kind) {
    case Kind::Position:
        return node.part != 0;
    case Kind::Sensors:
        return Qmi_GetSensorNum(node.part);
    case Kind::Routes:
        return node.part != 0 ? int(Qmi_GetActionRoute(node.part).size()) : 0;
    case Kind::Attribute:
        return attributeName(node.model).has_value();
    case Kind::Actions:
        return Qmi_CheckAction(node.model) ? Qmi_GetActionNum(node.model) : 0;
    case Kind::Files:
        return Qmi_GetObjectNum(Qmi_GetAttributeIndex(node.model));
    case Kind::Texture:
        return Qmi_GetShapeTexture(node.model, node.shape) >= 0 || !facesWithOwn(Kind::FaceTexture, node).empty();
    case Kind::Colour:
        return Qmi_GetShapeColor(node.model, node.shape) >= 0;
    default:
        return webLink(node).has_value();
    }
}

constexpr struct {
    Kind owner, kind;
    Item item;
} Details[] = {
    {Kind::Part, Kind::Position, PositionItem},   {Kind::Part, Kind::Sensors, SensorItem},
    {Kind::Part, Kind::Routes, RouteItem},        {Kind::Model, Kind::Attribute, AttributeItem},
    {Kind::Model, Kind::Actions, ActionItem},     {Kind::Model, Kind::Anchor, AnchorItem},
    {Kind::Model, Kind::Inline, InlineItem},      {Kind::Model, Kind::Files, FileItem},
    {Kind::Shape, Kind::ShapeAnchor, AnchorItem}, {Kind::Shape, Kind::ShapeInline, InlineItem},
    {Kind::Shape, Kind::Texture, TextureItem},    {Kind::Shape, Kind::Colour, ColourItem},
};

template <class T> QString nameIn(engine::Table<T> engine::SceneData::*table, int index)
{
    const auto scene = Qmi_Snapshot();
    const T *value = (*scene.*table).get(index);
    return value ? value->name : QString();
}

QString textureName(int texture) { return nameIn(&engine::SceneData::textures, texture); }

QString viewName(int viewpoint)
{
    for (const ViewName &view : Qmi_GetViewNames(viewpoint < 0 ? CurrentView : RegisteredViews))
        if (viewpoint < 0 || view.index == viewpoint)
            return view.name.isEmpty() && viewpoint < 0 ? u"現在の視点"_s : view.name;
    return {};
}

/// No line stays blank.
QString named(const QString &name, const QString &missing) { return name.trimmed().isEmpty() ? missing : name; }

Look objectLook(const Node &node, const QString &text, const QString &picture)
{
    const bool part = node.is(Kind::Part);
    return {text,
            picture,
            part && node.part == EditSelection.CurrentParts,
            std::ranges::count(PRT_ALOC::Selected(), node.object()) > 0,
            part && !isShown(node.part),
            node.object().isLocked()};
}

Look lightLook(int light)
{
    LightRecord record;
    QString name;
    Qmi_GetLight(light, record, &name);
    static const QStringList pictures{u"light/parallel"_s, u"light/point"_s, u"light/spot"_s};
    return {name + (Qmi_GetLightSwitch(light) ? u"(ON)"_s : u"(OFF)"_s), pictures.value(int(record.kind))};
}

} // namespace

bool isShown(int part)
{
    int display = 1;
    Qmi_GetPartsDisp(part, display);
    return display == 1;
}

bool surelyHasChildren(const Node &node)
{
    return node.is(Kind::Part) ? Qmi_GetChildPartsNum(node.part) > 0 || Qmi_GetPartsModelIndex(node.part) >= 0
                               : node.is(Kind::Model) && Qmi_GetShapeNum(node.model) > 0;
}

std::vector<Node> childrenOf(const Node &node, LevViewItemFlags items)
{
    std::vector<Node> children;
    for (const auto &[owner, kind, item] : Details)
        if (const Node detail{kind, node.part, node.model, node.shape};
            owner == node.kind && items[item] && countOf(detail) > 0)
            children.push_back(detail);
    const auto addNumbered = [&](Kind kind, int number) { children.push_back({.kind = kind, .number = number}); };
    switch (node.kind) {
    case Kind::Top:
        return {Node::ofPart(0), {Kind::Lights}, {Kind::Viewpoints}, {Kind::Paths}};
    case Kind::Texture:
        return facesWithOwn(Kind::FaceTexture, node);
    case Kind::Colour:
        return facesWithOwn(Kind::FaceColour, node);
    case Kind::Part:
        if (const int model = Qmi_GetPartsModelIndex(node.part); model >= 0)
            children.push_back(
                {Qmi_GetModelParentPartsIndex(model, 0) == node.part ? Kind::Model : Kind::Link, node.part, model});
        for (int i = 0, count = Qmi_GetChildPartsNum(node.part); i < count; ++i)
            children.push_back(Node::ofPart(Qmi_GetChildPartsIndex(node.part, i)));
        break;
    case Kind::Model:
        for (int shape = 0; shape < Qmi_GetShapeNum(node.model); ++shape)
            children.push_back({Kind::Shape, node.part, node.model, shape});
        break;
    case Kind::Lights: {
        const auto scene = Qmi_Snapshot();
        for (int light = scene->lights.next(0); light >= 0; light = scene->lights.next(light + 1))
            addNumbered(Kind::Light, light);
        break;
    }
    case Kind::Viewpoints:
        addNumbered(Kind::Viewpoint, -1);
        for (const ViewName &view : Qmi_GetViewNames(RegisteredViews))
            addNumbered(Kind::Viewpoint, view.index);
        break;
    case Kind::Paths:
        for (const ViewName &path : Qmi_GetViewNames(ViewPaths))
            if (path.name != g_TurnAroundPathName)
                addNumbered(Kind::Path, path.index);
        break;
    default:
        break;
    }
    return children;
}

Look lookOf(const Node &node)
{
    const auto counted = [&](const QString &text) { return text + u"(%1)"_s.arg(countOf(node)); };
    const int model = node.model, shape = node.shape;
    switch (node.kind) {
    case Kind::Top:
        break;
    case Kind::Part:
        return objectLook(node, named(Qmi_GetPartsName(node.part), node.part == 0 ? u"最上層"_s : u"(名前なし)"_s),
                          node.part == 0                        ? u"file/folder-home"_s
                          : Qmi_GetChildPartsNum(node.part) > 0 ? u"file/folder"_s
                                                                : u"palette/parts"_s);
    case Kind::Position:
        return {u"配置位置"_s, u"view/pan"_s};
    case Kind::Sensors:
        return {counted(u"ｾﾝｻｰ"_s), u"view/fit"_s};
    case Kind::Routes:
        return {counted(u"ﾙｰﾄ"_s), u"walk/forward"_s};
    case Kind::Model:
        return {named(Qmi_GetModelName(model), u"インスタンスグループ"_s) + u"[%1]"_s.arg(model), u"display/shaded"_s};
    case Kind::Link:
        return {u"リンク[%1]"_s.arg(model), u"file/link"_s};
    case Kind::Attribute:
        return {u"属性:"_s + attributeName(model).value_or(QString()), u"edit/properties"_s};
    case Kind::Actions:
        return {counted(u"動作"_s), u"walk/play"_s};
    case Kind::Anchor:
    case Kind::ShapeAnchor:
        return {u"ｱﾝｶｰ(%1)"_s.arg(webLink(node).value_or(QString())), u"file/web"_s};
    case Kind::Inline:
    case Kind::ShapeInline:
        return {u"ｲﾝﾗｲﾝ(%1)"_s.arg(webLink(node).value_or(QString())), u"file/import"_s};
    case Kind::Files:
        return {counted(u"リンクファイル"_s), u"file/link"_s};
    case Kind::Shape: {
        const int kind = Qmi_GetShapeType(model, shape);
        return objectLook(node, Qmi_GetShapeName(model, shape) + u"(%1)"_s.arg(shape),
                          kind == int(ShapeKind::Plugin) ? u"shape/text"_s : RX_UICTL::shapePicture(kind));
    }
    case Kind::Texture: {
        const int texture = Qmi_GetShapeTexture(model, shape);
        return {texture < 0 ? u"ﾃｸｽﾁｬ"_s : u"ﾃｸｽﾁｬ - "_s + textureName(texture), u"palette/texture"_s};
    }
    case Kind::FaceTexture:
        return {u"ﾃｸｽﾁｬ[%1]-%2"_s.arg(Qmi_GetPrimitiveName(model, shape, node.number),
                                      textureName(Qmi_GetPrimitiveTexture(model, shape, node.number))),
                u"palette/texture"_s};
    case Kind::Colour:
        return {u"色 - "_s + nameIn(&engine::SceneData::colors, Qmi_GetShapeColor(model, shape)), u"palette/colour"_s};
    case Kind::FaceColour:
        return {
            u"色[%1]-%2"_s.arg(Qmi_GetPrimitiveName(model, shape, node.number),
                               nameIn(&engine::SceneData::colors, Qmi_GetFaceLook(model, shape, node.number).color)),
            u"palette/colour"_s};
    case Kind::Lights:
        return {u"光源"_s, u"light/point"_s};
    case Kind::Light:
        return lightLook(node.number);
    case Kind::Viewpoints:
        return {u"視点"_s, u"view/eye"_s};
    case Kind::Viewpoint:
        return {viewName(node.number), u"view/eye"_s};
    case Kind::Paths:
        return {u"軌跡"_s, u"view/path"_s};
    case Kind::Path:
        return {Walk::pathName(node.number), u"view/path"_s};
    }
    return {};
}

} // namespace Tree
