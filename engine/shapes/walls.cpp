/*
 * Handles the shapes that a wall is divided into as one wall. wholeWall reads them into a
 * WholeWall, whose places are fractions of its length from 0 to 1, and the other functions change
 * ends, openings, division or looks and write the result back to the pieces. Changes of the
 * division go through layPieces, which takes the looks from the WholeWall as it was read and the
 * shape numbers from the model as it is now. carryPictures then keeps each picture running on over
 * the borders between pieces. A WholeWall is not updated by these changes, so it has to be read
 * again afterwards.
 */
#include "engine/walls.h"

#include "engine/geometry/wallpieces.h"
#include "engine/materials/looks.h"
#include "engine/placement.h"
#include "engine/scene/tree.h"
#include "engine/shapes/shapeedit.h"

#include <algorithm>
#include <ranges>

using namespace engine;

namespace
{
constexpr int Door = 1, Window = 2;
constexpr int Faces[] = {0, 1, 2, 3, 4, 5, 6};

const WallParameter &parameterOf(const ShapeData &wall) { return std::get<WallParameter>(wall.body->parameters); }

// The first column of the rotation matrix is the wall's own x axis, with length 1 because the
// scale is left out. Distances along the wall can be multiplied by it directly.
Vec3 alongOf(const Placement &wall) { return rotationMatrix(wall.rotation)[0]; }

/// The stretch of a wall that begins at the fraction `from` of its length.
Placement stretchOf(const Placement &wall, double from, double share)
{
    Placement piece = wall;
    piece.scale.x *= share;
    // The position is the middle of a wall, hence the half share and the 0.5. On a wall of 4000,
    // from 0 and share 0.25 give 0.125 - 0.5 = -0.375, so the piece of 1000 has its middle 1500
    // before that of the wall.
    piece.position += alongOf(wall) * wall.scale.x * (from + share / 2 - 0.5);
    return piece;
}

SurfaceLook lookOn(const ShapeData &piece, int face)
{
    return piece.lookOn(face, [](int texture) { return texture >= 0; });
}

bool lookAlike(const ShapeData &a, const ShapeData &b, int face) { return lookOn(a, face) == lookOn(b, face); }

// Compares only colours and textures, not how the pictures lie. Pieces whose pictures merely have
// different coordinates still count as alike and may be merged by setWallOpenings.
bool lookAlike(const ShapeData &a, const ShapeData &b)
{
    const auto isSame = [](const auto &one, const auto &other) {
        return one.first == other.first && one.second.color == other.second.color &&
               one.second.texture == other.second.texture;
    };
    return std::ranges::all_of(Faces, [&](int face) { return lookAlike(a, b, face); }) &&
           std::ranges::equal(a.solidLooks, b.solidLooks, isSame);
}

/// A piece of a wall, and that wall.
struct Place {
    // Only references are kept, so both placements must outlive the Place.
    const Placement &piece, &wall;
    // Signed distance between the middles, negative in the first half of the wall.
    double along() const { return glm::dot(piece.position - wall.position, alongOf(wall)); }
    // Only the scale is applied, so the box has the wall's real size but stays in its own
    // directions, around its own origin.
    Box3 extent(const Box3 &box) const { return transformed(placementMatrix({.scale = wall.scale}), box); }
};

/// Pictures that lay on a piece at one place go to another one, and run on there over the whole wall.
void carryPictures(ShapeData &piece, const Place &from, const Place &to, const Box3 &box)
{
    const auto isNear = [](const Vec3 &a, const Vec3 &b) { return glm::distance(a, b) < 1e-3; };
    const Box3 before = from.extent(box), now = to.extent(box);
    const auto carry = [&](TextureUse &use) {
        if (!use.coordinates || use.coordinates->held)
            return;
        // The coordinates are shared by pointer. A changed copy replaces them, so other shapes
        // with the same pointer keep theirs.
        auto how = std::make_shared<TextureCoordinates>(*use.coordinates);
        const auto along = [](double way) { return placementMatrix({.position = {way, 0, 0}}); };
        // A picture without a part has so far been laid as on an undivided wall, so its part
        // starts from the old place of the piece and the whole old wall.
        PartTarget target = how->part.value_or(PartTarget{along(from.along()), before});
        // Only the difference is added, which keeps what an existing part already holds. A new
        // part from -1500 to 500 gets -1500 + 2000 = 500.
        target.fromShape *= along(to.along() - from.along());
        // An extent that was the old wall's follows the wall to its new size. Another one, such as
        // that of a row made by joinPictures, stays as it is.
        if (isNear(target.extent.max, before.max))
            target.extent = now;
        // A piece that is as large as the wall, lies in its middle and has its extent is the whole
        // wall. It needs no part, and the picture goes back to the plain form.
        const bool isAlone = isNear(to.piece.scale, to.wall.scale) && isNear(Vec3(target.fromShape[3]), Vec3(0)) &&
                             isNear(target.extent.max, now.max);
        how->part = isAlone ? std::nullopt : std::optional(target);
        use.coordinates = std::move(how);
    };
    carry(piece.texture);
    for (auto *looks : {&piece.faceLooks, &piece.solidLooks})
        for (auto &[face, use] : *looks)
            carry(use);
}

/// Where the pieces begin, and where the last one ends.
std::vector<double> bordersOf(const WholeWall &wall)
{
    // One more border than pieces: lengths of 1000 and 3000 give 0, 0.25 and 1.
    std::vector<double> borders{0};
    for (const auto &piece : wall.shapes)
        borders.push_back(borders.back() + piece->placement.scale.x / wall.placement.scale.x);
    // Set exactly, because the added shares may miss 1 by a rounding error and others compare with
    // this end.
    borders.back() = 1;
    return borders;
}

constexpr double Touching = 1e-9; // of the length

/// The opening as the piece between these borders knows it. It goes on in the next piece where it reaches over an end.
void setOpening(WallParameter &piece, const std::vector<WallOpening> &openings, double from, double to)
{
    // A piece knows one opening at most. If several reached into it the last would win, so
    // setWallOpenings puts a border between neighbouring openings first.
    piece.opening = 0;
    for (const WallOpening &hole : openings) {
        if (hole.right < from + Touching || hole.left > to - Touching)
            continue;
        // An end beyond the piece is kept as it is, not cut off, since wholeWall recognises by it
        // that the opening goes on. A hole from 0.4 to 0.6 with a border at 0.5 gives the first
        // piece left 0.8 and width 0.4, which ends at 1.2, and the second left -0.2 and width 0.4.
        // Differences within Touching are clamped, so that rounding does not look like going on.
        const double left = hole.left < from - Touching ? hole.left : std::max(hole.left, from);
        const double right = hole.right > to + Touching ? hole.right : std::min(hole.right, to);
        piece.opening = hole.sill < 1e-6 ? Door : Window;
        piece.openingLeft = (left - from) / (to - from);
        piece.openingWidth = (right - left) / (to - from);
        piece.openingSill = hole.sill;
        piece.openingHeight = hole.head - hole.sill;
    }
}

/// Divides the wall anew at this placement. Each piece looks as `wall` does there.
void layPieces(const WholeWall &wall, const Placement &placement, std::vector<double> borders,
               const std::vector<WallOpening> &openings)
{
    // The lowest numbers stay, so the shape that the wall began as is always there.
    std::vector<int> numbers = currentWall(wall).pieces;
    // The numbers come from the model as it is now, because those in `wall` may be outdated.
    // Without any, the wall no longer exists.
    if (numbers.empty())
        return;
    const bool wasDivided = numbers.size() > 1 || wall.pieces.size() > 1;
    std::ranges::sort(numbers);
    const std::vector<double> before = bordersOf(wall);
    // Nor do others get new numbers, which somebody may know: only the last shapes of the model go.
    size_t kept = numbers.size();
    // Counts back from the model's last shape while there are more pieces than wanted. With 6
    // shapes, pieces 2, 3 and 5 and one piece wanted, 5 can go, but 4 belongs to something else,
    // so 2 and 3 both stay.
    for (int last = Qmi_GetShapeNum(wall.model) - 1; kept >= borders.size() && numbers[kept - 1] == last; --last)
        --kept;
    // Pieces that have to stay need a place, so the longest stretch is halved until there is one
    // for each. Borders 0 and 1 with two kept pieces become 0, 0.5 and 1.
    while (kept >= borders.size()) {
        const auto length = [&](size_t i) { return borders[i + 1] - borders[i]; };
        const size_t longest = std::ranges::max(std::views::iota(size_t(0), borders.size() - 1), {}, length);
        borders.insert(borders.begin() + longest + 1, (borders[longest] + borders[longest + 1]) / 2);
    }
    const size_t count = borders.size() - 1;
    QByteArray mark(1, 0);
    if (count > 1) {
        // The pieces of a divided wall share one mark in their blocks. The known one is used
        // again, so the wall keeps it through a new division.
        const auto known = wall.shapes.front()->blocks.find(WallPieceBlock);
        mark = known != wall.shapes.front()->blocks.end() ? known->second
                                                          : unusedWallMark(*scene().models.get(wall.model));
    }
    while (numbers.size() < count)
        numbers.push_back(Qmi_CreateShape(wall.model, ShapeKind::Wall));
    // The ids of deleted shapes, and those they had taken over themselves, are handed to the first
    // piece below. They must be read before the shape is deleted.
    std::vector<quint64> joined;
    // Goes from the highest number down. The loops above made sure that each one deleted is the
    // model's last shape at that moment.
    for (; numbers.size() > count; numbers.pop_back()) {
        const ShapeData &last = *shapeOf(wall.model, numbers.back());
        joined.push_back(last.id);
        std::ranges::copy(last.joined.ids, std::back_inserter(joined));
        Qmi_DeleteShape(wall.model, numbers.back());
    }

    for (size_t i = 0; i < count; ++i) {
        const double from = borders[i], to = borders[i + 1];
        const Placement its = stretchOf(placement, from, to - from);
        // The middle of the new piece as a fraction of the old wall. It can lie below 0 or above 1
        // when the wall has grown.
        const double middle = Place{its, wall.placement}.along() / wall.placement.scale.x + 0.5;
        // The outermost borders are left out of the search, so a middle beyond an end falls to the
        // first or last old piece. With 0, 0.25 and 1, a middle of 0.5 finds the second one.
        const auto next = std::ranges::upper_bound(before.begin() + 1, before.end() - 1, middle);
        const ShapeData &source = *wall.shapes[next - before.begin() - 1];
        WallParameter parameter = parameterOf(source);
        setOpening(parameter, openings, from, to);
        editShape(wall.model, numbers[i], [&](ShapeData &piece) {
            // Everything else is overwritten with the source, but identity stays with the shape:
            // its id and the ids joined to it are set aside and put back.
            const quint64 id = piece.id;
            JoinedPieces own = std::move(piece.joined);
            if (i == 0)
                std::ranges::copy(joined, std::back_inserter(own.ids));
            piece = source;
            piece.id = id;
            piece.joined = std::move(own);
            piece.body = std::make_shared<const ShapeBody>(ShapeKind::Wall, parameter);
            piece.placement = its;
            if (count > 1)
                piece.blocks[WallPieceBlock] = mark;
            else
                piece.blocks.erase(WallPieceBlock);
            // Comes after the body and the placement are set, as it works on the finished piece.
            refitCoordinates(piece);
            // A wall that was one piece and stays one needs no parts for its pictures.
            if (count > 1 || wasDivided)
                carryPictures(piece, {source.placement, wall.placement}, {its, placement}, wall.box);
        });
    }
}
} // namespace

