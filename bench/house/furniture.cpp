#include "bench/house/furniture.h"

#include "engine/motion.h"
#include "engine/scene.h"

#include <glm/gtc/constants.hpp>

using namespace Qt::StringLiterals;

namespace
{
using Pieces = std::vector<Piece>;
constexpr ShapeKind Round = ShapeKind::Cylinder, Ball = ShapeKind::Sphere;

Pieces operator+(Pieces a, const Pieces &b)
{
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

Pieces legs(double x, double y, double height, double thickness = 45)
{
    Pieces pieces;
    for (const double across : {-x, x})
        for (const double back : {-y, y})
            pieces.push_back({Wood, {across, back, 0}, {thickness, thickness, height}, Round});
    return pieces;
}

Pieces cabinet(Finish finish, const Vec3 &size, int doors)
{
    Pieces pieces{{finish, {0, 0, 0}, size}};
    for (int door = 0; door < doors; ++door) {
        const double width = size.x / doors, x = (door + 0.5) * width - size.x / 2;
        pieces.push_back({finish, {x, -size.y / 2 - 9, 60}, {width - 12, 18, size.z - 80}});
        pieces.push_back({Steel,
                          {x + (door % 2 ? -0.38 : 0.38) * width, -size.y / 2 - 30, size.z * 0.55},
                          {14, 14, size.z / 6},
                          Round});
    }
    return pieces;
}

Pieces shelf()
{
    Pieces pieces{{Wood, {-440, 0, 0}, {20, 300, 1800}},
                  {Wood, {440, 0, 0}, {20, 300, 1800}},
                  {Wood, {0, 145, 0}, {860, 10, 1800}}};
    for (int board = 0; board < 6; ++board) {
        pieces.push_back({Wood, {0, 0, board * 356.0}, {860, 280, 20}});
        for (int book = 0; board < 5 && book < 4 + board * 7 % 5; ++book)
            pieces.push_back({std::array{Cloth, Linen, Accent, Dark}[(book * book + board) % 4],
                              {book * 52.0 - 395, 20, board * 356.0 + 20},
                              {48, 190, 220.0 + (book * 37 + board * 11) % 70}});
    }
    return pieces;
}

Pieces window(double height)
{
    Pieces pieces{{Glass, {WindowWidth / 2, 0, 40}, {WindowWidth - 80, 6, height - 80}}};
    for (const double x : {20.0, WindowWidth / 2, WindowWidth - 20})
        pieces.push_back({White, {x, 0, 40}, {40, 90, height - 80}});
    for (const double z : {0.0, height - 40})
        pieces.push_back({White, {WindowWidth / 2, 0, z}, {WindowWidth, 160, 40}});
    return pieces;
}

struct Design {
    QString name;
    int price, visibleGroup;
    Pieces pieces;
};

const Design &designOf(Item item)
{
    static const Design designs[] = {
        {u"ソファ"_s, 128000, 2,
         legs(880, 340, 120) + Pieces{{Cloth, {0, 0, 120}, {1900, 820, 180}},
                                      {Cloth, {0, 320, 300}, {1900, 180, 500}},
                                      {Cloth, {-870, -90, 300}, {160, 640, 280}},
                                      {Cloth, {870, -90, 300}, {160, 640, 280}},
                                      {Cloth, {-395, -100, 300}, {775, 650, 130}},
                                      {Cloth, {395, -100, 300}, {775, 650, 130}},
                                      {Accent, {-560, 150, 600}, {420, 170, 380}, Ball},
                                      {Linen, {560, 150, 600}, {420, 170, 380}, Ball}}},
        {u"ローテーブル"_s, 32000, 2, legs(470, 210, 350) + Pieces{{Wood, {0, 0, 350}, {1100, 550, 30}}}},
        {u"テレビ"_s, 98000, 2,
         cabinet(Wood, {1500, 400, 400}, 4) +
             Pieces{{Dark, {0, 0, 400}, {360, 200, 60}}, {Dark, {0, 0, 460}, {1100, 35, 640}}}},
        {u"ラグ"_s, 18000, 3, {{Linen, {0, 0, 0}, {2000, 1400, 12}}}},
        {u"ダイニングテーブル"_s, 76000, 2, legs(660, 350, 690, 60) + Pieces{{Wood, {0, 0, 690}, {1500, 850, 30}}}},
        {u"チェア"_s, 16000, 2,
         legs(180, 180, 420, 32) + Pieces{{Cloth, {0, 0, 420}, {420, 420, 40}},
                                          {Wood, {-180, 190, 460}, {28, 28, 360}, Round},
                                          {Wood, {180, 190, 460}, {28, 28, 360}, Round},
                                          {Wood, {0, 190, 660}, {360, 18, 150}}}},
        {u"食器棚"_s, 84000, 2, cabinet(White, {1200, 420, 1900}, 2)},
        {u"キッチン"_s, 680000, 1,
         cabinet(White, {2550, 620, 820}, 6) + Pieces{{Steel, {0, -10, 820}, {2550, 650, 30}},
                                                      {Dark, {-850, -20, 850}, {590, 480, 8}},
                                                      {Concrete, {600, -20, 850}, {760, 430, 3}},
                                                      {Steel, {600, 240, 850}, {28, 28, 260}, Round},
                                                      {Steel, {600, 150, 1095}, {24, 200, 20}}}},
        {u"冷蔵庫"_s, 168000, 1, cabinet(Steel, {680, 660, 1820}, 2)},
        {u"ベッド"_s,
         92000,
         2,
         {{Wood, {0, 0, 0}, {1440, 2020, 250}},
          {Wood, {0, 1030, 0}, {1440, 40, 850}},
          {White, {0, 0, 250}, {1400, 1960, 200}},
          {Cloth, {0, -300, 300}, {1430, 1390, 190}},
          {Linen, {-340, 720, 490}, {600, 400, 150}, Ball},
          {Linen, {340, 720, 490}, {600, 400, 150}, Ball}}},
        {u"ナイトテーブル"_s, 14000, 2, cabinet(Wood, {420, 380, 480}, 1)},
        {u"ワードローブ"_s, 72000, 2, cabinet(Wood, {1600, 580, 2000}, 4)},
        {u"デスク"_s, 42000, 2,
         legs(550, 260, 690) + Pieces{{Wood, {0, 0, 690}, {1200, 600, 30}},
                                      {Steel, {0, -40, 720}, {320, 220, 12}},
                                      {Dark, {0, 75, 730}, {320, 8, 210}}}},
        {u"本棚"_s, 36000, 2, shelf()},
        {u"花びん"_s,
         3800,
         3,
         {{Accent, {0, 0, 70}, {130, 130, 140}, Ball}, {Accent, {0, 0, 120}, {45, 45, 110}, Round}}},
        {u"ペンダントライト"_s,
         24000,
         4,
         {{White, {0, 0, -25}, {110, 110, 25}, Round},
          {Dark, {0, 0, -300}, {8, 8, 275}, Round},
          {Shade, {0, 0, -440}, {460, 460, 150}, Round}}},
        {u"ドア"_s,
         58000,
         0,
         {{Wood, {DoorWidth / 2, 0, 5}, {DoorWidth - 10, 36, DoorHeight - 10}},
          {Steel, {DoorWidth - 70, 0, 950}, {18, 130, 18}},
          {Steel, {DoorWidth - 120, -58, 950}, {110, 14, 18}},
          {Steel, {DoorWidth - 120, 58, 950}, {110, 14, 18}}}},
        {u"引違い窓"_s, 64000, 0, window(1100)},
        {u"掃き出し窓"_s, 112000, 0, window(2000)},
    };
    return designs[int(item)];
}
} // namespace

int addPiece(int model, const Piece &piece, const Finishes &finishes, const QString &name)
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
    const auto [known, isNew] = m_models.try_emplace(item, -1);
    int &model = known->second;
    if (isNew) {
        model = Qmi_CreateModel();
        Qmi_SetModelName(model, design.name);
        for (const Piece &piece : design.pieces)
            addPiece(model, piece, m_finishes);
        const int attribute = Qmi_CreateAttribute();
        Qmi_AddAttribute(model, attribute);
        Qmi_SetAttribute(attribute, {design.name, u"DM-%1"_s.arg(100 + int(item)), QString::number(design.price), {}},
                         true);
        if (item == Item::Door) {
            Qmi_CreateNewAction(model);
            Qmi_SetActionNum(model, 2);
            Qmi_SetActionOffset(model, 1, {.time = 1, .rotation = {0, 0, 90}});
        }
    }
    const int part = Qmi_CreateChildParts(parent);
    Qmi_SetPartsName(part, design.name);
    Qmi_SetPartsOffset(part, {position, {0, 0, turn}});
    Qmi_SetPartsVisibleGroup(part, design.visibleGroup);
    Qmi_AddModel(part, model);
    return part;
}

PolygonMesh crown(int triangles, Dice &dice)
{
    const int rings = std::max(int(std::lround(std::sqrt(triangles / 4.0))), 2),
              round = std::max(triangles / (2 * rings), 3);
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
    const int top = rings * round, bottom = top + 1;
    mesh.vertices.insert(mesh.vertices.end(), {{0, 0, 0.4375}, {0, 0, -0.4375}});
    const auto at = [&](int ring, int i) { return ring < 0 ? top : ring == rings ? bottom : ring * round + i % round; };
    for (int ring = 0; ring < rings; ++ring)
        for (int i = 0; i < round; ++i) {
            mesh.faces.push_back({{at(ring - 1, i + 1), at(ring, i), at(ring, i + 1)}, {}, 0});
            mesh.faces.push_back({{at(ring, i), at(ring + 1, i), at(ring, i + 1)}, {}, 0});
        }
    return mesh;
}
