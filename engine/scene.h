#pragma once
// The parts of the scene: tree, placement, display, layers, selection, attributes, extension blocks.

#include "engine/basics.h"
#include <QByteArray>
#include <QList>
#include <QPolygonF>
#include <QString>
#include <span>
#include <vector>

// --- Tree
int Qmi_GetChildPartsNum(int part);
int Qmi_GetChildPartsIndex(int part, int i);
int Qmi_GetParentPartsIndex(int part);
int Qmi_GetTopPartsIndex();
int Qmi_GetNextPartsIndex(int part);
int Qmi_GetPartsNum();
int Qmi_GetLastPartsIndex();
int Qmi_CheckPartsIndex(int part);
int Qmi_CreateChildParts(int parent);
int Qmi_DeleteParts(int part);
int Qmi_HideParts(int part);
std::vector<int> Qmi_GetDeletePartsBuffer();
bool Qmi_DoesContainParts(int part, const std::vector<int> &deleted);
int Qmi_MoveParts(int part, int newParent);
int Qmi_CopyParts(int part, int mode = 2);
int Qmi_CopyPartsToBuffer(int part, bool link);
int Qmi_CutPartsToBuffer(int part);
int Qmi_PastePartsFromBuffer(int target);
bool Qmi_CheckPartsBuffer();
QString Qmi_GetPartsName(int part);
int Qmi_SetPartsName(int part, const QString &name);
int Qmi_GetParentPartsNum(int model);
int Qmi_IsTopParts(int part);

// Placement
int Qmi_GetPartsOffset(int part, Placement &placement);
int Qmi_SetPartsOffset(int part, const Placement &placement);
int Qmi_GetPartsBoundary(int part, BoxFrame frame, Box3 &box);
int Qmi_GetPartsDefBoundary(int part, Box3 &box);
int Qmi_GetCurrentBoundary(Box3 &box);
int Qmi_TransferPoints(std::span<Vec3> points, int from, int to);
int Qmi_TransferPointsAndNormals(std::span<Vec3> points, std::span<Vec3> directions, int from, int to);
void Qmi_GetRotatedVector(const Vec3 &rotation, Vec3 &vector, bool inverse = false);

// Display and layers
int Qmi_GetPartsDisp(int part, int &display);
int Qmi_SetPartsDisp(int part, int display);
int Qmi_GetPartsDispMode();
int Qmi_SetPartsDispMode(int mode);
int Qmi_SetCurrentDispMode(int mode);
int Qmi_GetPartsVisibleGroup(int part);
int Qmi_SetPartsVisibleGroup(int part, int group);
bool Qmi_GetPartsLayerDispSW(int part);
int Qmi_SetPartsLayerDispSW(int part, bool listed);
int Qmi_SetCurrentParts(int part);
int Qmi_SetAllocateLayer(int part);

// Selection and handles
int Qmi_SelectParts(int part);
void Qmi_SetHandleControlSW(int move, int rotate, int scale);
void Qmi_SetHandleSW(bool on);
int Qmi_GetPartsHandleControlSW(int part, int &move, int &rotate, int &scale);
int Qmi_SetPartsHandleControlSW(int part, int move, int rotate, int scale);
struct HandleHit {
    int kind = 0, number = 0;
};
int Qmi_SelectHandle(const Ray &ray, HandleHit &hit);
struct HandleInfo {
    Box3 frame;
    Vec3 axes[3];
};
int Qmi_GetHandleInfo(HandleInfo &info);
void Qmi_RelocateBySize(const Vec3 &position, const Vec3 &size, const Vec3 &axis, const Box3 &frame, int number,
                        const Vec3 &target, double step, Vec3 &newPosition, Vec3 &newSize);
int Qmi_GetSelectBoundary(int part, const Ray &ray);

// Attributes
struct AttributeText {
    QString name, productNumber, price, remarks;
    bool operator==(const AttributeText &) const = default;
};

int Qmi_GetAttributeIndex(int model);
int Qmi_GetModelAttributeIndex(int model);
int Qmi_CreateAttribute();
int Qmi_AddAttribute(int model, int attribute);
int Qmi_GetAttribute(int attribute, AttributeText &text, bool &counted);
int Qmi_SetAttribute(int attribute, const AttributeText &text, bool counted);
int Qmi_DelAttributeInf(int attribute);
int Qmi_GetMakerAttribute(int attribute, QString &maker);
int Qmi_GetObjectNum(int attribute);
QString Qmi_GetObject(int attribute, int i);
int Qmi_SetObject(int attribute, int i, const QString &path);
int Qmi_DelObejectInf(int attribute);
int Qmi_GetPartsAnchor(int part, QString &url, QString &description);
int Qmi_GetPartsInline(int part, QString &url, int &number);

// Work-parts id
int Qmi_GetWorkPartsID(int part, int &id, int &flags);
int Qmi_SetWorkPartsID(int part, int id, int flags);

// Extension blocks
int Qmi_GetPartsExtendBlockEx(int part, int id, int &length);
int Qmi_GetPartsExtendBlockDataEx(int part, int id, QByteArray &data);
int Qmi_SetPartsExtendBlockDataEx(int part, int id, const QByteArray &data);
int Qmi_DeletePartsExtendBlockEx(int part, int id);
int Qmi_GetExtendBlockEx(int part, int id, int &length);
int Qmi_GetExtendBlockDataEx(int part, int id, QByteArray &data);
int Qmi_SetExtendBlockDataEx(int part, int id, const QByteArray &data);
int Qmi_SetPartsHeaderExtendBlockDataEx(int part, int id, const QByteArray &data);

// Definition record and plan symbols
int Qmi_GetPartsDefInfo(int part, QByteArray &record);
int Qmi_GetPartsDefInfo(const QString &path, QByteArray &record);
struct PlanSymbolElement {
    int kind = 0;
    QByteArray data;
    bool operator==(const PlanSymbolElement &) const = default;
};
QList<PlanSymbolElement> Qmi_GetSymbolBlockHandleEx2(int part);
QList<QPolygonF> Qmi_GetPartsOutline(int part);
