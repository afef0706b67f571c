/*
 * Builds parts from text tables, in which a design is a head line followed by lines for bodies,
 * lights, leaves, stairs or other designs. `Assembly::add` repeats and mirrors a line, `addOnce`
 * places it and passes it on by its kind, and a kind that is not built in is taken for a design,
 * whose lines go through `Assembly::add` again with their own copy of the variables. Meshes gather
 * in pieces by name, finish and roundness. Once everything is added, `Assembly::build` makes
 * shapes and child parts of it in the engine.
 */
#include "library/assembly.h"

#include "engine/placement.h"
#include "engine/scene.h"
#include "engine/session.h"
#include "library/inlay.h"
#include "library/solids.h"
#include "stairs/description.h"
#include "stairs/qbustair.h"

#include <glm/gtc/matrix_transform.hpp>

using namespace Qt::StringLiterals;

namespace workshop
{
namespace
{
// The options of the head are the variables of the design with their usual values.
struct Design {
    Line head;
    QList<Line> lines;
};

const Design *designNamed(const QString &name)
{
    // Read at the first question and kept until the program ends. Entries of a map stay where they
    // are when others are added, so `open` and the pointers given out remain good.
    static const std::map<QString, Design> designs = [] {
        std::map<QString, Design> all;
        Design *open = nullptr;
        for (const Line &line : readTables(u"designs-*"_s)) {
            if (line.word(0) != u"design" && open)
                open->lines += line;
            else if (const auto [made, isNew] = all.emplace(line.word(1), Design{line, {}}); isNew)
                open = &made->second;
            else
                line.fail(u"the name is taken"_s);
        }
        return all;
    }();
    const auto found = designs.find(name);
    return found == designs.end() ? nullptr : &found->second;
}

/// A line with the variables that hold for it. Bodies read "kind name finish place measures…".
struct Call {
    const Line &line;
    const Scope &scope;

