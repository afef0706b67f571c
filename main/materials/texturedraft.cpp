#include "main/materials/texturedraft.h"

#include "HostUtil/qtm.h"
#include "controls/lengths.h"
#include "engine/shapes.h"
#include "main/core/sceneobject.h"
#include "main/core/wallplan.h"
#include "main/foundation/events.h"
#include "main/materials/textures.h"

static double mean(const Color3 &color) { return (color.r + color.g + color.b) / 3; }

static Vec3 sizeOf(const MaterialTarget &target)
{
    const SceneObject object =
        target.isPart() ? SceneObject::Part(target.part) : SceneObject::Shape(target.model, target.shape);
    const Box3 box = object.ownBox();
    return (box.max - box.min) * glm::abs(object.realPlacement().scale);
}

/// For a first picture: a projection from above would only streak what stands.
static int usualMethod(const MaterialTarget &target)
{
    const Vec3 size = sizeOf(target);
    return size.z * 4 <= std::min(size.x, size.y) ? ParallelMethod : BoxMethod;
}

TextureDraft::TextureDraft(const MaterialTarget &surface, const DressedAlong &along)
    : m_firstFace(surface.face), m_target(surface), m_glass(surface, along)
{
    m_target.face = -1;
    if (const auto [part, model, shape, first] = surface; !surface.isPart()) {
        for (int face = 0, count = Qmi_GetPrimitiveListNum(model, shape); face < count; ++face)
            m_faceLooks.push_back(Qmi_GetFaceLook(model, shape, face));
        m_cameWithCoordinates = texture() >= 0 && Qmi_ChkShapeHoldTCoord(model, shape);
        m_inRoom = m_wall = wholeWall(SceneObject::Shape(model, shape).frame(), shape);
    }
    mapping.method = usualMethod(m_target);
    backUp();
    read();
    proposeSizeOf(m_file);
    m_laid = mapping;
}

TextureDraft::~TextureDraft()
{
    endBackup(!m_kept);
    if (!m_kept)
        dressWholeWall(m_wall, m_target.shape);
}

void TextureDraft::backUp()
{
    m_target.isPart() ? Qmi_BackupParts(m_target.part) : Qmi_BackupShape(m_target.model, m_target.shape);
}

void TextureDraft::endBackup(bool restore)
{
    m_target.isPart() ? Qmi_RestoreParts(restore) : Qmi_RestoreShape(restore);
}

void TextureDraft::show()
{
    const bool isWhereClicked = m_target.isFace() && m_target.face == m_firstFace;
    if (isWhereClicked)
        m_glass.follow();
    dressWholeWall(m_inRoom, m_target.shape);
    if (isWhereClicked)
        dressLike(m_target, m_glass.beside());
    RX_MAIN::RedrawAllPanes();
}

/// The shapes of a part may wear many, so only one that was laid here counts as the part's.
int TextureDraft::texture() const { return m_target.isPart() ? m_own : wornMaterial(m_target).texture; }

void TextureDraft::read()
{
    const int now = texture();
    m_file.clear();
    Qmi_GetTextureFilename(now, m_file);
    if (mapping.method == MappingPage::OwnCoordinates)
        mapping.method = usualMethod(m_target);
    if (TextureMapping stored; RX_MAIN::GetTextureInfoRotated(now, stored) >= 0) {
        mapping.method = stored.method % ByRealSize;
        mapping.direction = std::clamp(stored.direction, 0, 2);
        mapping.bySize = stored.method >= ByRealSize;
        (mapping.bySize ? mapping.width : mapping.across) = stored.a;
        (mapping.bySize ? mapping.height : mapping.down) = stored.b;
        Qmi_GetTextureOffset(now, mapping.offsetX, mapping.offsetY);
        mapping.shaded = stored.flags & TextureShaded;
        mapping.blackIsClear = stored.flags & TextureBlackIsClear;
        mapping.seal = stored.flags & TextureSeal;
        const double turns = stored.rotation / 90;
        mapping.quarterTurns = turns == 1 || turns == 2 || turns == 3 ? int(turns) : 0;
        mapping.reverse = stored.reverse & 3;
        proposeSizeOf(m_file);
        if (mayKeepCoordinates() && Qmi_ChkShapeHoldTCoord(m_target.model, m_target.shape))
            mapping.method = MappingPage::OwnCoordinates;
    }
    m_laid = mapping;
    readSurface(now);
}

void TextureDraft::measureBySize(bool bySize)
{
    proposeSizeOf(m_file);
    mapping.bySize = bySize;
}

/// Ready for who turns from repeat counts to sizes: that of the picture's own, or else the one that it now has.
void TextureDraft::proposeSizeOf(const QString &picture)
{
    if (mapping.bySize)
        return;
    const std::optional<QtbFile> file = picture.isEmpty() ? std::nullopt : OpenQTB(picture);
    if (TextureFileMapping own; file && GetTextureData(*file, own) >= 0 && own.realSize) {
        mapping.width = own.width;
        mapping.height = own.height;
        return;
    }
    const Vec3 size = sizeOf(m_target);
    const bool allRound = mapping.method != ParallelMethod;
    const double across = allRound ? std::max(size.x, size.y) : mapping.direction == 2 ? size.y : size.x;
    const double up = allRound || mapping.direction != 0 ? size.z : size.y;
    mapping.width = std::max(std::round(across / mapping.across), millimetresPerUnit());
    mapping.height = std::max(std::round(up / mapping.down), millimetresPerUnit());
}

