#pragma once
// The camera and the scale of the orthographic panes as values, and the one way in which a command changes them:
//
//     changeView(QME_UNDO_VIEW_PERS, [&] { setCamera(other); });

#include "engine/views.h"
#include "main/core/undoinfo.h"

#include <functional>

/// A view together with its projection.
struct Camera {
    View view;
    bool parallel = false;
    Vec2 extent; // as Qmi_GetOwnExtent has it
    bool operator==(const Camera &) const = default;
};

inline const QString CurrentViewName = QStringLiteral("現在の視点");
inline const QString ViewChangeCaption = QStringLiteral("視点変更"); // of a step of undo

View currentView();
Camera cameraOf(ViewList list = CurrentView, int index = 0);
/// The perspective pane looks through it, whatever its name.
void setCamera(const Camera &camera);
/// Registered viewpoints are kept in the coordinates of the whole design, and given and taken in the current level's.
void setRegisteredCamera(int index, Camera camera);
View inCurrentLevel(const View &ofWholeDesign);

/// What all four panes look at.
struct PaneViews {
    Camera camera;
    Vec3 center{0, 0, 0};
    double unitFactor = 1000;
    bool operator==(const PaneViews &) const = default;

    static PaneViews now();
    void apply() const;
};

/// The line of sight through a pane pixel.
Ray rayAt(int pane, QPointF pixel);
/// The point of the scene under a pane pixel: on the nearest surface, else as far away as the camera's target. In an
/// orthographic pane it lies at the depth of the centre.
Vec3 pointUnder(int pane, QPointF pixel);

/// Runs the change as one step of undo and shows the result. Under a dialog it joins the dialog's step.
void changeView(UndoType type, const std::function<void()> &change, const QString &caption = ViewChangeCaption);
/// Makes a step of what has happened to the views since `before`; the history joins it to the looking around before.
void recordViewChange(UndoType type, const PaneViews &before, const QString &caption = ViewChangeCaption);
/// For changes of viewpoints and display: a step of its own, or part of the step that a dialog has open.
void asOneStep(UndoType type, const QString &caption, const std::function<void()> &change);
/// Draws the panes anew and tells those who show numbers of the view.
void showViewChange(UndoType type = QME_UNDO_VIEW_ALL);

/// Shows the selected object, or else all of the current level, in all panes, the perspective or the other three.
void fitViews(UndoType which = QME_UNDO_VIEW_ALL);