    // The text of the option is worked out with the variables, so it may be a formula; the
    // replacement is taken as it is.
    double option(QStringView key, double missing = 0) const
    {
        return line.has(key) ? scope.number(line.option(key)) : missing;
    }
    Vec3 vector(QStringView key) const
    {
        // Unless there are three numbers, the first counts for z: a turn of 90 is one about the
        // upright axis.
        const std::vector<double> all = scope.numbers(line.option(key, u"0"_s));
        return all.size() == 3 ? Vec3(all[0], all[1], all[2]) : Vec3(0, 0, all[0]);
    }
    Vec3 size() const { return scope.point(line.word(4)); }
    /// The words from the given one on, as a line that `curve` smooths or `bend` rounds.
    std::vector<Vec3> points(int first, bool closed = false) const
    {
        std::vector<Vec3> all;
        for (const QString &word : line.words.mid(first)) {
            std::vector<double> numbers = scope.numbers(word);
            // Coordinates left out are 0, so a flat outline needs two numbers a point.
            numbers.resize(3);
            all.emplace_back(numbers[0], numbers[1], numbers[2]);
        }
        if (all.size() < 2)
            line.fail(u"points are missing"_s);
        return line.has(u"curve")  ? solids::curved(all, int(option(u"curve")), closed)
               : line.has(u"bend") ? solids::bent(all, option(u"bend"), closed)
                                   : all;
    }
    int sides(double diameter) const
    {
        // A given number of sides wins. Otherwise a diameter of 25 gets 8, 100 gets 12, 400 gets
        // 20, and from 420 on it is 32.
        return int(option(u"sides", diameter < 30 ? 8 : diameter < 120 ? 12 : diameter < 420 ? 20 : 32));
    }
};

PolygonMesh turned(const Call &c, const std::vector<Vec3> &profile)
{
    // In a profile x is the distance from the axis. The widest point decides on the number of
    // sides.
    const double radius = std::ranges::max(profile, {}, [](const Vec3 &point) { return point.x; }).x;
    PolygonMesh mesh = solids::lathe(profile, c.sides(2 * radius), !c.line.has(u"open"));
    const double oval = c.option(u"oval", 1);
    const std::vector<double> ribs = c.scope.numbers(c.line.option(u"ribs", u"0,0"_s));
    for (Vec3 &vertex : mesh.vertices) {
        // The first number is how many ribs go round, the last how deep the grooves are. With 8
        // and 0.1 the width is 1 at 0 degrees and 0.9 at 22.5, where the cosine of 4 times 22.5 is
        // 0. Without ribs the cosine is 1 throughout and nothing changes.
        const double ridge = std::abs(std::cos(ribs.front() / 2 * std::atan2(vertex.y, vertex.x))),
                     width = 1 - ribs.back() * (1 - ridge);
        vertex *= Vec3(width, width * oval, 1);
    }
    return mesh;
}

PolygonMesh cylinder(const Call &c)
{
    const std::vector<double> size = c.scope.numbers(c.line.word(4));
    // The first number is the diameter below, which also holds above unless `top` is given; the
    // last is the height.
    const double low = size.front() / 2, high = c.option(u"top", size.front()) / 2, height = size.back();
    const double r = c.option(u"r"), in = 0.3 * r;
    if (r <= 0)
        return turned(c, {{low, 0, 0}, {high, height, 0}});
    // Each rounded edge is two slopes that meet near the middle of a quarter circle, about 0.3 of
    // the radius from both sides. With a radius of 50 and `r` 10 the profile starts at (40, 0),
    // (47, 3), (50, 10). The extra 0.1 keeps the two ends of the straight side apart when `r` is
    // half the height.
    return turned(c, {{low - r, 0, 0},
                      {low - in, in, 0},
                      {low, r, 0},
                      {high, height - r + 0.1, 0},
                      {high - in, height - in, 0},
                      {high - r, height, 0}});
}

PolygonMesh loft(const Call &c)
{
    std::vector<solids::Cut> cuts;
    for (const QString &word : c.line.words.mid(4)) {
        std::vector<double> n = c.scope.numbers(word);
        // Numbers left out at the end of a cut are 0.
        n.resize(6);
        cuts.push_back({n[0], n[1], n[2], n[3], n[4], n[5]});
    }
    return solids::loft(cuts, int(c.option(u"steps", 4)), !c.line.has(u"open"));
}

PolygonMesh hull(const Call &c)
{
    std::vector<solids::HullCut> cuts;
    for (const QString &word : c.line.words.mid(4)) {
        std::vector<double> n = c.scope.numbers(word);
        // A cut has six or eight numbers; with six, the sixth serves as seventh and eighth too.
        if (n.size() < 7) // a level one
            n.resize(8, n[5]);
        cuts.push_back({n[0], n[1], n[2], n[3], n[4], n[5], n[6], n[7]});
    }
    return solids::hull(cuts, c.option(u"bulge"));
}

/// Columns of an outline's two axes and its thickness, which points to the eye.
const std::map<QString, glm::dmat3> sights = {
    {u"plan"_s, glm::dmat3(1)}, {u"front"_s, {1, 0, 0, 0, 0, 1, 0, -1, 0}}, {u"side"_s, {0, 1, 0, 0, 0, 1, 1, 0, 0}}};

PolygonMesh plate(const Call &c)
{
    const glm::dmat3 &axes = sights.at(c.line.word(0));
    PolygonMesh mesh = solids::plate(c.points(5, true), c.scope.number(c.line.word(4)), c.option(u"r"));
    // With "front" the point (10, 20) at thickness 5 goes to (10, -5, 20). The three matrices only
    // turn and don't mirror, so the faces keep looking outwards.
    for (Vec3 &vertex : mesh.vertices)
        vertex = axes * vertex;
    return mesh;
}

const std::map<QString, PolygonMesh (*)(const Call &)> bodies = {
    {u"box"_s, [](const Call &c) { return solids::box(c.size(), c.option(u"r"), c.option(u"puff")); }},
    {u"pillow"_s, [](const Call &c) { return solids::pillow(c.size()); }},
    {u"cylinder"_s, cylinder},
    {u"lathe"_s, [](const Call &c) { return turned(c, c.points(4)); }},
    {u"ball"_s,
     [](const Call &c) {
         // The larger of width and height decides, with at most 24 sides.
         const Vec3 size = c.size();
         return solids::ball(size, std::min(c.sides(std::max(size.x, size.z)), 24));
     }},
    {u"loft"_s, loft},
    {u"tube"_s,
     [](const Call &c) {
         const std::vector<double> diameters = c.scope.numbers(c.line.word(4));
         // Tubes make do with fewer sides than turned bodies: a diameter of 40 counts as 28 and
         // gets 8 instead of 12.
         return solids::tube(c.points(5), diameters, c.sides(diameters.front() * 0.7));
     }},
    {u"hull"_s, hull},
    {u"plan"_s, plate},
    {u"front"_s, plate},
    {u"side"_s, plate},
    {u"face"_s, [](const Call &c) { return solids::face(c.points(4, true)); }},
    {u"drape"_s,
     [](const Call &c) { return solids::drape(c.size(), int(c.option(u"folds", 6)), c.option(u"gather")); }},
    {u"foliage"_s,
     [](const Call &c) {
         return solids::foliage(c.size(), int(c.option(u"count")), c.option(u"leaf"), c.scope.dice());
     }},
    {u"leaves"_s,
     [](const Call &c) {
         return solids::leaves(c.size(), int(c.option(u"count")), c.option(u"leaf"), c.option(u"low", -1),
                               c.scope.dice());
     }},
    {u"flowers"_s,
     [](const Call &c) {
         return solids::flowers(c.size(), int(c.option(u"count")), c.option(u"flower"), int(c.option(u"petals", 5)),
                                c.option(u"cup", 20), c.option(u"low", -1));
     }},
    {u"needles"_s,
     [](const Call &c) {
         // A single number serves for both measures of the needle.
         const std::vector<double> needle = c.scope.numbers(c.line.option(u"needle"));
         return solids::needles(c.size(), int(c.option(u"count")), {needle.front(), needle.back()},
                                int(c.option(u"each", 12)), c.option(u"open", 60), c.option(u"low", -1));
     }},
    {u"frond"_s,
     [](const Call &c) {
         const std::vector<double> size = c.scope.numbers(c.line.word(4));
         return solids::frond(size.front(), size.back(), c.option(u"rise"), c.option(u"droop"));
     }},
};

// The reference is good until the next piece is added, as the vector may then move. Smooth and
// flat meshes are kept apart because smoothness is set for a whole shape in `Assembly::build`.
PolygonMesh &meshOf(std::vector<Piece> &pieces, const QString &name, const QString &finish, bool round)
{
    for (Piece &piece : pieces)
        if (piece.name == name && piece.finish == finish && piece.round == round)
            return piece.mesh;
    return pieces.emplace_back(name, finish, round).mesh;
}

void addMesh(std::vector<Piece> &pieces, const QString &name, const QString &finishName, PolygonMesh mesh,
             const glm::dmat4 &placing, Dice &dice)
{
    // A finish without a tile size has no texture, so coordinates would be dead weight. One with a
    // tile needs them, and bodies that bring none are wrapped here, before placing, so the grain
    // follows the body and not the room.
    const Finish &finish = finishNamed(finishName);
    if (finish.tile <= 0)
        mesh.textureCoordinates.clear();
    else if (mesh.textureCoordinates.empty())
        solids::wrap(mesh, finish.grain);
    const double shift = finish.grain ? dice.between(0, 1) : 0; // no two boards are alike
    // A negative determinant means that the placing mirrors, by `mirror`, by `flip` or from
    // further out; two mirrorings cancel each other.
    const bool round = solids::crease(mesh), mirrored = glm::determinant(placing) < 0;

    PolygonMesh &whole = meshOf(pieces, name, finishName, round);
    // The corners of a mesh count from its own first vertex, so they are shifted by what the piece
    // already holds.
    const int first = int(whole.vertices.size());
    for (const Vec3 &vertex : mesh.vertices)
        whole.vertices.push_back(glm::vec3(transformed(placing, vertex))); // single precision halves the file
    auto place = mesh.textureCoordinates.begin();
    for (PolygonFace &face : mesh.faces) {
        // One coordinate belongs to one corner, in the order of the faces. Without a texture `end`
        // stays at `place`, and the steps below do nothing. As the finish is the same for a whole
        // piece, it has coordinates for all its corners or for none.
        const auto end = place + (finish.tile > 0 ? face.corners.size() : 0);
        // Mirroring turns faces inside out. Reversing the corners sets that right, and their
        // coordinates have to be reversed along with them.
        if (mirrored) {
            std::reverse(face.corners.begin(), face.corners.end());
            std::reverse(place, end);
        }
        for (; place != end; ++place)
            whole.textureCoordinates.push_back(
                {float(place->x / finish.tile + shift), float(place->y / finish.tile + shift)});
        for (int &corner : face.corners)
            corner += first;
        whole.faces.push_back({std::move(face.corners), {}, 0});
    }
}

/// Gives an area of the surface of what is there already another name and finish; "-" leaves an opening.
void addInlay(Assembly &assembly, const Call &c, const glm::dmat4 &placing)
{
    // With a width the points are an open stroke of that breadth; without one they enclose an
    // area.
    const double width = c.option(u"line");
    const std::vector<Vec3> outline = c.points(5, width <= 0);
    const glm::dmat4 view = placing * glm::dmat4(sights.at(c.line.word(4)));
    const QString name = c.scope.value(c.line.word(1)), finish = c.scope.value(c.line.word(2));
    // The count is taken beforehand, so pieces that the loop adds are not cut in their turn.
    for (size_t i = 0, count = assembly.pieces.size(); i < count; ++i) {
        Piece &piece = assembly.pieces[i];
        if (piece.name != c.line.option(u"in"))
            continue;
        // Refused on both sides: for a piece that has coordinates and for an inlay whose finish
        // would need them.
        if (!piece.mesh.textureCoordinates.empty() || (finish != u"-" && finishNamed(finish).tile > 0))
            c.line.fail(u"textures can't be cut"_s);
        // Copied, because `meshOf` below may move the pieces and leave `piece` pointing nowhere.
        const bool round = piece.round;
        const PolygonMesh inlay = cutInlay(piece.mesh, outline, width, view);
        // The cutting is done by now; leaving out the faces that were cut is what makes the
        // opening.
        if (finish == u"-" || inlay.faces.empty())
            continue;
        PolygonMesh &whole = meshOf(assembly.pieces, name, finish, round);
        const int first = int(whole.vertices.size());
        whole.vertices.insert(whole.vertices.end(), inlay.vertices.begin(), inlay.vertices.end());
        for (PolygonFace face : inlay.faces) {
            for (int &corner : face.corners)
                corner += first;
            whole.faces.push_back(std::move(face));
        }
    }
}

/// Options like "Stairs.width" are the keys of a description of stairs; the finishes are variables named as there.
void addStairs(Assembly &assembly, const Call &c, const glm::dmat4 &placing)
{
    IniFile description;
    for (const auto &[key, value] : c.line.options)
        if (key.contains(u'.'))
            description.set(key.section(u'.', 0, 0), key.section(u'.', 1), c.scope.value(value));
    // The white is not used. What matters is the name: it comes back below with the colour of a
    // shape and is looked up as a variable for the real finish.
    for (const QString &finish : u"tread riser side wall frame panel underside"_s.split(u' '))
        description.set(u"Finishes"_s, finish, u"#ffffff"_s);
    // The stairs are built in an engine of their own, so that they don't end up in the design at
    // hand; just their meshes are taken over. It goes away with the end of this function.
    Engine bench;
    const EngineScope scope(bench);
    PlanStore plan;
    QString fault;
    const std::optional<int> id = addDescribedStairs(description, {}, plan, fault);
    if (!id || Qbi_BuildUpStairs(plan, *id) < 0 || Qmi_GetChildPartsNum(0) == 0)
        c.line.fail(u"no stairs: "_s + fault);
    const int part = Qmi_GetChildPartsIndex(0, 0), model = Qmi_GetPartsModelIndex(part);
    Box3 box;
    Qmi_GetPartsDefBoundary(part, box);
    // Centres the stairs in plan but leaves their height alone.
    const Vec3 middle((box.min.x + box.max.x) / 2, (box.min.y + box.max.y) / 2, 0);
    for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape) {
        PolygonMesh mesh;
        ColorRecord color;
        QString finish = u"side"_s;
        Qmi_GetPrimitivePolygon(model, shape, -1, mesh);
        // Dropped so that `addMesh` wraps the mesh anew for the finish chosen here.
        mesh.textureCoordinates.clear();
        if (const int index = Qmi_GetShapeColor(model, shape); index > 0)
            Qmi_GetColor(index, color, finish);
        addMesh(assembly.pieces, Qmi_GetShapeName(model, shape), c.scope.value(finish), std::move(mesh),
                glm::translate(placing, -middle), c.scope.dice());
    }
}

void addLight(Assembly &assembly, const Call &c, const glm::dmat4 &placing)
{
    // An assembly has one light: a further line replaces it.
    LightRecord &light = assembly.light.emplace();
    const double power = c.option(u"power", 0.6);
    // The colour is that of the finish which the variable "glow" names, dimmed by the power.
    const Color3 tone = finishNamed(c.scope.value(u"glow"_s)).color.base;
    light.diffuse = {tone.r * power, tone.g * power, tone.b * power};
    light.ambientRatio = c.option(u"ambient", power * 0.3);
    light.location = transformed(placing, c.scope.point(c.line.word(1)));
    light.kind = c.line.has(u"spot") ? LightKind::Spot : LightKind::Point;
    light.spotAngle = c.option(u"spot", 30);
    light.attenuation = {0.9, 0.0001, 0.00000012};
    // Unturned, a light shines straight down. The two angles tell where it comes from, hence the
    // minus signs: the direction (0, 0, -1) gives an elevation of 90 degrees.
    light.direction = glm::normalize(glm::dmat3(placing) * Vec3(0, 0, -1));
    light.elevation = glm::degrees(std::asin(-light.direction.z));
    light.azimuth = glm::degrees(std::atan2(-light.direction.y, -light.direction.x));
}

void addDesign(Assembly &assembly, const QString &name, const Call &c, const glm::dmat4 &placing)
{
    // These were used up on the way here or by `addLeaf` and don't become variables of the design.
    static const QStringList placingOptions =
        u"at turn mirror flip if times rows around scale swing slide alone"_s.split(u' ');
    // The word may itself be a variable, so the caller can choose which design goes here. A
    // failure has to leave this function, as the pointer is followed below.
    const Design *design = designNamed(c.scope.value(name));
    if (!design)
        c.line.fail(u"unknown design: "_s + name);
    Scope inner = c.scope;
    // Worked out with the caller's variables, so a width may be handed on under the same name,
    // changed or not.
    for (const auto &[key, value] : c.line.options)
        if (!placingOptions.contains(key))
            inner.set(key, c.scope.value(value));
    // Usual values come second and may build on those that the caller gave. A variable of the same
    // name from further out does not replace them: it counts only when the line hands it on.
    for (const auto &[key, value] : design->head.options)
        if (!c.line.has(key))
            inner.set(key, inner.value(value));
    for (const Line &line : design->lines)
        assembly.add(line, inner, placing);
}

void addLeaf(Assembly &assembly, const Call &c, const glm::dmat4 &placing)
{
    const glm::dmat3 axes(placing);
    // The hinge is the origin of the placing. The body is built with the axes alone, around its
    // own origin, so that the part can turn there.
    MovingLeaf leaf{c.line.word(1), Vec3(placing[3]), {}, {}};
    leaf.open.time = 1.2;
    leaf.open.position = axes * (c.line.has(u"slide") ? c.vector(u"slide") : Vec3(0));
    // Mirroring reverses the sense of a turn. For a leaf mirrored in x, a swing of 90 about z
    // keeps its vector, and the sign makes it -90, so the two leaves of a double door open to the
    // same side.
    leaf.open.rotation = axes * c.vector(u"swing") * glm::sign(glm::determinant(axes));
    leaf.alone = c.option(u"alone") != 0;
    addDesign(leaf.body, c.line.word(2), c, glm::dmat4(axes));
    assembly.leaves.push_back(std::move(leaf));
}

void addOnce(Assembly &assembly, const Call &c, const glm::dmat4 &outer)
{
    // Built-in kinds go first, so a line that begins with "box" or "leaf" does not reach a design
    // of that name.
    const QString &kind = c.line.word(0);
    const auto body = bodies.find(kind);
    // These have their place as the fourth word; other kinds give it with the option `at`.
    const bool isBody = body != bodies.end() || kind == u"wall" || kind == u"inlay";
    const Placement placement{isBody ? c.scope.point(c.line.word(3)) : c.vector(u"at"), c.vector(u"turn"),
                              Vec3(c.option(u"flip") ? -1 : 1, 1, 1) * c.option(u"scale", 1)};
    // The line's own place, turn, flip and scale act first, then whatever surrounds it.
    const glm::dmat4 placing = outer * placementMatrix(placement);
    if (body != bodies.end())
        addMesh(c.line.has(u"ceiling") ? assembly.ceiling : assembly.pieces, c.scope.value(c.line.word(1)),
                c.scope.value(c.line.word(2)), body->second(c), placing, c.scope.dice());
    else if (kind == u"inlay")
        addInlay(assembly, c, placing);
    else if (kind == u"wall")
        assembly.walls.push_back({c.scope.value(c.line.word(2)), {Vec3(placing[3]), placement.rotation, c.size()}});
    else if (kind == u"fit")
        assembly.fittings.push_back(
            {c.scope.value(c.line.word(1)), {.position = Vec3(placing[3]), .rotation = c.vector(u"turn")}});
    else if (kind == u"light")
        addLight(assembly, c, placing);
    else if (kind == u"sensor")
        assembly.sensor = {c.line.word(1), c.scope.point(c.line.word(2)), c.scope.point(c.line.word(3))};
    else if (kind == u"leaf")
        addLeaf(assembly, c, placing);
    else if (kind == u"stairs")
        addStairs(assembly, c, placing);
    else
        addDesign(assembly, kind, c, placing);
}

// The sums are twice the real areas, which does no harm as they are only compared. A wall fits in
// as seen from both sides: 1000 by 2000 counts 8,000,000.
void sumAreas(const Assembly &assembly, std::map<QString, double> &areas)
{
    for (const Piece &piece : assembly.pieces)
        for (const PolygonFace &face : piece.mesh.faces) {
            const auto at = [&](size_t i) { return piece.mesh.vertices[face.corners[i]]; };
            // Splits a face into triangles around its first corner, each counted with the length
            // of the cross product, which is twice its area.
            for (size_t i = 2; i < face.corners.size(); ++i)
                areas[piece.finish] += glm::length(glm::cross(at(i - 1) - at(0), at(i) - at(0)));
        }
    for (const WallPiece &wall : assembly.walls)
        areas[wall.finish] += 4 * wall.placement.scale.x * wall.placement.scale.z;
    for (const MovingLeaf &leaf : assembly.leaves)
        sumAreas(leaf.body, areas);
}
} // namespace

