#pragma once
// Pictures of the six views for files, prints and the clipboard. They show all that the pane shows, whatever the
// size, but no handles, camera or ground grid, and are drawn on another thread.
//
//     const PictureSnapshot snapshot = snapshotOf(outputView(entry), size);
//     QImage picture;
//     if (runWithProgress(owner, text, [&](const Job &job) { picture = job.render(snapshot); })) …

#include "engine/snapshot.h"
#include "main/mainwindow/layouts.h"
#include "platform/files.h"

class QWidget;

/// The menus list perspective, top and the four elevations.
PaneSideView outputView(int entry);
/// Of the pane; 320 × 240 for one without room.
QSize paneSize(int pane);
/// The same in the screen's own pixels, for pictures that are to be as sharp as the pane.
QSize panePixels(int pane);
/// Ends what the user was doing in the panes.
void prepareForOutput();

enum class Ink { AsOnScreen, ForPaper };
/// On paper, plans and elevations are black on white over a very pale grid, and an elevation shows the house from
/// outside. Elsewhere they are as the panes show them.
PictureSnapshot snapshotOf(PaneSideView view, QSize size, Ink ink = Ink::AsOnScreen);
/// A plan or an elevation on paper that shows so many real mm: in its middle the house, or where that has no room, what
/// is in the middle of the pane.
PictureSnapshot drawingOf(PaneSideView view, QSizeF real, QSize size);
/// The real mm that a plan or an elevation shows, without the empty room around the house.
QSizeF shownMillimetres(int pane);

struct Job {
    std::stop_token stop;
    std::function<void(double done)> progress;

    /// Takes the progress from `from` to `to`. Null when it was cancelled, or memory is short.
    QImage render(const PictureSnapshot &snapshot, double from = 0, double to = 1) const;
};
/// Does the work on another thread, where it must leave the engine alone. The windows are painted meanwhile, and take
/// no input; when it lasts, a window shows the progress. False when the user cancelled there.
bool runWithProgress(QWidget *owner, const QString &text, const std::function<void(const Job &)> &work);
/// For work that is one picture. Empty when cancelled, a null picture when it failed.
std::optional<QImage> renderWithProgress(QWidget *owner, const QString &text, const PictureSnapshot &snapshot);

/// The design's name without folder and ending, or "無題".
QString documentTitle();
/// The same with the name of the plan or elevation, as in "家_正面図": one view's file doesn't replace another's.
QString viewTitle(int entry);
/// Where pictures were saved last, else the user's pictures or documents.
QString imageFolder();
/// Why a picture of so many bytes was not written there.
QString writeFault(WriteResult result, const QString &path, qsizetype bytes);
/// The content of a ".bmp", ".jpg" or ".png" file; empty for other endings and on failure.
QByteArray encodePicture(const QImage &picture, const QString &path);
