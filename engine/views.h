#pragma once
// Cameras, panes, drawing, picking, draw options, sections, diagrams, grid, stereo, video.

#include "engine/basics.h"
#include <QColor>
#include <QImage>
#include <QLineF>
#include <QRect>
#include <QSize>
#include <QString>
#include <array>
#include <memory>
#include <optional>
#include <vector>

// Cameras
struct View {                              // by eye and direction
    Vec3 eye{0, 0, 0}, direction{0, 1, 0}; // unit vector from the eye to the target
    double fieldOfView = 60;               // degrees, across the width of the picture
    double bank = 0;                       // degrees, positive: the head leans to the right
    double distance = 10000;               // mm, eye to target
    QString name;
    double heading = -90; // direction angle that tells which way is up when looking straight up or down
    bool operator==(const View &) const = default;
};
struct ViewAngles {                      // by angles around the target
    double elevation = 0, direction = 0; // degrees, where the eye lies as seen from the target
    Vec3 target{0, 0, 0};
    double fieldOfView = 60, bank = 0, distance = 10000;
    QString name;
    bool operator==(const ViewAngles &) const = default;
};

int Qmi_ViewInitialize();
int Qmi_GetView(int list, int index, View &view);
int Qmi_SetView(int list, int index, const View &view);
int Qmi_GetView2(int list, int index, ViewAngles &view);
int Qmi_SetView2(int list, int index, const ViewAngles &view);
int Qmi_CreateView(int list);
int Qmi_DeleteView(int list, int index);
struct ViewName {
    int index;
    QString name;
};
std::vector<ViewName> Qmi_GetViewNames(int kind);
int Qmi_GetProjectionMode(int list, int index);
int Qmi_SetProjectionMode(int list, int index, int mode);
int Qmi_GetViewExtent(int list, int index, double &width, double &height);
int Qmi_SetViewExtent(int list, int index, double width, double height);
void Qmi_ViewWholePerspective(int scope, double fill = 1.0);
void Qmi_ViewWholeOrthogonal(int scope);
void Qmi_RotateViewAgainstSelection(const View &start, const Vec3 &pivot, double dx, double dy);
void Qmi_RotateViewAgainstSelection2(const View &start, const Vec3 &pivot, double elevation, double direction,
                                     double fieldOfView);
void Qmi_SetCameraMode(bool on);
void Qmi_MoveCamera(int pane, const Vec3 &point, const Vec3 &lastPoint);
void Qmi_RotateCamera(int pane, const View &start, double angle);
void Qmi_SetDragMode(bool on);

// Panes
enum GraphicLibrary { OpenGL = 1, DirectX = 2, DirectX9c = 3, OpenGL4 = 4 };
class DrawTarget
{ // a window that shows a pane: the pane's widget
public:
    virtual ~DrawTarget() = default;
    virtual double devicePixelRatio() const = 0;
    virtual void repaint() = 0;                          // leads to a paint event, which calls Qmi_Redraw
    virtual void showPicture(const QImage &picture) = 0; // called by Qmi_Redraw

private:
    friend int Qmi_InitDrawEx(int pane, DrawTarget *target, unsigned flags, int library);
    const std::shared_ptr<DrawTarget *const> m_self = std::make_shared<DrawTarget *const>(this); // lets go by itself
};

int Qmi_InitDrawEx(int pane, DrawTarget *target, unsigned flags, int library);
int Qmi_GetGraphicLibrary();
int Qmi_SetClippingVolume(const std::array<QSize, 4> &sizes);
/// In pane pixels; empty when there is no such pane.
QSize Qmi_GetScreenSize(int pane);
int Qmi_SetScreenSize(int pane, int width, int height);
/// Moves the running motions on and draws: off screen sharp, for a window like Qmi_Redraw, and tells it to repaint.
/// Gives the number of motions that still run; negative without a draw area.
int Qmi_Draw(int pane);
/// For the paint event. After a change it shows a quick picture, and has the window repainted when another thread has
/// drawn the sharp one.
void Qmi_Redraw(int pane);
int Qmi_OutputRenderingImageToFile(int pane, const QString &path);
/// Whether the pane's last drawing was the sharp one.
bool Qmi_IsPictureSharp(int pane);
/// Draws the pane as it is now, sharp, however long that takes.
void Qmi_FinishPicture(int pane);
/// The pane's last drawing; a quick one is finished first. Null when there is none.
QImage Qmi_GetRenderingImage(int pane);
struct PictureOptions {
    bool transparent = false; // no background
    bool grid = false;        // grid and axes as the grid mode says
};
/// What the pane would show at this size, in the best quality and without symbols. The pane itself stays as it is
/// and needs no draw area. Null when there is not enough memory.
QImage Qmi_RenderPicture(int pane, const QSize &size, const PictureOptions &options = {});