void Assembly::add(const Line &line, const Scope &outer, const glm::dmat4 &placing)
try {
    // A copy, so the counters `i` and `j` set below don't reach the lines that follow.
    Scope scope = outer;
    const Call call{line, scope};
    // `around` alone fills the circle. With `times` as well only a part of it is filled: 6 around
    // and 4 times stand at 0, 60, 120 and 180 degrees.
    const int around = int(call.option(u"around", 1)), times = int(call.option(u"times", around));
    const int rows = int(call.option(u"rows", 1));
    std::vector<Vec3> mirrors{{1, 1, 1}};
    // Each letter doubles what is there: "xy" gives the thing itself, its mirror image in x, that
    // in y, and the one in both. The count is fixed before the inner loop, or it would chase its
    // own additions.
    for (const QChar axis : line.option(u"mirror"))
        for (size_t i = 0, count = mirrors.size(); i < count; ++i)
            mirrors.push_back(mirrors[i] * (axis == u'x' ? Vec3(-1, 1, 1) : Vec3(1, -1, 1)));
    for (int n = 0; n < times * rows; ++n) {
        // `call` refers to `scope`, so options read from here on see the new counters. With 3
        // times and 2 rows, the fifth copy (`n` is 4) has `i` 1 and `j` 1.
        if (line.has(u"times") || line.has(u"around"))
            scope.set(u"i"_s, n % times);
        if (line.has(u"rows"))
            scope.set(u"j"_s, n / times);
        const glm::dmat4 turn = placementMatrix({.rotation = {0, 0, around > 1 ? 360.0 * (n % times) / around : 0}});
        // Asked anew for each copy, so a condition on `i` or `j` can leave out single ones. The
        // mirror acts after the turn and the line's own place, so a mirror image stands on the
        // other side of the design and not on the spot.
        if (call.option(u"if", 1) != 0)
            for (const Vec3 &mirror : mirrors)
                addOnce(*this, call, glm::scale(placing, mirror) * turn);
    }
} catch (const LibraryFault &fault) {
    // A fault in a nested design comes by here for the lines that led to it. The variables of the
    // block above are gone by now; `line` is a parameter and still there.
    line.fail(QString::fromUtf8(fault.what()));
}

