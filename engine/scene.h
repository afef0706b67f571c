#pragma once
// The parts of the scene: tree, placement, display, layers, selection, attributes, extension blocks.

#include "engine/basics.h"
#include "engine/blocks.h"
#include "engine/options.h"
#include <QByteArray>
#include <QList>
#include <QPolygonF>
#include <QString>
#include <span>
#include <vector>

// Tree

/// Direct children, in the order in which they came; -1 beyond the last.
int Qmi_GetChildPartsNum(int part);
int Qmi_GetChildPartsIndex(int part, int i);
/// -1 for the root, which is part 0.
int Qmi_GetParentPartsIndex(int part);
/// Walk over all parts, depth first from the root; -1 behind the last. Walks may be nested.
int Qmi_GetTopPartsIndex();
int Qmi_GetNextPartsIndex(int part);
/// With the root.
int Qmi_GetPartsNum();
/// The highest index in use; lower ones may be free.
int Qmi_GetLastPartsIndex();
/// 0 when the part exists, else negative.
int Qmi_CheckPartsIndex(int part);
/// Appends an empty, shown, unlocked part and gives its index.
int Qmi_CreateChildParts(int parent);
/// Takes the part out with all below it, its lights, and the models that no other part uses. Not the root.
int Qmi_DeleteParts(int part);
/// Makes it the last child there. Its placement keeps its numbers, so it may stand elsewhere. Never below itself.
int Qmi_MoveParts(int part, int newParent);
/// A copy that shares nothing, as the last child of the same parent; gives its index.
int Qmi_CopyParts(int part, int mode = 2);
/// With `link`, what is pasted shares the models of the original.
int Qmi_CopyPartsToBuffer(int part, bool link);
/// Appends a copy with its old placement and gives its index; the buffer stays filled.
int Qmi_PastePartsFromBuffer(int target);
/// Whether there is a part to paste.
bool Qmi_CheckPartsBuffer();
/// Any text, kept exactly; names need not be unique.
QString Qmi_GetPartsName(int part);
int Qmi_SetPartsName(int part, const QString &name);
/// How many parts use the model.
int Qmi_GetParentPartsNum(int model);
/// 0 for a whole object, such as a door; 1 for a piece of one, whose parent is to be asked next.
int Qmi_IsTopParts(int part);

// Placement

/// In its parent, with exactly the numbers that were set. What a motion does comes on top.
int Qmi_GetPartsOffset(int part, Placement &placement);
int Qmi_SetPartsOffset(int part, const Placement &placement);
/// Around its shapes and all below it, hidden parts too. An empty part gives a point at its origin.
int Qmi_GetPartsBoundary(int part, BoxFrame frame, Box3 &box);
/// The same in its own coordinates, before its placement.
int Qmi_GetPartsDefBoundary(int part, Box3 &box);
/// That of the current part, in the coordinates of the views.
int Qmi_GetCurrentBoundary(Box3 &box);
/// Names the coordinates of the views on the level of a part, and gives the part back for such a name. They are its
/// own, but in real millimetres, whatever size it and the parts around it have.
constexpr int asLevel(int part) { return -2 - part; }
/// From the coordinates of one part into those of another, or of a level; directions come back as unit vectors.
int Qmi_TransferPoints(std::span<Vec3> points, int from, int to);
int Qmi_TransferPointsAndNormals(std::span<Vec3> points, std::span<Vec3> directions, int from, int to);
/// Turns it as a placement with these angles would, or back.
void Qmi_GetRotatedVector(const Vec3 &rotation, Vec3 &vector, bool inverse = false);

// Display and layers

/// 1 shown, 0 a hidden level, 2 left out in every mode; holds for all below. Not recorded. Setting (-1, -1) ends what
/// sensors have shown and hidden.
int Qmi_GetPartsDisp(int part, int &display);
int Qmi_SetPartsDisp(int part, int display);
/// A `HiddenLevelsMode`.
int Qmi_GetPartsDispMode();
int Qmi_SetPartsDispMode(int mode);
/// That mode for the scene that is written for the ray tracer.
int Qmi_SetCurrentDispMode(int mode);
enum VisibleGroup {
    GroupBuilding = 0, // doors, windows, stairs, lamps
    GroupEquipment = 1,
    GroupFurniture = 2,
    GroupSmallThings = 3,
    GroupOnCeilings = 4,
    GroupExterior = 5,
    GroupSymbols = 6,
};
int Qmi_GetPartsVisibleGroup(int part);
int Qmi_SetPartsVisibleGroup(int part, int group);
/// Whether it is listed in the floor tabs and the level menu.
bool Qmi_GetPartsLayerDispSW(int part);
int Qmi_SetPartsLayerDispSW(int part, bool listed);
/// The level that the views show, in real millimetres (`asLevel`). 0 when it changed, 1 when it was so, -2 no such
/// part.
int Qmi_SetCurrentParts(int part);
/// The part that receives new ones; above 0, a pick from the root meets only what lies in it.
int Qmi_SetAllocateLayer(int part);

// Selection and handles

