/*
 * Turns the items of a generated house into parts of the scene. Each item has a row of text lines
 * that the library's workshop assembles into a model; the first part of a kind builds it and later
 * ones share it, which keeps a large house cheap. Finishes holds the style drawn for the house and
 * gives both the library designs and the plain pieces of addPiece() their colours. crown() stands
 * apart and computes a mesh of leaves from a wanted number of triangles.
 */
#include "bench/house/furniture.h"

#include "engine/scene.h"

#include <glm/gtc/constants.hpp>

using namespace Qt::StringLiterals;

namespace
{
struct Design {
    QString name;
    int price, visibleGroup;
    QString lines;
};

const Design &designOf(Item item)
{
    // Both places of %1 get the height: 1100 gives H=1100 and h=1100-48. The 800 is half of
    // WindowWidth.
    const auto window = [](int height) {
        return u"fixedWindow at=800,0,0 W=1600 H=%1;bars at=800,-30,24 w=1552 h=%1-48 nx=1 nz=0 b=40 of=sash"_s.arg(
            height);
    };
    // Found by the number of the Item, so the rows must keep the order of the enumeration. The
    // table is static, so the reference handed out stays valid.
    static const Design designs[] = {
        {u"ソファ"_s, 128000, 2, u"sofa"_s},
        {u"ローテーブル"_s, 32000, 2, u"table W=1100 D=550 H=380 apron=0"_s},
        {u"テレビ"_s, 98000, 2, u"cabinet W=1500 D=400 H=400 foot=0 base=40 grip=0;television at=0,0,400 W=1100"_s},
        {u"ラグ"_s, 18000, 3, u"carpet"_s},
        {u"ダイニングテーブル"_s, 76000, 2, u"table"_s},
        {u"チェア"_s, 16000, 2, u"chair"_s},
        {u"食器棚"_s, 84000, 2, u"cabinet H=1900 foot=0 nx=2 grip=3 wood=白"_s},
        {u"キッチン"_s, 680000, 1, u"kitchen uppers=0 grip=0"_s},
        {u"冷蔵庫"_s, 168000, 1, u"fridge"_s},
        {u"ベッド"_s, 92000, 2, u"bed W=1400"_s},
        {u"ナイトテーブル"_s, 14000, 2, u"cabinet W=420 D=380 H=480 foot=0 base=40 nx=1"_s},
        {u"ワードローブ"_s, 72000, 2, u"cabinet W=1600 D=580 H=2000 foot=0 nx=4 grip=3"_s},
        {u"デスク"_s, 42000, 2, u"desk;laptop at=0,-40,720"_s},
        {u"本棚"_s, 36000, 2, u"bookcase W=900"_s},
        {u"花びん"_s, 3800, 3, u"vase"_s},
        {u"ペンダントライト"_s, 24000, 4, u"drumPendant scale=0.66 d=700"_s},
        {u"ドア"_s, 58000, 0, u"doorLeaf at=5,0,5 w=790 h=1990 look=0 grip=1"_s},
        {u"引違い窓"_s, 64000, 0, window(1100)},
        {u"掃き出し窓"_s, 112000, 0, window(2000)},
    };
    return designs[int(item)];
}
} // namespace

Finishes::Finishes(Dice &dice)
    : m_style(workshop::scopeOfStyle(std::array{u"ナチュラル"_s, u"シック"_s, u"ニュートラル"_s}[dice.below(3)], dice))
{
    // Stores the one chosen value under the name, so that later walls, and below it later roofs,
    // get the same choice instead of a new one.
    m_style.set(u"siding"_s, m_style.value(u"白サイディング|青サイディング|砂色の吹き付け"_s));
    m_style.set(u"tiles"_s, m_style.value(u"黒スレート|茶スレート"_s));
}

void Finishes::apply(Finish finish, int model, int shape)
{
    // In the order of Finish, split at blanks, so no name may contain one. Slates, number 10, is
    // the word "tiles"; Tiles, number 7, is the sand-coloured one.
    static const QStringList names =
        u"白 wood ステンレス 青葉 素焼き 土間コン floor 砂色タイル wall siding tiles 芝生"_s.split(u' ');
    m_inScene.apply(m_style.value(names[finish]), model, shape);
}

void Finishes::build(int part, const QString &lines)
{
    // All the lines go into one assembly and so into one model: "desk;laptop" makes a desk with
    // its laptop on it.
    workshop::Assembly assembly;
    for (const QString &line : lines.split(u';'))
        assembly.add(workshop::Line::fromText(line), m_style);
    assembly.light.reset(); // the house gives its lamps their light
    assembly.build(part, m_inScene);
}

