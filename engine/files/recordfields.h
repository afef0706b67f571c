/*
 * Lists which fields of each type go into a record, and in which order. One template serves both
 * directions: it hands the fields to io, with T const for writing and changeable for reading. The
 * order is therefore the file format, and moving or removing an entry would make existing files
 * read wrongly. A type whose fields are of other listed types, such as Placement with its vectors,
 * relies on their lists too.
 */
#pragma once
// The fixed fields of everything that model files keep as records, for writing and reading (records.h).
// New fields are added at the end of a list only.

#include "engine/data/scenedata.h"
#include "engine/files/records.h"

// The choices that a reader accepts; beside their enumerations, where the reader's templates find them.
constexpr MotionEnd firstChoice(MotionEnd) { return MotionEnd::BackToStart; }
// The argument has no name because only its type counts, to pick the overload. An enumerator added
// behind the last one has to be entered here as well.
constexpr MotionEnd lastChoice(MotionEnd) { return MotionEnd::Stay; }
constexpr SensorAction firstChoice(SensorAction) { return SensorAction::None; }
constexpr SensorAction lastChoice(SensorAction) { return SensorAction::Hide; }
constexpr LightKind firstChoice(LightKind) { return LightKind::Parallel; }
constexpr LightKind lastChoice(LightKind) { return LightKind::Spot; }
constexpr ShapeKind firstChoice(ShapeKind) { return ShapeKind::Polyhedron; }
// Refers to a constant instead of naming a kind, so it follows when that constant changes.
constexpr ShapeKind lastChoice(ShapeKind) { return LastShapeKind; }

