#pragma once
// Gives a part, a shape or a face a colour or a texture, and tells what it wears. These functions open no step of
// undo, draw nothing and show no message: the caller does.
//
//     UndoRecord record(QME_UNDO_SHAPE_TEXTURE, u"テクスチャ設定"_s);
//     if (applyTexture(MaterialTarget::Face(model, shape, face), texture))
//         record.keep();

#include "engine/heldshape.h"
#include "engine/materials.h"

#include <functional>
#include <span>

/// A part with everything below it, a whole shape, or one face of a shape.
struct MaterialTarget {
    int part = -1;
    int model = -1;
    HeldShape shape;
    int face = -1;

    static MaterialTarget Part(int part) { return {part, -1, {}, -1}; }
    static MaterialTarget Shape(int model, int shape) { return Face(model, shape, -1); }
    static MaterialTarget Face(int model, int shape, int face) { return {-1, model, {model, shape}, face}; }
    bool isPart() const { return shape.isNone(); }
    bool isFace() const { return face >= 0; }
    bool operator==(const MaterialTarget &) const = default;
};

/// The target itself, or every shape of a part's tree.
std::vector<MaterialTarget> shapesOf(const MaterialTarget &target);

/// Textures, which would hide the colour, are taken off.
bool applyColor(const MaterialTarget &target, int color);

/// Each face gets the look that the surface has now.
void dressLike(const MaterialTarget &surface, std::span<const MaterialTarget> faces);

/// What changes with the surface that one edits.
struct DressedAlong {
    std::vector<MaterialTarget> beside = {}; // faces that look like it
    /// All faces of what it is a side of, and of what stands behind that, for who sees through it.
    std::function<std::vector<MaterialTarget>()> through = {};
};

/// What one sees through on one side is seen through on both, so glass has no sides.
class Glass
{
public:
    /// Before the surface changes.
    Glass(const MaterialTarget &surface, const DressedAlong &along);
    /// After each change. While the surface is clear, all that is behind it looks like it, and else as before.
    void follow();
    /// What looks like the surface beside it. Around a corner the next wall stays solid while this one is clear.
    std::vector<MaterialTarget> beside() const;

private:
    MaterialTarget m_surface;
    std::vector<MaterialTarget> m_beside;
    std::function<std::vector<MaterialTarget>()> m_through;
    SurfaceLook m_look;
    bool m_wasClear;
    std::vector<MaterialTarget> m_faces; // once it has been clear
};

/// Lays the texture by its mapping; on a part or a whole shape, the faces lose their own. A failure changes nothing.
bool applyTexture(const MaterialTarget &target, int texture);
/// From a part or a whole shape also what the faces wear. A face without one of its own no longer shows that of the
/// shape.
void removeTexture(const MaterialTarget &target);

struct WornMaterial {
    int color = 0;    // shows where there is no texture
    int texture = -1; // of the face, else of its shape
    QString file;     // the texture's picture, a file that exists; empty without one
    /// Alike for who looks there.
    bool operator==(const WornMaterial &other) const
    {
        return file == other.file && (texture < 0 ? other.texture < 0 && color == other.color : other.texture >= 0);
    }
};
/// What is seen on a shape or a face; of a part, on its first shape.
WornMaterial wornMaterial(const MaterialTarget &target);