// The position is the middle of the underside for a box, not its centre. An empty name leaves the
// shape's name as it was made.
int addPiece(int model, const Piece &piece, Finishes &finishes, const QString &name)
{
    const int shape = Qmi_CreateShape(model, piece.kind);
    Qmi_SetShapeOffset(model, shape, {piece.position, {0, 0, 0}, piece.size});
    finishes.apply(piece.finish, model, shape);
    if (!name.isEmpty())
        Qmi_SetShapeName(model, shape, name);
    return shape;
}

int Furniture::place(Item item, int parent, const Vec3 &position, double turn)
{
    const Design &design = designOf(item);
    const int part = Qmi_CreateChildParts(parent);
    Qmi_SetPartsName(part, design.name);
    Qmi_SetPartsOffset(part, {position, {0, 0, turn}});
    Qmi_SetPartsVisibleGroup(part, design.visibleGroup);
    // Name, place and visible group belong to the part and are set each time; the model, with its
    // attribute and action, is made only for the first of a kind. A change to the model of one
    // chair therefore shows in all chairs.
    if (const auto known = m_models.find(item); known != m_models.end()) {
        Qmi_AddModel(part, known->second);
        return part;
    }
    m_finishes.build(part, design.lines);
    // The number is read after build(), which is what gives the part its model.
    const int model = m_models[item] = Qmi_GetPartsModelIndex(part), attribute = Qmi_CreateAttribute();
    Qmi_SetModelName(model, design.name);
    Qmi_AddAttribute(model, attribute);
    Qmi_SetAttribute(attribute, {design.name, u"DM-%1"_s.arg(100 + int(item)), QString::number(design.price), {}},
                     true);
    // The second state, at time 1, is turned by 90 degrees about Z. The leaf begins at the origin
    // of the model, so it swings round its left end.
    if (item == Item::Door) {
        Qmi_CreateNewAction(model);
        Qmi_SetActionNum(model, 2);
        Qmi_SetActionOffset(model, 1, {.time = 1, .rotation = {0, 0, 90}});
    }
    return part;
}

// Lays rings of vertices between two poles; the mesh has 2 * rings * round triangles. For 600 that
// is 12 rings of 25, exactly 600; other numbers are met roughly. The lower limits of 2 and 3 keep
// a closed body of 12 triangles for very small numbers.
PolygonMesh crown(int triangles, Dice &dice)
{
    const int rings = std::max(int(std::lround(std::sqrt(triangles / 4.0))), 2),
              round = std::max(triangles / (2 * rings), 3);
    // The twist turns the bulges differently for each crown. The roughness shrinks as the rings
    // move closer together, in proportion to their distance.
    const double pi = glm::pi<double>(), twist = dice.between(0, 2 * pi), roughness = 0.4 / rings;
    PolygonMesh mesh;
    for (int ring = 1; ring <= rings; ++ring)
        for (int i = 0; i < round; ++i) {
            const double down = pi * ring / (rings + 1), turn = 2 * pi * i / round;
            const double radius =
                0.44 + 0.05 * std::sin(5 * turn + twist) * std::sin(4 * down) + dice.between(-roughness, roughness);
            // Meshes from outside come in single precision.
            mesh.vertices.push_back(glm::vec3(
                radius * Vec3(std::sin(down) * std::cos(turn), std::sin(down) * std::sin(turn), std::cos(down))));
        }
    // The poles follow the rings in the list, so their numbers are rings * round and one more; the
    // insertion below must keep top before bottom.
    const int top = rings * round, bottom = top + 1;
    mesh.vertices.insert(mesh.vertices.end(), {{0, 0, 0.4375}, {0, 0, -0.4375}});
    // Rings -1 and rings stand for the poles, and the remainder joins the last vertex of a ring to
    // its first, so the loop below needs no special cases.
    const auto at = [&](int ring, int i) { return ring < 0 ? top : ring == rings ? bottom : ring * round + i % round; };
    for (int ring = 0; ring < rings; ++ring)
        for (int i = 0; i < round; ++i) {
            mesh.faces.push_back({{at(ring - 1, i + 1), at(ring, i), at(ring, i + 1)}, {}, 0});
            mesh.faces.push_back({{at(ring, i), at(ring + 1, i), at(ring, i + 1)}, {}, 0});
        }
    return mesh;
}