// For a shape that is not a wall, the result has the part and model but no pieces. Callers test
// `pieces` for that.
WholeWall wholeWall(int part, int shape)
{
    WholeWall wall;
    wall.part = part;
    wall.model = Qmi_GetPartsModelIndex(part);
    const ShapeData *named = shapeOf(wall.model, shape);
    if (!named || named->body->kind != ShapeKind::Wall)
        return wall;
    const ModelData &model = *scene().models.get(wall.model);
    wall.pieces = piecesOfWall(model, shape);

    wall.placement = model.shapes[wall.pieces.front()]->placement;
    double length = 0;
    for (const int piece : wall.pieces)
        length += model.shapes[piece]->placement.scale.x;
    // Starts from the first piece and moves to the middle of the whole. With pieces of 1000 and
    // 3000 the middle moves by (4000 - 1000) / 2 = 1500 along the wall.
    wall.placement.position += alongOf(wall.placement) * (length - wall.placement.scale.x) / 2.0;
    wall.placement.scale.x = length;
    // With an inner offset the thickness lies wholly on one side of the wall's axis, otherwise
    // half on each side.
    const double front = parameterOf(*named).innerOffset ? 0 : -0.5;
    wall.box = {{-0.5, front, 0}, {0.5, front + 1, 1}};

    for (const int piece : wall.pieces)
        wall.shapes.push_back(model.shapes[piece]);
    const std::vector<double> borders = bordersOf(wall);
    bool goesOn = false; // the last opening, in the next piece
    for (size_t i = 0; i < wall.shapes.size(); ++i) {
        const WallParameter &p = parameterOf(*wall.shapes[i]);
        const double from = borders[i], to = borders[i + 1], sill = p.opening == Window ? p.openingSill : 0;
        const double left = from + p.openingLeft * (to - from), right = left + p.openingWidth * (to - from);
        const bool isOpen = p.opening > 0 && p.openingWidth > 0 && p.openingHeight > 0;
        // Puts an opening together again that setOpening spread over a border. Both signs are
        // needed: the piece before ran over its end, and this one begins before its start.
        // Otherwise two openings that only meet at a border would become one.
        if (isOpen && goesOn && left < from)
            wall.openings.back().right = std::min(right, to);
        else if (isOpen)
            wall.openings.push_back(
                {std::max(left, from), std::min(right, to), sill, std::min(sill + p.openingHeight, 1.0)});
        goesOn = isOpen && right > to;
    }
    return wall;
}