void Assembly::standOnFloor()
{
    constexpr double Hair = 2.5; // mm
    double low = HUGE_VAL, high = -HUGE_VAL;
    for (const Piece &piece : pieces)
        for (const Vec3 &vertex : piece.mesh.vertices) {
            low = std::min(low, vertex.z);
            high = std::max(high, vertex.z);
        }
    // Corrects slight misses only. What hangs higher or reaches deeper is meant to, flat things
    // under 25 mm would be distorted, and leaves would not be moved along. With no vertices `low`
    // is infinite, which ends here too.
    if (std::abs(low) > Hair || high < 10 * Hair || !leaves.empty())
        return;
    // Stretches instead of shifting, so the top keeps its height. From 2 to 802, a vertex at 402
    // goes to 400 * 802 / 800 = 401.
    for (Piece &piece : pieces)
        for (Vec3 &vertex : piece.mesh.vertices)
            vertex.z = (vertex.z - low) * high / (high - low);
}

void Assembly::build(int part, SceneFinishes &finishes) const
{
    const int model = modelFor(part);
    for (const Piece &piece : pieces) {
        const SceneFinishes::Look look = finishes.look(piece.finish);
        const int shape = Qmi_AddPolyhedron(model, piece.mesh, piece.name, look.color, look.texture);
        Qmi_SetPolygonParameter(model, shape, {.smooth = piece.round});
    }
    for (const WallPiece &wall : walls) {
        const int shape = Qmi_CreateShape(model, ShapeKind::Wall);
        Qmi_SetShapeOffset(model, shape, wall.placement);
        finishes.apply(wall.finish, model, shape);
    }
    // A leaf becomes a child part placed at its hinge, with a body built by this same function,
    // and so may have leaves itself.
    for (const MovingLeaf &leaf : leaves) {
        const int child = Qmi_CreateChildParts(part);
        Qmi_SetPartsName(child, leaf.name);
        Qmi_SetPartsOffset(child, {.position = leaf.hinge});
        leaf.body.build(child, finishes);
        const int moving = modelFor(child);
        Qmi_CreateNewAction(moving);
        // The first position is the closed one and stays as it is; the second is the open one.
        Qmi_SetActionNum(moving, 2);
        Qmi_SetActionOffset(moving, 1, leaf.open);
        if (sensor) { // stays open until one has passed
            // The third position equals the second, at 3.7 instead of 1.2, so nothing moves in
            // between.
            MotionKey waiting = leaf.open;
            waiting.time += 2.5;
            Qmi_SetActionNum(moving, 3);
            Qmi_SetActionOffset(moving, 2, waiting);
            Qmi_SetActionType(moving, MotionEnd::ThereAndBack, 1);
        }
        const bool slides = leaf.open.rotation == Vec3(0);
        Qmi_SetSound(moving, 0, slides ? u"sounds/slide.wav"_s : u"sounds/door_open.wav"_s);
        Qmi_SetSound(moving, slides ? 2 : 3, slides ? u"sounds/slide.wav"_s : u"sounds/door_close.wav"_s);
        // Leaves that move together would sound together, so of these only the first is heard. The
        // comparison by address needs the loop to run over references.
        Qmi_SetSoundSwitch(moving, leaf.alone || &leaf == &leaves.front());
        if (!leaf.alone)
            Qmi_addActionRoute(part, child);
    }
    if (sensor)
        Qmi_AddSensor(part, 0, *sensor);
    if (light) {
        Qmi_SetExtendLightInfoEx(part, {.light = *light, .effectLayer = 1, .on = true, .castsShadow = true});
        Qmi_SetExtendRenderInfoEx(part, {.noShadowOnOthers = true});
    }
}

