/*
 * Brings part files into the scene by way of a cache of read files, and carries things that belong
 * to a part into it and out again. loadPart picks a reader by the kind of file, then names the new
 * part and marks fittings. takeCompany hangs the company below the part and tags each member with
 * a block; setCompanyFree finds its members by that tag alone, so both must agree on the block's
 * number and values.
 */
#include "main/furnishing/partfile.h"

#include "engine/blocks.h"
#include "engine/copies.h"
#include "engine/data/drawmesh.h"
#include "engine/loadsave.h"
#include "engine/shapes.h"
#include "formats/filekinds.h"
#include "main/commands/imports.h"
#include "main/core/coordinates.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/core/sceneobject.h"
#include "main/foundation/events.h"
#include "main/palette/libraryfolders.h"
#include "main/parts/clipboard.h"

#include <QCache>
#include <QDateTime>
#include <QFileInfo>

namespace
{
constexpr int CompanyBlock = 337; // of a part (docs/hostutil.md)
const QByteArray Thing = "1", Drawn = "2";
constexpr int KeptKilobytes = 16 * 1024; // as the files have them, compressed

struct ReadFile {
    QDateTime changed;
    qint64 size;
    SceneFile content;
};

/// A textured shape keeps its mesh and hands it to its copies, if it has one by then.
void makeMeshes(const SceneData &scene)
{
    for (int model = scene.models.next(0); model >= 0; model = scene.models.next(model + 1))
        for (const auto &shape : scene.models.get(model)->shapes)
            engine::drawMesh(*shape);
}

int readPart(int parent, const QString &path)
{
    static QCache<QString, ReadFile> kept(KeptKilobytes);
    const QFileInfo info(path);
    // A file whose time or size has changed is read anew, and the insert below replaces the entry
    // under the same path.
    if (const ReadFile *known = kept[path];
        known && known->changed == info.lastModified() && known->size == info.size())
        return takePartFile(parent, known->content, path);
    SceneFile content;
    if (const int code = readModelFile(path, content); code < 0)
        return code;
    // Has to come before the content is copied, since a copy gets the mesh only when it is there.
    makeMeshes(content.scene);
    // The cache owns the entry and may drop it at once when it costs too much, so the local
    // content is used below. A file of 300 bytes costs 1, one of 5000 costs 5.
    kept.insert(path, new ReadFile{info.lastModified(), info.size(), content}, 1 + info.size() / 1024);
    return takePartFile(parent, std::move(content), path);
}

/// It stays where it is.
void moveTo(int part, int parent)
{
    const SceneObject object = SceneObject::Part(part);
    // Worked out before the move, while frame() still means the old surroundings.
    const Placement there = placementIn(object.placement(), object.frame(), parent);
    Qmi_MoveParts(part, parent);
    object.setPlacement(there);
}

int modelOf(int part)
{
    if (Qmi_GetPartsModelIndex(part) < 0)
        Qmi_AddModel(part, Qmi_CreateModel());
    return Qmi_GetPartsModelIndex(part);
}

/// A file holds parts alone: what was drawn by itself gets one there.
int wrapped(const SceneObject &shape)
{
    const int part = Qmi_CreateChildParts(shape.frame());
    Qmi_CopierOf(shape.model, shape.shape)(modelOf(part));
    return part;
}

void unwrap(int part)
{
    const int parent = Qmi_GetParentPartsIndex(part), from = modelOf(part), to = modelOf(parent);
    const SceneObject shape = SceneObject::Shape(to, Qmi_CopierOf(from, 0)(to));
    // Read while the wrapping part still exists, since the shape's placement is relative to it.
    // Index 0 will do, as wrapped() puts a single shape into its part.
    shape.setPlacement(placementIn(SceneObject::Shape(from, 0).placement(), part, parent));
    Qmi_DeleteParts(part);
}
} // namespace

int Furnishing::loadPart(int parent, const QString &file)
{
    const int part = (fileKind(file) == FileDxf ? readDrawing : readPart)(parent, file);
    if (part < 0)
        return part;
    Qmi_SetPartsName(part, QFileInfo(file).completeBaseName());
    const PartsCategory category = Pal_GetPartsCategory(QFileInfo(file).path());
    // A part from any other folder still counts when it carries the fitting flag itself.
    if (category == PartsCategory::Door || category == PartsCategory::Window || isFitting(part))
        markAsFitting(part);
    return part;
}

void Furnishing::takeCompany(int part)
{
    for (const SceneObject &member : Clipboard::companyOf(SceneObject::Part(part))) {
        const int there = member.isShape() ? wrapped(member) : member.part;
        moveTo(there, part);
        Qmi_SetPartsExtendBlockDataEx(there, CompanyBlock, member.isShape() ? Drawn : Thing);
    }
}

void Furnishing::setCompanyFree(int part)
{
    for (const int member : childrenOf(part)) {
        const QByteArray kind = ReadPartsExtendBlock(member, CompanyBlock);
        // Without the tag it is one of the part's own children and stays.
        if (kind.isEmpty())
            continue;
        Qmi_DeletePartsExtendBlockEx(member, CompanyBlock);
        moveTo(member, Qmi_GetParentPartsIndex(part));
        if (kind == Drawn)
            unwrap(member);
        else
            emit events().partAdded(member);
    }
}