std::vector<WholeWall> wallsWithin(int top)
{
    std::vector<WholeWall> walls;
    for (const int part : subtree(scene(), top)) {
        const ModelData *model = scene().models.get(scene().parts.get(part)->model);
        // Only the piece with no neighbour on the -1 side is taken, so a divided wall is listed
        // once.
        for (int shape = 0; model && shape < int(model->shapes.size()); ++shape)
            if (model->shapes[shape]->body->kind == ShapeKind::Wall &&
                neighbourPiece(*model, *model->shapes[shape], -1) < 0)
                walls.push_back(wholeWall(part, shape));
    }
    return walls;
}

// Returns false and changes nothing if openings overlap or the wall no longer stands where it was
// read. Openings may come in any order and may touch.
bool setWallOpenings(const WholeWall &wall, std::vector<WallOpening> openings)
{
    std::ranges::sort(openings, {}, &WallOpening::left);
    const auto overlap = [](const WallOpening &a, const WallOpening &b) { return a.right > b.left + 1e-9; };
    if (wall.pieces.empty() || wholeWall(wall.part, wall.pieces.front()).placement != wall.placement ||
        std::ranges::adjacent_find(openings, overlap) != openings.end())
        return false;
    if (openings == wall.openings)
        return true;

    std::vector<double> borders{0};
    const std::vector<double> joints = bordersOf(wall);
    // Old borders survive only where the look changes. Alike neighbours, which perhaps were
    // divided only for an opening, become one piece again.
    for (size_t i = 1; i < wall.shapes.size(); ++i)
        if (!lookAlike(*wall.shapes[i - 1], *wall.shapes[i]))
            borders.push_back(joints[i]);
    borders.push_back(1);
    // Each piece holds one opening, so there must be a border between two. Openings 0.1 to 0.3 and
    // 0.5 to 0.7 get one at 0.4, unless one already lies between 0.3 and 0.5.
    for (size_t i = 1; i < openings.size(); ++i) {
        const double from = openings[i - 1].right, to = openings[i].left;
        const auto next = std::ranges::lower_bound(borders, from - Touching);
        if (*next > to + Touching)
            borders.insert(next, (from + to) / 2);
    }
    layPieces(wall, wall.placement, borders, openings);
    return true;
}