QStringList Assembly::mainFinishes() const
{
    std::map<QString, double> areas;
    sumAreas(*this, areas);
    QStringList names;
    // The map gives the names in alphabetical order, and the stable sort keeps it where areas are
    // equal, so the result is the same every time.
    for (const auto &[name, area] : areas)
        names += name;
    std::ranges::stable_sort(names, std::greater(), [&](const QString &name) { return areas[name]; });
    return names;
}

const QList<Line> &styles()
{
    static const QList<Line> lines = readTables(u"styles"_s);
    return lines;
}

Scope scopeOfStyle(const QString &style, Dice &dice)
{
    const auto own = std::ranges::find(styles(), style, [](const Line &line) { return line.word(0); });
    if (own == styles().end())
        throw LibraryFault(u"unknown style: "_s + style);
    Scope scope(dice);
    // The last line of the table holds the values that go for every style. It is set first, so
    // that the style's own line can replace them.
    for (const Line *line : {&styles().back(), &*own})
        for (const auto &[key, value] : line->options)
            scope.set(key, value);
    return scope;
}

int modelFor(int part)
{
    // The model is made when it is first needed, and later calls for the same part find it again.
    if (Qmi_GetPartsModelIndex(part) < 0)
        Qmi_AddModel(part, Qmi_CreateModel());
    return Qmi_GetPartsModelIndex(part);
}
} // namespace workshop
