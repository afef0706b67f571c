#pragma once
// What the lines of the parts tree stand for. Children and looks are read from the scene as it is now.

#include "main/core/sceneobject.h"

#include <bitset>
#include <vector>

namespace Tree
{

enum class Kind {
    Top, // above the root and the three folders; it has no line
    Part,
    Position,
    Sensors,
    Routes,
    Model,
    Link,
    Attribute,
    Actions,
    Anchor,
    Inline,
    Files,
    Shape,
    ShapeAnchor,
    ShapeInline,
    Texture,
    FaceTexture,
    Colour,
    FaceColour,
    Lights,
    Light,
    Viewpoints,
    Viewpoint,
    Paths,
    Path,
};

struct Node {
    Kind kind = Kind::Top;
    int part = -1; // itself, or the one that holds it
    int model = -1, shape = -1;
    int number = -1; // of a face, light, viewpoint or path
    auto operator<=>(const Node &) const = default;

    static Node ofPart(int part) { return {Kind::Part, part}; }
    template <class... Kinds> bool is(Kinds... kinds) const { return ((kind == kinds) || ...); }
    bool isRoot() const { return is(Kind::Part) && part == 0; }
    /// Of a part or a shape.
    SceneObject object() const { return shape >= 0 ? SceneObject::Shape(model, shape) : SceneObject::Part(part); }
};

/// Which details have lines; the numbers are those of the settings.
enum Item {
    PositionItem,
    SensorItem,
    RouteItem,
    AttributeItem,
    ActionItem,
    AnchorItem,
    InlineItem,
    FileItem,
    TextureItem,
    ColourItem,
    ItemCount
};
using LevViewItemFlags = std::bitset<ItemCount>;

std::vector<Node> childrenOf(const Node &node, LevViewItemFlags items);
/// Quickly, without listing them; false leaves it open.
bool surelyHasChildren(const Node &node);

struct Look {
    QString text, picture;
    bool current = false, selected = false, hidden = false, locked = false;
    bool operator==(const Look &) const = default;
};
Look lookOf(const Node &node);
bool isShown(int part);

} // namespace Tree