// A place on a border belongs to the piece behind it, and places outside the wall to the first or
// last piece. The wall must have at least one piece.
int pieceAt(const WholeWall &wall, double place)
{
    const std::vector<double> borders = bordersOf(wall);
    const auto next = std::upper_bound(borders.begin() + 1, borders.end() - 1, place);
    return wall.pieces[next - borders.begin() - 1];
}

// Divides the wall where needed, so that whole pieces fill the stretch, and returns their current
// numbers. The result is empty if both ends fall on the same border.
std::vector<int> piecesWithin(const WholeWall &wall, double from, double to)
{
    constexpr double Near = 5; // mm; shorter pieces would be in the way when the wall gets shorter
    if (wall.pieces.empty())
        return {};
    std::vector<double> borders = bordersOf(wall);
    const double near = Near / std::abs(wall.placement.scale.x);
    // An end near a border, or outside the wall, moves to the nearest border. On a wall of 1000
    // the limit is 0.005, so 0.252 goes to a border at 0.25. The second end also sees a border
    // that the first one added.
    for (double *end : {&from, &to}) {
        const auto nearest = std::ranges::min_element(borders, {}, [&](double at) { return std::abs(at - *end); });
        if (std::abs(*nearest - *end) < near || *end <= 0 || *end >= 1)
            *end = *nearest;
        else
            borders.insert(std::ranges::upper_bound(borders, *end), *end);
    }
    if (borders.size() > wall.pieces.size() + 1)
        layPieces(wall, wall.placement, borders, wall.openings);
    // The numbers may have changed, so the wall is read again by its lowest one, which layPieces
    // keeps.
    const std::vector<int> pieces = wholeWall(wall.part, std::ranges::min(wall.pieces)).pieces;
    // Finding the exact value works because both ends were copied from a border or into one.
    const auto place = [&](double border) { return std::ranges::find(borders, border) - borders.begin(); };
    // Borders and pieces must match one to one, or the positions found would point at the wrong
    // pieces.
    const bool isAsLaid = pieces.size() + 1 == borders.size();
    return from < to && isAsLaid ? std::vector(pieces.begin() + place(from), pieces.begin() + place(to))
                                 : std::vector<int>();
}

