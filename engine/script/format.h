/*
 * Defines the layout of a scene script by the order in which fields are handed to `io`, starting
 * from scene(). Swapping two calls therefore changes the format for writer and reader at once.
 * optional() is given the condition under which a writer puts the tag, and in a reader tells
 * whether the tag is there; without it the field mostly keeps the value it was created with.
 * Branches on IO::reading hold what only one side needs, such as making room before filling it.
 * Code behind refuse() relies on not being reached.
 */
#pragma once
// The scene script, item by item, for writing and reading alike: `io` is a ScriptWriter and the objects are
// constant, or it is a ScriptReader and fills them.

#include "engine/script/scenescript.h"
#include "platform/largememory.h"

namespace scriptformat
{

constexpr int Version = 9, DeepestPart = 500, MostLights = 16;

/// In the order of ShapeParameters.
constexpr const char *Keywords[] = {"POLY", "SPHR", "CUBE", "CYLN", "POLE", "RING",
                                    "REVL", "PULL", "SWEP", "WALL", "ROOF"};
// A keyword's place is used as the index into the variant. This catches a missing keyword but not
// two that are swapped.
static_assert(std::size(Keywords) == std::variant_size_v<ShapeParameters>);

// The fold over the comma operator runs from left to right, so values are handled in the order of
// the arguments.
template <class IO> void reals(IO &io, auto &...values) { (io.real(values), ...); }
template <class IO> void vec(IO &io, auto &v) { reals(io, v.x, v.y, v.z); }
template <class IO> void placement(IO &io, auto &p)
{
    vec(io, p.position);
    vec(io, p.rotation);
    vec(io, p.scale);
}
/// A yes or no as one of two letters.
template <class IO> void choice(IO &io, auto &value, char no, char yes)
{
    // A copy, because the object is constant when writing. Only a reader carries the letter back
    // into `value`.
    char letter = value ? yes : no;
    io.letter(letter);
    if constexpr (IO::reading) {
        if (letter != no && letter != yes)
            io.refuse(QStringLiteral("文字が不正"));
        value = letter == yes;
    }
}
template <class IO> void grid(IO &io, const char *tag, auto &lists)
{
    // The lists carry no tags of their own, so as soon as one is filled all three are handled,
    // empty ones too.
    if (io.optional(tag, !lists[0].empty() || !lists[1].empty() || !lists[2].empty()))
        for (auto &list : lists)
            io.list(list, [&](auto &value) { io.real(value); });
}
template <class IO> void locks(IO &io, const char *tag, auto &switches)
{
    // 7 in all three is the normal state and is not written. One differing mask brings all three
    // into the script.
    if (io.optional(tag, switches[0] != 7 || switches[1] != 7 || switches[2] != 7))
        for (auto &mask : switches)
            io.uint16(mask);
}
template <class IO> void environment(IO &io, auto &texture)
{
    if (!io.optional("ENVM", true))
        return;
    // A writer derives `given` from the texture's number. A reader takes it in only to get past it
    // and goes by the number itself. The two unused values keep their places in the format.
    int given = texture >= 0, unused = 0;
    io.int32(given);
    io.int32(texture);
    io.int32(unused);
    io.int32(unused);
}

// --- Shapes

template <class IO> void section(IO &io, auto &closed, auto &points)
{
    choice(io, closed, 'N', 'S');
    // Stops a writer before it puts out an empty list; a reader can only be checked after the
    // list.
    if constexpr (!IO::reading)
        if (points.empty())
            io.refuse(QStringLiteral("断面パラメータが未設定"));
    io.list(points, [&](auto &vertex) {
        reals(io, vertex.point.x, vertex.point.y);
        choice(io, vertex.smooth, 'N', 'S');
    });
    if (points.empty())
        io.refuse(QStringLiteral("断面パラメータが未設定"));
}

// In memory `ends` holds for each face the index behind its last corner, in the script each face
// has its own count. A triangle and a quadrangle have ends 3 and 7 and are written as 3 and 4; the
// running `corners` turns one into the other. A reader must be given an empty mesh.
template <class IO> void mesh(IO &io, auto &mesh)
{
    quint32 vertices = mesh.vertices.size();
    io.uint32(vertices);
    if constexpr (IO::reading) {
        // Asked before memory is taken for a count that comes from the script. 3ull makes the
        // product 64 bits wide; in 32 bits it would wrap from 1431655766 vertices on.
        io.require(vertices * 3ull, 4);
        resizeLarge(mesh.vertices, vertices);
    }
    for (auto &vertex : mesh.vertices)
        vec(io, vertex);

    quint32 faces = mesh.ends.size(), corners = 0;
    io.uint32(faces);
    if constexpr (IO::reading) {
        io.require(faces * 8ull, 2); // at least three corners each
        resizeLarge(mesh.ends, faces);
        resizeLarge(mesh.groups, faces);
        reserveLarge(mesh.corners, faces * 3ull);
    }
    for (quint32 face = 0; face < faces; ++face) {
        // Has a meaning only when writing. A reader has not filled `ends` yet and replaces the
        // count two lines below.
        quint32 count = mesh.ends[face] - corners;
        io.uint16(mesh.groups[face]);
        io.uint16(count);
        if (count < 3)
            io.refuse(QStringLiteral("多角形の頂点が足りない"));
        for (const quint32 end = corners + count; corners < end; ++corners) {
            if constexpr (IO::reading)
                mesh.corners.push_back(0);
            // `inner` may be empty or shorter than the corners; what it does not reach counts as
            // real.
            bool real = corners >= mesh.inner.size() || !mesh.inner[corners];
            io.uint32(mesh.corners[corners]);
            io.byte(real);
            // Compared as unsigned, so negative numbers are refused as well.
            if (quint32(mesh.corners[corners]) >= vertices)
                io.refuse(QStringLiteral("頂点番号が不正"));
            if constexpr (IO::reading)
                if (!real) {
                    // `inner` stays empty until the first corner that is not real. If that is
                    // corner 4, four entries of false are filled in and true becomes the fifth.
                    mesh.inner.resize(corners);
                    mesh.inner.push_back(true);
                }
        }
        if constexpr (IO::reading)
            mesh.ends[face] = int(corners);
    }
    // After the last marked corner the list is still too short; this brings it to one entry per
    // corner.
    if constexpr (IO::reading)
        if (!mesh.inner.empty())
            mesh.inner.resize(corners);

    // Coordinates are written only if there is exactly one for each corner. For a reader the value
    // is just a start that the letter replaces.
    bool mapped = !mesh.textureCoordinates.empty() && mesh.textureCoordinates.size() == corners;
    choice(io, mapped, 'N', 'Y');
    if (!mapped)
        return;
    if constexpr (IO::reading) {
        io.require(corners * 2ull, 4);
        mesh.textureCoordinates.resize(corners);
    }
    for (auto &point : mesh.textureCoordinates)
        reals(io, point.x, point.y);
}

// The branch is chosen at compile time by the type of the parameters. The assertion at the end
// lets only the box pass without values, so a new kind of shape does not compile until it has a
// branch here.
template <class IO> void parameters(IO &io, auto &p)
{
    using P = std::remove_const_t<std::remove_reference_t<decltype(p)>>;
    if constexpr (std::is_same_v<P, PolyhedronParameter>) {
        io.int32(p.flags.smooth);
        io.int32(p.flags.hideBackFaces);
        if constexpr (IO::reading) {
            // Filled before it is put into `p`, so the parameters receive a finished mesh.
            auto read = std::make_shared<engine::SurfaceMesh>();
            mesh(io, *read);
            p.mesh = std::move(read);
        } else {
            // A missing mesh is written as one without vertices and faces, since the format has no
            // mark for its absence.
            const engine::SurfaceMesh none;
            mesh(io, p.mesh ? *p.mesh : none);
        }
    } else if constexpr (std::is_same_v<P, SphereParameter>) {
        io.int32(p.verticalDivisions);
        io.int32(p.horizontalDivisions);
        reals(io, p.verticalStart, p.verticalEnd, p.horizontalStart, p.horizontalEnd);
        io.int32(p.closed);
    } else if constexpr (std::is_same_v<P, CylinderParameter>) {
        io.real(p.topRatio);
        io.int32(p.divisions);
        reals(io, p.start, p.end);
        io.int32(p.closed);
    } else if constexpr (std::is_same_v<P, PoleParameter>) {
        io.real(p.topRatio);
        io.int32(p.corners);
        io.int32(p.closed);
    } else if constexpr (std::is_same_v<P, RingParameter>) {
        io.real(p.innerRatio);
        io.int32(p.sectionDivisions);
        io.int32(p.rotationDivisions);
        reals(io, p.sectionStart, p.sectionEnd, p.rotationStart, p.rotationEnd);
        io.int32(p.closed);
    } else if constexpr (std::is_same_v<P, RevolveParameter>) {
        io.int32(p.divisions);
        reals(io, p.start, p.end);
        io.int32(p.smoothTurn);
        section(io, p.closed, p.section);
    } else if constexpr (std::is_same_v<P, PullParameter>)
        section(io, p.closed, p.section);
    else if constexpr (std::is_same_v<P, SweepParameter>) {
        section(io, p.closed, p.section);
        io.list(p.path, [&](auto &point) {
            vec(io, point.point);
            choice(io, point.smooth, 'N', 'S');
        });
        if (p.path.size() < 2)
            io.refuse(QStringLiteral("経路が未設定"));
        if (io.optional("SWUP", p.standsUpright())) {
            vec(io, p.right);
            vec(io, p.up);
        } else if constexpr (IO::reading) {
            // Without the tag `up` is set to zero expressly, so that no initial value can pass for
            // a direction from the script.
            p.up = Vec3(0);
        }
    } else if constexpr (std::is_same_v<P, WallParameter>) {
        io.int32(p.opening);
        reals(io, p.openingWidth, p.openingHeight, p.openingLeft, p.openingSill);
        io.int32(p.closed);
        io.int32(p.innerOffset);
    } else if constexpr (std::is_same_v<P, RoofParameter>) {
        io.int32(p.type);
        reals(io, p.ridgeX, p.ridgeY, p.thickness);
        io.int32(p.direction);
    } else
        static_assert(std::is_same_v<P, BoxParameter>);
}

template <class IO> void mapping(IO &io, auto &wrap)
{
    io.letter(wrap.mapping);
    // The mapping letter comes first because it decides what follows: after 'D' there are only the
    // light and mirror letters. A reader branches on the letter it has just read.
    if (wrap.mapping == 'D') {
        io.letter(wrap.light);
        io.letter(wrap.mirror);
        return;
    }
    io.letter(wrap.axis);
    io.letter(wrap.size);
    reals(io, wrap.width, wrap.height);
    io.letter(wrap.light);
    io.letter(wrap.mirror);
    io.letter(wrap.transparent);
    io.real(wrap.rotation);
}

template <class IO> void partialWrap(IO &io, auto &wrap)
{
    if (!IO::reading && wrap.texture.isEmpty())
        io.refuse(QStringLiteral("テクスチャファイル名が未設定"));
    io.string(wrap.texture);
    io.int16(wrap.face);
    mapping(io, wrap);
}

// Turns a number known only at run time into a template argument: every index is compared and the
// one that matches creates its alternative. Kind 2, for \"CUBE\", runs emplace<2>(). A number out
// of range changes nothing.
template <size_t... I> void emplace(ShapeParameters &parameters, size_t kind, std::index_sequence<I...>)
{
    ((kind == I ? void(parameters.emplace<I>()) : void()), ...);
}

template <class IO> void shape(IO &io, auto &shape)
{
    constexpr size_t kinds = std::size(Keywords);
    if constexpr (IO::reading) {
        // Tries the keywords one after another until one is there. Its place becomes the kind, and
        // the parameters must be created now because std::visit below picks the reading code by
        // them.
        size_t kind = 0;
        while (kind < kinds && !io.optional(Keywords[kind]))
            ++kind;
        if (kind == kinds)
            io.refuse(QStringLiteral("形状の種類が不明"));
        emplace(shape.parameters, kind, std::make_index_sequence<kinds>());
    } else
        io.tag(Keywords[shape.parameters.index()]);
    io.string(shape.name);
    io.enter(shape.name);
    placement(io, shape.placement);
    io.int16(shape.color);
    constexpr int OnFaces = -2;
    // Held apart from the shape, as -2 is a mark of the script only: it says that a list of wraps
    // for single faces follows. Such wraps take precedence, and a texture for the whole shape is
    // then not written. With -1 neither wrap nor list follows.
    int texture = shape.partialWraps.empty() ? shape.texture : OnFaces;
    io.int16(texture);
    if (texture == OnFaces)
        io.list(shape.partialWraps, [&](auto &wrap) { partialWrap(io, wrap); });
    else {
        if constexpr (IO::reading)
            shape.texture = texture;
        if (texture >= 0) {
            mapping(io, shape.wrap);
            // For 'D' mapping() has ended early, and these two values are missing from the script
            // as well.
            if (shape.wrap.mapping != 'D')
                reals(io, shape.wrap.across, shape.wrap.down);
            io.blocks("TXDV", shape.wrap.blocks);
        }
    }
    locks(io, "LCKS", shape.locks);
    io.blocks("SHDV", shape.blocks);
    std::visit([&](auto &values) { parameters(io, values); }, shape.parameters);
    io.leave();
}

// --- Parts

template <class IO> void action(IO &io, auto &action)
{
    // An action without keys is not written and so is gone after reading.
    if (!io.optional("ACTN", action && !action->keys.empty()))
        return;
    if constexpr (IO::reading)
        action.emplace();
    io.int16(action->type);
    io.uint16(action->repetitions);
    io.list(action->keys, [&](auto &key) {
        io.real(key.time);
        placement(io, key.placement);
    });
    // No count is written for the sounds, so their number is a fixed part of the format.
    for (auto &sound : action->sounds)
        io.string(sound);
}

/// Everything behind the tag "PART".
template <class IO> void part(IO &io, auto &frame, int depth = 1)
{
    io.string(frame.name);
    io.enter(frame.name);
    // Tested before the children are reached, which bounds the recursion: depth 500 passes and 501
    // is refused, when writing as well as reading.
    if (depth > DeepestPart)
        io.refuse(QStringLiteral("パーツ階層が深すぎる"));
    placement(io, frame.placement);
    // Written only for a hidden part, yet with the letter, so a reader follows the letter and not
    // the mere presence of the tag.
    if (io.optional("SHWP", !frame.shown))
        choice(io, frame.shown, 'N', 'Y');
    locks(io, "LCKP", frame.locks);
    if (io.optional("LYRL", frame.layer))
        choice(io, frame.layer, 'N', 'Y');
    grid(io, "GRDP", frame.gridLines);
    // With `true` a writer puts the tag into every part, while a reader also accepts a part
    // without it. The same holds for the next two tags.
    if (io.optional("PMID", true)) {
        io.int32(frame.workId);
        io.int32(frame.workFlags);
    }
    if (io.optional("TCDN", true))
        io.int32(frame.tcdn);
    if (io.optional("PTPL", true))
        io.int32(frame.ptpl);
    io.blocks("DVBL", frame.blocks);
    environment(io, frame.environmentMap);
    io.list(frame.shapes, [&](auto &item) { shape(io, item); });
    if (io.optional("SPRM", !frame.lists[0].empty() || !frame.lists[1].empty()))
        for (auto &list : frame.lists)
            io.list(list, [&](auto &value) { io.uint16(value); });
    action(io, frame.action);
    io.list(frame.children, [&](auto &child) {
        io.tag("PART");
        part(io, child, depth + 1);
    });
    io.leave();
}

// The first part is the root and must be there. The others follow without a count, and a reader
// goes on for as long as another \"PART\" comes.
template <class IO> void topParts(IO &io, auto &scene)
{
    if (!IO::reading && !scene.root)
        io.refuse(QStringLiteral("ルートのパーツ階層がない"));
    io.tag("PART");
    if constexpr (IO::reading) {
        part(io, scene.root.emplace());
        while (io.optional("PART"))
            part(io, scene.parts.emplace_back());
    } else {
        part(io, *scene.root);
        for (const RXFrame &frame : scene.parts) {
            io.tag("PART");
            part(io, frame);
        }
    }
}

// --- The rest of the scene

template <class IO> void color(IO &io, auto &color)
{
    io.string(color.name);
    for (auto *bytes : {&color.color1, &color.color2, &color.color3, &color.color4})
        for (auto &component : *bytes)
            io.byte(component);
    io.byte(color.level1);
    io.byte(color.level2);
    io.blocks("CLDV", color.blocks);
}
template <class IO> void view(IO &io, auto &view)
{
    io.string(view.name);
    vec(io, view.eye);
    vec(io, view.direction);
    reals(io, view.angle, view.bank, view.distance);
}
template <class IO> void back(IO &io, auto &back)
{
    io.int32(back.type);
    io.byte(back.red);
    io.byte(back.green);
    io.byte(back.blue);
    io.int32(back.fit);
    io.string(back.name);
    io.blob(back.picture);
}

template <class IO> void scene(IO &io, auto &scene)
{
    io.enter(QStringLiteral("シーン"));
    int version = Version;
    // A writer passes its own version through and always gets by the test. A reader replaces it
    // and accepts no version but this one.
    io.int32(version);
    if (version != Version)
        io.refuse(QStringLiteral("版が不明"));
    io.tag("SHAP");
    io.tag("UNIT");
    io.uint16(scene.unit);
    if (io.optional("COLR", !scene.colors.empty()))
        io.list(scene.colors, [&](auto &item) { color(io, item); });
    if (io.optional("TXTR", !scene.textures.empty())) {
        io.enter(QStringLiteral("テクスチャセクション"));
        io.list(scene.textures, [&](auto &texture) {
            io.string(texture.name);
            io.blob(texture.picture);
            io.blob(texture.material);
        });
        io.leave();
    }
    io.enter(QStringLiteral("パーツセクション"));
    topParts(io, scene);
    io.leave();
    if (scene.lights.size() > MostLights)
        io.refuse(QStringLiteral("光源の数が多すぎる"));
    if (io.optional("LIGT", !scene.lights.empty()))
        io.list(scene.lights, [&](auto &light) {
            io.string(light.name);
            io.byte(light.on);
            io.int32(light.shadowMode);
            io.blob(light.record);
        });
    // The size of the view belongs to this section, so it is not kept for a scene without views.
    if (io.optional("VIEW", !scene.views.empty())) {
        reals(io, scene.viewWidth, scene.viewHeight);
        io.list(scene.views, [&](auto &item) { view(io, item); });
    }
    // Like the top parts, these have no count; the repeated tag tells that another one follows.
    if constexpr (IO::reading)
        while (io.optional("BACK"))
            back(io, scene.backs.emplace_back());
    else
        for (const RXBack &item : scene.backs) {
            io.tag("BACK");
            back(io, item);
        }
    if (io.optional("LEAD", !scene.leads.empty()))
        io.list(scene.leads, [&](auto &lead) {
            io.string(lead.name);
            io.int16(lead.type);
            io.list(lead.keys, [&](auto &key) {
                view(io, key.view);
                io.real64(key.duration);
            });
        });
    if (io.optional("SENS", !scene.sensors.empty()))
        io.list(scene.sensors, [&](auto &sensor) {
            io.string(sensor.name);
            vec(io, sensor.position);
            vec(io, sensor.size);
            io.int16(sensor.action);
        });
    grid(io, "GRDW", scene.gridLines);
    if (io.optional("GINT", scene.gridInterval > 0))
        io.real(scene.gridInterval);
    // Needs the first value and at least one of the others above 0. (5, 0, 3) is written with all
    // three values, (5, 0, 0) and (0, 2, 3) not at all.
    if (auto &t = scene.thicknesses; io.optional("THCK", t[0] > 0 && (t[1] > 0 || t[2] > 0)))
        reals(io, t[0], t[1], t[2]);
    environment(io, scene.environmentMap);
    // The closing tag is required, so a script that breaks off before it does not count as
    // complete.
    io.tag("EXIT");
}

} // namespace scriptformat