namespace engine
{

// Matches exactly one type, const or not. Without it all the templates below would have the same
// signature and could not be told apart.
template <class T, class U>
concept Of = std::is_same_v<std::remove_const_t<T>, U>;

template <class IO, Of<Vec2> T> void fields(IO &io, T &v) { io(v.x, v.y); }
template <class IO, Of<Vec3> T> void fields(IO &io, T &v) { io(v.x, v.y, v.z); }
template <class IO, Of<glm::dvec4> T> void fields(IO &io, T &v) { io(v.x, v.y, v.z, v.w); }
// Column by column, 16 numbers in all, as glm indexes a matrix by its columns.
template <class IO, Of<glm::dmat4> T> void fields(IO &io, T &m) { io(m[0], m[1], m[2], m[3]); }
template <class IO, Of<Color3> T> void fields(IO &io, T &c) { io(c.r, c.g, c.b); }
template <class IO, Of<Box3> T> void fields(IO &io, T &b) { io(b.min, b.max); }
template <class IO, Of<Placement> T> void fields(IO &io, T &p) { io(p.position, p.rotation, p.scale); }

// Shapes
template <class IO, Of<SphereParameter> T> void fields(IO &io, T &p)
{
    io(p.verticalDivisions, p.horizontalDivisions, p.verticalStart, p.verticalEnd, p.horizontalStart, p.horizontalEnd,
       p.closed);
}
// Nothing to store, but the overload lets a box be handled like the other shapes.
template <class IO, Of<BoxParameter> T> void fields(IO &, T &) {}
template <class IO, Of<CylinderParameter> T> void fields(IO &io, T &p)
{
    io(p.topRatio, p.divisions, p.start, p.end, p.closed);
}
template <class IO, Of<PoleParameter> T> void fields(IO &io, T &p) { io(p.topRatio, p.corners, p.closed); }
template <class IO, Of<RingParameter> T> void fields(IO &io, T &p)
{
    io(p.innerRatio, p.sectionDivisions, p.rotationDivisions, p.sectionStart, p.sectionEnd, p.rotationStart,
       p.rotationEnd, p.closed);
}
template <class IO, Of<SectionPoint> T> void fields(IO &io, T &p) { io(p.point, p.smooth); }
template <class IO, Of<PathPoint> T> void fields(IO &io, T &p) { io(p.point, p.smooth); }
template <class IO, Of<RevolveParameter> T> void fields(IO &io, T &p)
{
    // The section comes last, behind the plain numbers and switches.
    io(p.divisions, p.start, p.end, p.smoothTurn, p.closed, p.section);
}
template <class IO, Of<PullParameter> T> void fields(IO &io, T &p) { io(p.closed, p.section); }
template <class IO, Of<SweepParameter> T> void fields(IO &io, T &p)
{
    io(p.closed, p.path, p.section);
    // Cleared before it is read, so a record that ends before this field leaves a zero vector,
    // which tells that the file had none. The test is made at compile time, since the assignment
    // would not compile for a const value.
    if constexpr (!std::is_const_v<T>)
        p.up = Vec3(0); // unless the file tells it
    io(p.right, p.up);
}
template <class IO, Of<WallParameter> T> void fields(IO &io, T &p)
{
    io(p.opening, p.openingWidth, p.openingHeight, p.openingLeft, p.openingSill, p.closed, p.innerOffset);
}
template <class IO, Of<RoofParameter> T> void fields(IO &io, T &p)
{
    io(p.type, p.ridgeX, p.ridgeY, p.thickness, p.direction);
}

// Materials
template <class IO, Of<ColorRecord> T> void fields(IO &io, T &c)
{
    io(c.dark, c.base, c.specular, c.emission, c.opacity, c.refraction, c.mirror, c.highlight, c.mirrorFlag);
}
template <class IO, Of<TextureMapping> T> void fields(IO &io, T &m)
{
    io(m.method, m.direction, m.a, m.b, m.flags, m.reverse, m.rotation);
}
template <class IO, Of<TextureSurface> T> void fields(IO &io, T &s) { io(s.mode, s.opacity, s.refraction, s.mirror); }
template <class IO, Of<TextureData> T> void fields(IO &io, T &t)
{
    // A texture also has a picture, which is not in this list, so these fields alone do not
    // restore it.
    io(t.name, t.mapping, t.offset, t.bumpKind, t.bumpValue, t.surface, t.specular, t.emission, t.highlight);
}
template <class IO, Of<PartTarget> T> void fields(IO &io, T &t) { io(t.fromShape, t.extent); }
template <class IO, Of<TextureCoordinates> T> void fields(IO &io, T &c)
{
    io(c.held, c.released, c.mapping, c.offset, c.factor);
}

// Models and parts
template <class IO, Of<AttributeData> T> void fields(IO &io, T &a)
{
    // The four texts are listed whatever hasTexts says, so the fields behind them keep their
    // places.
    io(a.hasTexts, a.text.name, a.text.productNumber, a.text.price, a.text.remarks, a.counted, a.maker, a.files);
}
template <class IO, Of<MotionKey> T> void fields(IO &io, T &k) { io(k.time, k.position, k.rotation, k.scale); }
template <class IO, Of<MotionData> T> void fields(IO &io, T &m)
{
    io(m.end, m.repetitions, m.keys, m.soundOn, m.sounds);
}
template <class IO, Of<WizardInfo> T> void fields(IO &io, T &w) { io(w.id, w.name, w.program); }
template <class IO, Of<PluginData> T> void fields(IO &io, T &p) { io(p.info, p.parameters); }
template <class IO, Of<Sensor> T> void fields(IO &io, T &s) { io(s.name, s.position, s.size, s.action, s.target); }
template <class IO, Of<PlanSymbolElement> T> void fields(IO &io, T &e) { io(e.kind, e.data); }

// The document
template <class IO, Of<Attenuation> T> void fields(IO &io, T &a) { io(a.constant, a.linear, a.quadratic); }
template <class IO, Of<LightRecord> T> void fields(IO &io, T &l)
{
    // The reserved field has to stay, because without it all the fields behind it would move. The
    // kind is limited by firstChoice and lastChoice above.
    io(l.diffuse, l.ambient, l.direction, l.location, l.ambientRatio, l.elevation, l.azimuth, l.reserved, l.spotAngle,
       l.attenuation, l.kind);
}
template <class IO, Of<View> T> void fields(IO &io, T &v)
{
    io(v.eye, v.direction, v.fieldOfView, v.bank, v.distance, v.name, v.heading);
}
template <class IO, Of<ViewAngles> T> void fields(IO &io, T &v)
{
    // Not the same order as in View: the angles and the target come first here, and there is no
    // eye.
    io(v.elevation, v.direction, v.target, v.fieldOfView, v.bank, v.distance, v.name);
}
template <class IO, Of<CameraData> T> void fields(IO &io, T &c)
{
    // Both forms of the view are stored, and anglesKnown behind them, so neither has to be worked
    // out from the other on reading.
    io(c.view, c.angles, c.anglesKnown, c.projection, c.width, c.height);
}
template <class IO, Of<PathAction> T> void fields(IO &io, T &a) { io(a.time, a.part); }
template <class IO, Of<BegunMotion> T> void fields(IO &io, T &m) { io(m.part, m.way, m.running, m.back); }
template <class IO, Of<BackInfo> T> void fields(IO &io, T &b) { io(b.kind, b.fit, b.path); }

} // namespace engine