// Orthographic panes
double Qmi_GetUnitFactor();
void Qmi_SetUnitFactor(double mm);
Vec3 Qmi_GetTheCenter();
void Qmi_SetTheCenter(const Vec3 &center);
void Qmi_SetOtherSideViewFlag(int pane, bool otherSide);

// Pane coordinates
struct PanePoint {
    Vec3 point;
    Ray ray;
};
int Qmi_GetVirtualCoordinates(int pane, double x, double y, PanePoint &result);
bool Qmi_GetPosInWindow(int pane, const Vec3 &point, double &x, double &y);
int Qmi_GetVirtualWindowSize(int pane, double &width, double &height);

// Picking
struct PickHit {
    int part = -1, model = -1, shape = -1, face = -1;
    double distance = 0;                  // mm from the ray's origin
    Vec3 point{0, 0, 0}, normal{0, 0, 0}; // the unit normal of the face, on the side that the ray comes from
    Vec2 texture{};                       // place in the texture's picture: 0, 0 lower left, 1, 1 upper right, repeated
};

std::vector<PickHit> Qmi_Select(int part, const Ray &ray, int pane = 3);
int Qmi_SelectWithout(int without, const Ray &ray, PickHit &hit, int pane = 3);

// Draw options
int Qmi_GetDrawOption(int option);
void Qmi_SetDrawOption(int option, int value);

// Display modes
int Qmi_GetShadingMode();
void Qmi_SetShadingMode(int mode);
bool Qmi_GetTextureMode();
void Qmi_SetTextureMode(bool on);
bool Qmi_GetOutlineFlag();
void Qmi_SetOutlineFlag(bool on);
bool Qmi_GetWhiteModelFlag();
void Qmi_SetWhiteModelFlag(bool on);
void Qmi_SetForceModulation(bool on);
int Qmi_GetLevelOfDetail();
void Qmi_SetLevelOfDetail(int value);
void Qmi_UseDrawFactor(int value);
int Qmi_GetPartsDrawDepth();
void Qmi_SetPartsDrawDepth(int depth);
bool Qmi_GetPartsDrawTypeEnabled();
void Qmi_SetPartsDrawTypeEnabled(bool on);
int Qmi_GetPartsDrawType(int part, int &type);
int Qmi_SetPartsDrawType(int part, int type);
/// This pane alone neither draws nor picks these parts and what lies below them; until the next scene.
void Qmi_SetPartsLeftOut(int pane, const std::vector<int> &parts);
/// In pane 2, what lies above this height in mm covers no edges, so that doors and windows show in a storey's plan;
/// until the next scene.
void Qmi_SetPlanHeight(std::optional<double> height);

// Section views
int Qmi_GetClippingMode();
void Qmi_SetClippingMode(int mode);
void Qmi_SetFixedNearClip(double distance);
void Qmi_SetFixedFarClip(double distance);
double Qmi_GetNearClip(int mode);
double Qmi_GetFarClip(int mode);

// Diagrams
void Qmi_CreateDiagram(int pane, int number);
void Qmi_AddLineToDiagram(int pane, int number, const QLineF &line, const QColor &colour);
void Qmi_SetDiagramVisible(int pane, int number, bool visible);
void Qmi_DeleteDiagram(int pane, int number);

// Grid and axes
/// The colours of the X, Y and Z axes wherever they are told apart.
constexpr QRgb AxisColours[] = {0xffe0524d, 0xff3fa34d, 0xff2f74d5};
int Qmi_GetGridMode();
void Qmi_SetGridMode(int bits);
double Qmi_GetGridInterval();
void Qmi_SetGridInterval(double interval);
Vec3 Qmi_AdjustToGrid(const Vec3 &point, double interval);
void Qmi_SetBaseSize(double size);
void Qmi_SetBaseSizeMode(int mode);
QColor Qmi_GetGridColor();
QColor Qmi_GetAxisColor();
QColor Qmi_GetOrthoForeColor();
void Qmi_SetGridColor(const QColor &color);
void Qmi_SetAxisColor(const QColor &color);
void Qmi_SetOrthoForeColor(const QColor &color);

// Stereo
void Qmi_SetSubViewVisible(int pane, int subView, bool visible);
void Qmi_SetSubViewExtent(int pane, int subView, const QRect &area);
void Qmi_SetSubViewOption(int pane, int subView, int option);
struct StereoFile {
    QString right, left, rightThumbnail, leftThumbnail, maker, product;
    int quality = 95;
};
int Qmi_ConvertToMPFStereo(const QString &path, const StereoFile &pictures);

// Video
int Qmi_BeginAVIRecording(const QString &file, int width, int height, int fps);
int Qmi_BeginWMVRecording(const QString &file, int width, int height, int fps, const QString &profile);
int Qmi_WriteViewToAVIStream(int handle, int pane, int frame);
int Qmi_EndAVIRecording(int handle);
int Qmi_WriteViewToWMVStream(int handle, int pane, int frame);
int Qmi_EndWMVRecording(int handle);
