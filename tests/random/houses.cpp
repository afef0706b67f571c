/*
 * Replaces the present design with a drawn house or with rooms from the library. beginWithHouse
 * empties the document, chooses the kind by the number and sets the layer mode before anything is
 * built. Only at the end does it announce the new document and mark it as saved, so that a round
 * doesn't begin with unsaved work.
 */
#include "tests/random/houses.h"

#include "engine/files.h"
#include "engine/shapes.h"
#include "main/commands/document.h"
#include "main/core/changes.h"
#include "main/core/sceneobject.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "platform/folders.h"
#include "platform/library.h"
#include "platform/usersettings.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace
{

SceneObject draw(int part, ShapeKind kind, const Vec3 &position, const Vec3 &size, double turn = 0)
{
    // The first shape of a part creates its model, and later ones share it.
    int model = Qmi_GetPartsModelIndex(part);
    if (model < 0)
        Qmi_AddModel(part, model = Qmi_CreateModel());
    const SceneObject shape = SceneObject::Shape(model, Qmi_CreateShape(model, kind));
    shape.setPlacement({position, {0, 0, turn}, size});
    return shape;
}

/// Two storeys and a roof, with a partition each; all in one part, or each in a layer with a tab.
void drawHouse(bool layers)
{
    const auto layer = [&](const QString &name, double height) {
        if (!layers)
            return 0;
        const int part = Qmi_CreateChildParts(0);
        Qmi_SetPartsName(part, name);
        Qmi_SetPartsLayerDispSW(part, true);
        Qmi_SetPartsOffset(part, {.position = {0, 0, height}});
        return part;
    };
    for (const int storey : {0, 1}) {
        // The height goes into the shapes or into the layer's offset, never both: the upper storey
        // would otherwise stand at 5400 instead of 2700.
        const double height = 2700 * storey, z = layers ? 0 : height;
        const int part = layer(u"%1階"_s.arg(storey + 1), height);
        draw(part, ShapeKind::Box, {0, 0, z}, {9100, 7280, 100});
        // The long walls reach 60 past the floor at each end (9100 + 120 = 9220), and the side
        // walls fit between them (7280 - 120 = 7160).
        for (const int side : {-1, 1}) {
            draw(part, ShapeKind::Wall, {0, side * 3640, z}, {9220, 120, 2700});
            draw(part, ShapeKind::Wall, {side * 4550, 0, z}, {7160, 120, 2700}, 90);
        }
        draw(part, ShapeKind::Wall, {500.0 * storey, 0, z}, {7160, 120, 2700}, 90);
    }
    draw(layer(u"屋根"_s, 5400), ShapeKind::Roof, {0, 0, layers ? 0 : 5400}, {10000, 8000, 1800});
}

void placeReadyRooms(int number)
{
    const QFileInfoList rooms =
        QDir(libraryFolder() + u"/PARTS/Kagu/17部屋"_s).entryInfoList({u"*.q3d"_s}, QDir::Files, QDir::Name);
    double x = 0;
    // The index wraps around: of two rooms, number 1 takes 1, 0 and 1. An empty folder leaves the
    // design empty.
    for (int i = 0; i < 3 && !rooms.isEmpty(); ++i) {
        const SceneObject room = SceneObject::Part(Qmi_LoadFile(0, rooms[(number + i) % rooms.size()].filePath()));
        const Box3 box = room.ownBox();
        // Sets the rooms side by side: with x at 1000, a box from -100 to 300 is moved by 1100,
        // and the next room begins at 1400.
        room.setPlacement({.position = {x - box.min.x, 0, 0}});
        x += box.max.x - box.min.x;
    }
}

} // namespace

QString beginWithHouse(int number)
{
    FileNew();
    // Number 7 gives kind 1, the house in storeys; 8 gives kind 2, ready rooms from the third on.
    const int kind = number % 3;
    setSetting("Environment", "PartsLayerMode", kind == 1 ? FloorLayers : PartsLayers);
    emit events().settingsChanged();
    kind < 2 ? drawHouse(kind == 1) : placeReadyRooms(number / 3);
    emit events().documentReplaced();
    markDocumentSaved();
    return kind == 0 ? u"a drawn house"_s : kind == 1 ? u"a house drawn in storeys"_s : u"ready rooms"_s;
}