WholeWall cutFromWall(const WholeWall &wall, double from, double to)
{
    const std::vector<int> pieces = piecesWithin(wall, from, to);
    if (pieces.empty())
        return {};
    // A stretch that is already a wall of its own keeps its mark. Otherwise a new mark parts it
    // from the rest.
    if (wholeWall(wall.part, pieces.front()).pieces != pieces) {
        const QByteArray mark = unusedWallMark(*scene().models.get(wall.model));
        for (const int number : pieces)
            editShape(wall.model, number, [&](ShapeData &piece) { piece.blocks[WallPieceBlock] = mark; });
    }
    return wholeWall(wall.part, pieces.front());
}

// Looks for the shapes by id, as their numbers can change. One that is left is enough to find the
// wall, and with none the result is empty.
WholeWall currentWall(const WholeWall &before)
{
    const ModelData *model = scene().models.get(before.model);
    for (const auto &known : before.shapes)
        if (const int shape = model ? numberOf(*model, known->id) : -1; shape >= 0)
            return wholeWall(before.part, shape);
    return {};
}

// Positive values lengthen the wall at that end. With left 200 and right 0 it grows by 200 and its
// middle moves by -100, so the right end stays where it was.
Placement withEnds(Placement wall, double left, double right)
{
    wall.scale.x += left + right;
    wall.position += alongOf(wall) * ((right - left) / 2);
    return wall;
}

void moveWallEnds(const WholeWall &before, double left, double right)
{
    const Placement placement = withEnds(before.placement, left, right);
    const double length = before.placement.scale.x, now = placement.scale.x;
    // Written with a negation so that a length that is not a number is refused too.
    if (before.pieces.empty() || !(now >= 1))
        return;
    // Turns a fraction of the old wall into one of the new wall at the same spot. If 4000 grows by
    // 1000 on the left, 0.25 becomes (1000 + 1000) / 5000 = 0.4.
    const auto inNow = [&](double share) { return std::clamp((share * length + left) / now, 0.0, 1.0); };
    std::vector<double> borders;
    // Borders in a stretch that was cut away all land on 0 or 1 and count once, so their pieces
    // vanish.
    for (const double border : bordersOf(before))
        if (const double at = inNow(border); borders.empty() || at > borders.back() + Touching)
            borders.push_back(at);
    // The outermost pieces take up any added length.
    borders.front() = 0;
    borders.back() = 1;
    std::vector<WallOpening> openings;
    // Openings keep their spot in the room. One that sticks out over a new end is cut there, and
    // one wholly outside is dropped.
    for (const WallOpening &hole : before.openings)
        if (const double from = inNow(hole.left), to = inNow(hole.right); to > from + Touching)
            openings.push_back({from, to, hole.sill, hole.head});
    layPieces(before, placement, borders, openings);
}

