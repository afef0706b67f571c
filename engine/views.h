#pragma once
// Cameras, panes, drawing, picking, draw options, sections, grid, stereo, video.

#include "engine/basics.h"
#include "engine/options.h"
#include <QColor>
#include <QImage>
#include <QSize>
#include <QString>
#include <array>
#include <memory>
#include <optional>
#include <span>
#include <vector>

// Cameras
struct View {                              // by eye and direction
    Vec3 eye{0, 0, 0}, direction{0, 1, 0}; // unit vector from the eye to the target
    double fieldOfView = 60;               // degrees, across the width of the picture
    double bank = 0;                       // degrees, positive: the head leans to the right
    double distance = 10000;               // mm, eye to target
    QString name{};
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

/// The camera, and centre and scale of the orthographic panes, as at the start.
int Qmi_ViewInitialize();
/// Index 0 of the first list is the camera. From `ViewPaths` on, each list holds the keys of a path, of which key 0
/// names the path.
enum ViewList { CurrentView = 0, RegisteredViews = 1, ViewPaths = 2 };
/// Values come back as they were set.
int Qmi_GetView(int list, int index, View &view);
int Qmi_SetView(int list, int index, const View &view);
/// The same views by angles: from the front is direction -90, from the right 0.
int Qmi_GetView2(int list, int index, ViewAngles &view);
int Qmi_SetView2(int list, int index, const ViewAngles &view);
/// Appends a copy of the camera and gives its index.
int Qmi_CreateView(int list);
/// Later keys of a path move down; viewpoints keep their indices.
int Qmi_DeleteView(int list, int index);
struct ViewName {
    int index;
    QString name;
};
/// For `ViewPaths`, all paths with their list numbers.
std::vector<ViewName> Qmi_GetViewNames(int list);
enum ProjectionMode { PerspectiveView = 0, ParallelView = 1 };
int Qmi_GetProjectionMode(int list, int index);
int Qmi_SetProjectionMode(int list, int index, int mode);
/// The area in millimetres that a parallel view shows; height 0 follows from the picture.
int Qmi_GetViewExtent(int list, int index, double &width, double &height);
int Qmi_SetViewExtent(int list, int index, double width, double height);
enum ViewScope { WholeScene = 0, WholeLevel = 1, WholeSelection = 2 };
/// Fits it into the share `fill` of the picture, from the same direction.
void Qmi_ViewWholePerspective(int scope, double fill = 1.0);
/// The same for the orthographic panes.
void Qmi_ViewWholeOrthogonal(int scope);
/// The camera becomes `start` turned about the pivot, by the pixels that the pointer has gone since the press.
void Qmi_RotateViewAgainstSelection(const View &start, const Vec3 &pivot, double dx, double dy);
/// The same, until it looks at the pivot from these angles.
void Qmi_RotateViewAgainstSelection2(const View &start, const Vec3 &pivot, double elevation, double direction,
                                     double fieldOfView);
/// Shows the camera in the orthographic panes.
void Qmi_SetCameraMode(bool on);
/// Moves the eye by point - lastPoint within the plane of the pane.
void Qmi_MoveCamera(int pane, const Vec3 &point, const Vec3 &lastPoint);
/// The camera becomes `start` turned about the pane's line of sight.
void Qmi_RotateCamera(int pane, const View &start, double angle);
/// On while the camera keeps moving: pictures may be coarser.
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

/// Gives the pane its window, or none for drawing off screen, and the quality of the flags; -1200 for no such pane.
/// Flags: 0x100 × 1 to 5 smooth edges, 0x1000 × 1 to 3 shadows, 0x200000 shading by pixels.
int Qmi_InitDrawEx(int pane, DrawTarget *target, unsigned flags, int library);
/// Always 1: whatever is asked for, pictures are drawn by rays.
int Qmi_GetGraphicLibrary();
/// In pane pixels; empty when there is no such pane.
QSize Qmi_GetScreenSize(int pane);
/// Less than 1 counts as 1.
int Qmi_SetScreenSize(int pane, int width, int height);
/// Draws: off screen sharp, for a window like Qmi_Redraw, and tells it to repaint.
/// Gives the number of motions that still run; negative without a draw area.
int Qmi_Draw(int pane);
/// For the paint event. After a change it shows a quick picture, and has the window repainted when another thread has
/// drawn the sharp one.
void Qmi_Redraw(int pane);
/// The pane's picture as a bitmap of 24 bits, or with the path "<clipboard>" onto the clipboard.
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
/// The same of pane 3 for a small picture that is kept: blinds, fences and lattices have bars thinner than its pixels.
/// Takes several times as long.
QImage Qmi_RenderThumbnail(const QSize &size, const PictureOptions &options = {});

// Orthographic panes

/// The millimetres that 100 pixels show; 0 and less are refused.
double Qmi_GetUnitFactor();
void Qmi_SetUnitFactor(double mm);
/// The point in the middle of all three.
Vec3 Qmi_GetTheCenter();
void Qmi_SetTheCenter(const Vec3 &center);
/// Pane 0 shows the back, pane 1 the left side.
void Qmi_SetOtherSideViewFlag(int pane, bool otherSide);

// Pane coordinates
struct PanePoint {
    Vec3 point;
    Ray ray;
};
/// The point under a pixel, in front of everything, and the line of sight through it.
int Qmi_GetVirtualCoordinates(int pane, double x, double y, PanePoint &result);
/// The pixel of a point, also outside the pane; false behind the eye.
bool Qmi_GetPosInWindow(int pane, const Vec3 &point, double &x, double &y);
/// The area in millimetres that an orthographic pane shows.
int Qmi_GetVirtualWindowSize(int pane, double &width, double &height);

// Picking
struct PickHit {
    int part = -1, model = -1, shape = -1, face = -1;
    double distance = 0;                  // mm from the ray's origin
    Vec3 point{0, 0, 0}, normal{0, 0, 0}; // the unit normal of the face, on the side that the ray comes from
    Vec2 texture{};                       // place in the texture's picture: 0, 0 lower left, 1, 1 upper right, repeated
};

/// What the pane would draw of the part along the ray: one hit for each shape, nearest first.
std::vector<PickHit> Qmi_Select(int part, const Ray &ray, int pane = 3);

/// The lines of a shape that the pane would show if nothing covered it: corners, rims, and the outline of round sides.
struct ShownEdge {
    Vec3 from, to;
};
std::vector<ShownEdge> Qmi_GetShownEdges(int pane, int part, int shape);
/// A short piece of a shape's line.
struct LinePiece {
    int part = -1, shape = -1;
    ShownEdge line;
};
/// What is covered is pale, unless walls or roofs hide it altogether.
enum class LineInk { None, Pale, Full };
/// How an orthographic pane draws each piece.
std::vector<LineInk> Qmi_GetLineInk(int pane, std::span<const LinePiece> pieces);

// Draw options

/// Options are those of `DrawOption`; others are kept without effect.
int Qmi_GetDrawOption(int option);
void Qmi_SetDrawOption(int option, int value);

// Display modes

/// 0 plain colours, else shaded. Display modes hold for all panes and outlive the scene.
int Qmi_GetShadingMode();
void Qmi_SetShadingMode(int mode);
/// Whether textures are shown.
void Qmi_SetTextureMode(bool on);
/// Edges over the shaded picture.
bool Qmi_GetOutlineFlag();
void Qmi_SetOutlineFlag(bool on);
/// All materials white.
bool Qmi_GetWhiteModelFlag();
void Qmi_SetWhiteModelFlag(bool on);
/// Textures are lit whatever their mapping says.
void Qmi_SetForceModulation(bool on);
/// How deep below the current part parts are drawn.
int Qmi_GetPartsDrawDepth();
void Qmi_SetPartsDrawDepth(int depth);
/// Whether the following types count.
bool Qmi_GetPartsDrawTypeEnabled();
void Qmi_SetPartsDrawTypeEnabled(bool on);
/// A `PartsDrawType`, or above 0 the index of a colour, for the part and all below it. Not saved.
int Qmi_GetPartsDrawType(int part, int &type);
int Qmi_SetPartsDrawType(int part, int type);
/// This pane alone neither draws nor picks these parts and what lies below them; until the next scene.
void Qmi_SetPartsLeftOut(int pane, const std::vector<int> &parts);
/// The same for parts that the pane shows as it shows hidden levels.
void Qmi_SetPartsShownAsLevels(int pane, const std::vector<int> &parts);
bool Qmi_IsShownAsLevel(int pane, int part);
/// In a plan walls are cut so many mm above their foot; doors and windows reach across it.
constexpr double PlanEyeHeight = 1500;
/// In pane 2, what lies above this height in mm covers no edges, so that furniture shows below lamps and wall
/// cupboards; until the next scene. Walls are cut there in any case.
void Qmi_SetPlanHeight(std::optional<double> height);
/// In pane 2, what lies no higher than this in mm is as pale as if a floor covered it, wherever that ends; until the
/// next scene.
void Qmi_SetPlanFloor(std::optional<double> height);
/// In pane 2, roofs and ceilings are pale and cover nothing, whatever is chosen for them; until the next scene.
void Qmi_SetPlanShowsRooms(bool on);
/// In elevations walls and roofs, with their doors and windows, cover all that is behind them; else its lines are pale.
void Qmi_SetHousesHide(bool hide);

// Section views

/// 0 nothing is cut; 1 the perspective shows only what lies between two distances from the eye.
int Qmi_GetClippingMode();
void Qmi_SetClippingMode(int mode);
/// Both switch to mode 1. A far distance that is not beyond the near one is no limit.
void Qmi_SetFixedNearClip(double distance);
void Qmi_SetFixedFarClip(double distance);
/// The distances of that mode.
double Qmi_GetNearClip(int mode);
double Qmi_GetFarClip(int mode);

// Grid and axes

/// The colours of the X, Y and Z axes wherever they are told apart.
constexpr QRgb AxisColours[] = {0xffe0524d, 0xff3fa34d, 0xff2f74d5};
/// `GridBits`.
int Qmi_GetGridMode();
void Qmi_SetGridMode(int bits);
/// 0 or less draws no grid.
double Qmi_GetGridInterval();
void Qmi_SetGridInterval(double interval);
/// Every coordinate to the nearest multiple.
Vec3 Qmi_AdjustToGrid(const Vec3 &point, double interval);
/// Of the lines in the orthographic panes.
QColor Qmi_GetOrthoForeColor();
void Qmi_SetOrthoForeColor(const QColor &color);

// Stereo

/// Sub-view 0 is the ordinary picture, 1 the left eye's, 2 the right eye's.
void Qmi_SetSubViewVisible(int pane, int subView, bool visible);
/// The ordinary picture may be as one eye sees it; those of the eyes lie in the halves of the pane, squeezed or cut.
enum SubViewOption { NoEye = 0, LeftHalf = 1, RightHalf = 2, Squeezed = 4, RightEye = 33, LeftEye = 34 };
void Qmi_SetSubViewOption(int pane, int subView, int option);
struct StereoFile {
    QString right, left, rightThumbnail, leftThumbnail, maker, product;
    int quality = 95;
};
/// Both pictures in one JPEG file; a failure leaves none.
int Qmi_ConvertToMPFStereo(const QString &path, const StereoFile &pictures);

// Video

/// Both give a handle, negative when the file can't be begun.
int Qmi_BeginAVIRecording(const QString &file, int width, int height, int fps);
int Qmi_BeginWMVRecording(const QString &file, int width, int height, int fps, const QString &profile);
/// Closes the file; a negative or closed handle is harmless.
int Qmi_EndAVIRecording(int handle);
int Qmi_EndWMVRecording(int handle);