/// Gives it frame and handles; -1 selects nothing, no shape either.
int Qmi_SelectParts(int part);
/// The handles shown now, as masks of axes: 1 X, 2 Y, 4 Z.
void Qmi_SetHandleControlSW(int move, int rotate, int scale);
/// Hides or shows all handles; the selection stays.
void Qmi_SetHandleSW(bool on);
/// Such masks, kept with the part and only stored: all 0 is a locked part, all 7 a free one.
int Qmi_GetPartsHandleControlSW(int part, int &move, int &rotate, int &scale);
int Qmi_SetPartsHandleControlSW(int part, int move, int rotate, int scale);
enum HandleKind { HandleBody = 0, HandleResize = 1, HandleTurn = 2, HandleMove = 3 };
struct HandleHit {
    int kind = HandleBody;
    int number = 0; // side and axis, ±1 to ±3
};
/// 0 when the ray hits the selection.
int Qmi_SelectHandle(const Ray &ray, HandleHit &hit);
struct HandleInfo {
    Box3 frame;
    Vec3 axes[3];
};
/// The selection's box before its scale, and its axes in the views. Negative without a selection.
int Qmi_GetHandleInfo(HandleInfo &info);
/// Brings the face of the handle `number` to the target while the opposite one stays, in steps when `step` is above 0.
/// `position` and `size` are those at the start of the drag.
void Qmi_RelocateBySize(const Vec3 &position, const Vec3 &size, const Vec3 &axis, const Box3 &frame, int number,
                        const Vec3 &target, double step, Vec3 &newPosition, Vec3 &newSize);
/// The side of the part's box that the ray meets first: 0 -Y, 1 +Y, 2 bottom, 3 top, 4 -X, 5 +X; -1 none.
int Qmi_GetSelectBoundary(int part, const Ray &ray);

// Attributes
struct AttributeText {
    QString name, productNumber, price, remarks;
    bool operator==(const AttributeText &) const = default;
};

/// Both give the model's record of catalogue texts and linked files: -1 it has none, -2 no such model.
int Qmi_GetAttributeIndex(int model);
int Qmi_GetModelAttributeIndex(int model);
/// An empty record that belongs to no model yet.
int Qmi_CreateAttribute();
/// Takes the place of the model's former record.
int Qmi_AddAttribute(int model, int attribute);
/// `counted`: in the totals of the parts list. Reading gives -1 for a record without texts.
int Qmi_GetAttribute(int attribute, AttributeText &text, bool &counted);
int Qmi_SetAttribute(int attribute, const AttributeText &text, bool counted);
/// Removes the texts; linked files stay.
int Qmi_DelAttributeInf(int attribute);
/// Negative when the record names no maker.
int Qmi_GetMakerAttribute(int attribute, QString &maker);
/// The paths of linked files; setting the index behind the last appends.
int Qmi_GetObjectNum(int attribute);
QString Qmi_GetObject(int attribute, int i);
int Qmi_SetObject(int attribute, int i, const QString &path);
/// Removes them all. A record that holds nothing else vanishes.
int Qmi_DelObejectInf(int attribute);
/// What the part brought along from a VRML file; -1 for none.
int Qmi_GetPartsAnchor(int part, QString &url, QString &description);
int Qmi_GetPartsInline(int part, QString &url, int &number);

// Work-parts id

/// What the floor plan and wizards mark their parts with; (-1, 0) for the user's own. Bits 0-15 of the id are the kind
/// (1 interior, 4 roof, 9 house), 16-23 the storey, 28 made by a wizard.
int Qmi_GetWorkPartsID(int part, int &id, int &flags);
int Qmi_SetWorkPartsID(int part, int id, int flags);
constexpr int HouseWorkId = 0x10000009;
constexpr int FittingFlag = 8; // a door or window
constexpr bool flagsTellRoom(int flags) { return flags >= 0x1000000; }

// Extension blocks

/// Bytes under a number (blocks.h), saved and copied with the part. An absent block is negative; an empty one is
/// absent.
int Qmi_GetPartsExtendBlockDataEx(int part, int id, QByteArray &data);
int Qmi_SetPartsExtendBlockDataEx(int part, int id, const QByteArray &data);
int Qmi_DeletePartsExtendBlockEx(int part, int id);
/// The same for the blocks in the head of the file that the part is saved to or came from. The two setters are one.
int Qmi_GetExtendBlockDataEx(int part, int id, QByteArray &data);
int Qmi_SetExtendBlockDataEx(int part, int id, const QByteArray &data);
int Qmi_SetPartsHeaderExtendBlockDataEx(int part, int id, const QByteArray &data);

// Definition record and plan symbols

/// 344 bytes for the floor plan, of which byte 341 is the unit; from a file without an engine.
int Qmi_GetPartsDefInfo(int part, QByteArray &record);
int Qmi_GetPartsDefInfo(const QString &path, QByteArray &record);
struct PlanSymbolElement {
    int kind = 0;
    QByteArray data;
    bool operator==(const PlanSymbolElement &) const = default;
};
/// The part's own drawing for the floor plan; mostly empty.
QList<PlanSymbolElement> Qmi_GetSymbolBlockHandleEx2(int part);
/// Its contours seen from above, with all below it, in its own coordinates.
QList<QPolygonF> Qmi_GetPartsOutline(int part);