void placeWholeWall(const WholeWall &wall, const Placement &placement)
{
    std::vector<Placement> stretches;
    // Works out every stretch before anything moves. If a shape is missing or a piece would be
    // shorter than 1, the wall stays as it was.
    for (double from = 0; const int piece : wall.pieces) {
        const ShapeData *its = shapeOf(wall.model, piece);
        const double share = its ? its->placement.scale.x / wall.placement.scale.x : 0;
        if (!(std::abs(placement.scale.x * share) >= 1))
            return;
        stretches.push_back(stretchOf(placement, from, share));
        from += share;
    }
    for (size_t i = 0; i < stretches.size(); ++i) {
        Qmi_SetShapeOffset(wall.model, wall.pieces[i], stretches[i]);
        // Moving or turning leaves the pictures right, as they are placed relative to the wall.
        // Only a new size of a divided wall changes them.
        if (stretches.size() > 1 && placement.scale != wall.placement.scale)
            editShape(wall.model, wall.pieces[i], [&](ShapeData &piece) {
                carryPictures(piece, {wall.shapes[i]->placement, wall.placement}, {stretches[i], placement}, wall.box);
            });
    }
}

namespace
{
/// On this face the piece looks like `now`.
void dress(ShapeData &piece, int face, const ShapeData &now)
{
    const auto [color, texture] = lookOn(now, face);
    const auto own = now.faceLooks.find(face);
    // The picture comes from the face's own look if that is where the texture is from, otherwise
    // from the whole shape, so its coordinates come along.
    const bool isOwn = own != now.faceLooks.end() && own->second.texture == texture;
    ShapeData dressed = piece;
    dressed.faceLooks.erase(face);
    if (texture >= 0)
        dressed.faceLooks[face] = {isOwn ? own->second : now.texture};
    // The face gets a colour of its own only where it would not come out right without one, or
    // where it differs from the piece's colour.
    if (lookOn(dressed, face) != SurfaceLook{color, texture} || color != piece.color)
        dressed.faceLooks[face].color = color;
    takeLooks(piece, dressed);
}

/// The faces of the piece that looked like `before` now look like `now`.
void takeChanges(ShapeData &piece, const ShapeData &before, const ShapeData &now)
{
    // Faces are compared with this copy, because dressing one face changes the piece.
    const ShapeData old = piece;
    const auto takes = [&](int face) { return lookAlike(old, before, face); };
    // If no face would keep a different look, all looks are taken over at once instead of face by
    // face.
    if (std::ranges::all_of(Faces, [&](int face) { return takes(face) || lookAlike(old, now, face); }))
        return takeLooks(piece, now);
    for (const int face : Faces)
        if (takes(face))
            dress(piece, face, now);
}
} // namespace

// `wall` must have been read before the piece was dressed, since its shapes tell what each piece
// looked like then.
void dressWholeWall(const WholeWall &wall, int dressedPiece)
{
    const auto place = std::ranges::find(wall.pieces, dressedPiece) - wall.pieces.begin();
    const ShapeData *dressed = shapeOf(wall.model, dressedPiece);
    if (wall.pieces.size() < 2 || place == std::ssize(wall.pieces) || !dressed)
        return;
    // A copy, because the loop also edits the dressed piece itself.
    const ShapeData now = *dressed;
    for (size_t i = 0; i < wall.pieces.size(); ++i)
        editShape(wall.model, wall.pieces[i], [&](ShapeData &piece) {
            ShapeData here = now;
            carryPictures(here, {now.placement, wall.placement}, {piece.placement, wall.placement}, wall.box);
            // Going back to the former looks first means that repeated calls with the same `wall`
            // do not add up. If a red face was made blue, red faces on other pieces turn blue and
            // a green one stays green.
            takeLooks(piece, *wall.shapes[i]);
            int(i) == place ? takeLooks(piece, here) : takeChanges(piece, *wall.shapes[place], here);
        });
}

