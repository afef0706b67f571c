#pragma once
// A caption bar and borders in colours and pictures of the caller's choice, in the place of the desktop's frame:
// Only other programs of the suite call this: nothing here does.
//
//     const int frame = KVZFrameCreate(window);
//     KVZFrameSetColor(frame, FrameCaption, FrameActive, Qt::darkGreen);

#include <QColor>

class QEvent;
class QWidget;

enum FrameElement {
    FrameDefaults = 0, // of every element that has no look of its own
    FrameCaption,
    FrameTitle,
    FrameTitleShadow,
    FrameIcon,
    FrameLeft = 6,
    FrameTop,
    FrameRight,
    FrameBottom,
    FrameClose,
    FrameMinimise,
    FrameMaximise,
    FrameRestore,
    FrameElements = 20
};
/// A state without a look of its own has that of `FrameActive`.
enum FrameState { FrameActive, FrameInactive, FramePressed, FrameHot, FrameStates };
enum FrameFlag : unsigned { FrameSquareButtons = 2, FrameLayoutOnly = 8 };
enum FrameImageFlag : unsigned {
    FrameTextRight = 0x10,
    FrameTextBottom = 0x20,
    FrameTextCentred = 0x40,
    FrameTextMiddle = 0x80,
    FrameWithoutColour = 0x2000000
};

/// The frame's handle; 0 when the widget is no window. A frame ends with its window at the latest.
int KVZFrameCreate(QWidget *window);
int KVZFrameCreateEx(QWidget *window, unsigned flags);

// The following give -1 for a handle, an element or a state that doesn't exist, else 0.

int KVZFrameDelete(int frame);
int KVZFrameDraw(int frame);
/// An invalid colour hides a text.
int KVZFrameSetColor(int frame, int element, int state, const QColor &colour);
/// Gives the number of the image; -1 also when the file is no picture.
int KVZFrameLoadImage(int frame, const QString &path);
int KVZFrameSetImage(int frame, int element, int state, int image, unsigned flags);
/// Hands the frame an event, in the window's coordinates. Those of its own window reach it by themselves.
int KVZFrameProc(int frame, QEvent *event);