void TextureDraft::readSurface(int texture)
{
    surface = {};
    TextureSurface stored;
    if (Color3 specular, emission; Qmi_GetTextureTransRefInfo(texture, stored) >= 0 &&
                                   Qmi_GetTextureSpecularEmission(texture, specular, emission, surface.highlight) >= 0)
        surface = {1 - stored.opacity, std::max(1.0, stored.refraction),
                   stored.mirror,      mean(specular),
                   surface.highlight,  mean(emission)};
    m_written = surface;
}

void TextureDraft::writeMapping(int texture)
{
    const MappingPage &page = m_laid = mapping;
    RX_MAIN::SetTextureInfoRotated(
        texture, {page.method + (page.bySize ? ByRealSize : 0), page.direction, page.bySize ? page.width : page.across,
                  page.bySize ? page.height : page.down,
                  page.shaded * TextureShaded + page.blackIsClear * TextureBlackIsClear + page.seal * TextureSeal,
                  page.reverse, page.quarterTurns * 90.0});
    Qmi_SetTextureOffset(texture, page.bySize ? page.offsetX : 0, page.bySize ? page.offsetY : 0);
}

/// A tinted highlight or glow keeps its tint until its own slider is moved.
void TextureDraft::writeSurface(int texture)
{
    Color3 specular, emission;
    double highlight = 0;
    Qmi_GetTextureSpecularEmission(texture, specular, emission, highlight);
    const auto level = [](const Color3 &now, double wanted) {
        return mean(now) == wanted ? now : Color3{wanted, wanted, wanted};
    };
    Qmi_SetTextureSpecularEmission(texture, level(specular, surface.brightness), level(emission, surface.emission),
                                   surface.highlight);
    Qmi_SetTextureTransRefInfo(
        texture, {surface.mirror > 0 ? 2 : 1, 1 - surface.transparency, surface.refraction, surface.mirror});
    UpdateQtmTextureExtendInfo(texture);
    m_written = surface;
}

/// The copy takes the place of the original with its coordinates.
int TextureDraft::ownTexture()
{
    if (m_own >= 0)
        return m_own;
    const auto [part, model, shape, face] = m_target;
    m_own = Qmi_CopyTexture(texture());
    if (m_target.isFace() && Qmi_GetPrimitiveTexture(model, shape, face) < 0) { // it showed that of the shape
        applyTexture(m_target, m_own);
        return m_own;
    }
    const bool held = Qmi_ChkShapeHoldTCoord(model, shape);
    m_target.isFace() ? Qmi_SetPrimitiveTexture(model, shape, face, m_own) : Qmi_SetShapeTexture(model, shape, m_own);
    if (held)
        Qmi_SetShapeHoldTCoord(model, shape);
    return m_own;
}

void TextureDraft::apply()
{
    if (mapping == m_laid && surface == m_written)
        return;
    if (mapping.method == MappingPage::OwnCoordinates && m_laid.method != mapping.method) {
        const SurfacePage wanted = surface;
        restore();
        surface = wanted;
    }
    if (texture() < 0)
        return;
    if (mapping != m_laid) {
        writeMapping(ownTexture());
        applyTexture(m_target, m_own);
    }
    if (surface != m_written)
        writeSurface(ownTexture());
    show();
}

void TextureDraft::chooseFace(int face)
{
    m_target.face = face;
    m_inRoom = face < 0 ? m_wall : sideInRoom(m_wall, m_target.shape, face);
    m_own = -1;
    read();
}

bool TextureDraft::setFile(const QString &path)
{
    const int made = RX_UTIL::CreateTextureFromFile(path);
    if (made < 0)
        return false;
    proposeSizeOf(path);
    if (TextureMapping own; Qmi_GetTextureInfo(made, own) >= 0 && own.flags & TextureBlackIsClear)
        mapping.blackIsClear = true; // the picture has holes
    writeMapping(made);
    if (!applyTexture(m_target, made)) {
        Qmi_DeleteTexture(made);
        return false;
    }
    m_own = made;
    m_file = path;
    readSurface(made);
    show();
    return true;
}

void TextureDraft::remove()
{
    removeTexture(m_target);
    chooseFace(m_target.face);
    show();
}

void TextureDraft::restore()
{
    if (!m_target.isFace()) {
        endBackup(true);
        backUp();
    } else if (const SurfaceLook &former = m_faceLooks[m_target.face]; former.texture != texture()) {
        applyColor(m_target, former.color);
        if (former.texture >= 0)
            applyTexture(m_target, former.texture);
    }
    chooseFace(m_target.face);
    show();
}