// The first of `pieces` is the model for the others. Unlike in dressWholeWall, they take its look
// on this face whatever they looked like before.
void dressFace(const WholeWall &wall, std::span<const int> pieces, int face)
{
    const ShapeData *dressed = pieces.empty() ? nullptr : shapeOf(wall.model, pieces.front());
    if (wall.pieces.size() < 2 || !dressed)
        return;
    const ShapeData now = *dressed;
    for (const int number : pieces)
        editShape(wall.model, number, [&](ShapeData &piece) {
            ShapeData here = now;
            carryPictures(here, {now.placement, wall.placement}, {piece.placement, wall.placement}, wall.box);
            dress(piece, face, here);
        });
}

namespace
{
/// A wall of a room, and where it begins and ends in the whole design.
struct Stretch {
    WholeWall wall;
    Vec3 ends[2];

    explicit Stretch(WholeWall of) : wall(std::move(of))
    {
        const Vec3 half = alongOf(wall.placement) * (wall.placement.scale.x / 2);
        ends[0] = wall.placement.position - half;
        ends[1] = wall.placement.position + half;
        Qmi_TransferPoints(ends, wall.part, 0);
    }
    /// The floor of a stairwell lies deeper than that of the corridor beside it. A picture that fills its wall keeps to
    /// it.
    bool goesOnIn(const Stretch &next) const
    {
        // The first piece stands for the whole wall here, both for the kind of picture and for the
        // look.
        const Ref<TextureCoordinates> &how = wall.shapes.front()->texture.coordinates;
        if (!how || how->mapping.method < ByRealSize)
            return false;
        const auto way = [](const Stretch &one) { return glm::normalize(one.ends[1] - one.ends[0]); };
        const Vec3 apart = next.ends[0] - ends[1];
        // The walls must meet within 1 in plan, while heights may differ by up to 1000. A product
        // above 0.9999 allows a bend of about 0.8 degrees.
        return std::hypot(apart.x, apart.y) < 1 && std::abs(apart.z) < 1000 &&
               glm::dot(way(*this), way(next)) > 0.9999 && lookAlike(*wall.shapes.front(), *next.wall.shapes.front());
    }
};
} // namespace

void engine::joinPictures(std::span<const int> parts)
{
    std::vector<Stretch> stretches;
    for (const int part : parts) {
        const int model = Qmi_GetPartsModelIndex(part);
        // A divided wall is found once for each of its pieces but kept only at its first. Reading
        // all walls before any edit lets each row be judged by the same state.
        for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape)
            if (WholeWall wall = wholeWall(part, shape); !wall.pieces.empty() && wall.pieces.front() == shape)
                stretches.emplace_back(std::move(wall));
    }
    for (const Stretch &stretch : stretches) {
        const auto lengthBeyond = [&](auto &&isNext) {
            double length = 0;
            const Stretch *last = &stretch;
            // Follows the row from wall to wall and adds up the lengths. The limit on steps ends
            // the search even if walls led back to each other.
            for (size_t steps = 0; last && steps < stretches.size(); ++steps) {
                const auto next =
                    std::ranges::find_if(stretches, [&](const Stretch &other) { return isNext(*last, other); });
                last = next == stretches.end() ? nullptr : &*next;
                length += last ? last->wall.placement.scale.x : 0;
            }
            return length;
        };
        const double before =
            lengthBeyond([](const Stretch &one, const Stretch &other) { return other.goesOnIn(one); });
        const double behind =
            lengthBeyond([](const Stretch &one, const Stretch &other) { return one.goesOnIn(other); });
        const WholeWall &wall = stretch.wall;
        Placement whole = wall.placement;
        whole.scale.x += before + behind;
        // The row's middle as seen from this wall. With 2000 before and 1000 behind, it moves by
        // (1000 - 2000) / 2 = -500.
        whole.position += alongOf(whole) * ((behind - before) / 2);
        for (const int number : wall.pieces)
            if (wall.pieces.size() > 1 || before + behind > 0)
                editShape(wall.model, number, [&](ShapeData &piece) {
                    const Place place{piece.placement, whole};
                    // Both places are the same, so nothing moves. The call only gives the picture
                    // a part that spans the whole row.
                    carryPictures(piece, place, place, wall.box);
                });
    }
}
