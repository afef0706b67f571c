#pragma once
#include <QRegion>

class QWidget;

/// Tool windows reopen where they stood beside the main window's lower right corner, always within the screen.
/// The place is kept under the tool window's object name.
void restorePlace(QWidget &toolWindow, const QWidget &mainWindow);
void keepPlace(const QWidget &toolWindow, const QWidget &mainWindow);

/// Where a window of this size stands whose lower right corner is that far from the main window's.
QPoint placeOnScreen(QSize size, const QRect &mainWindow, QPoint offset, const QRect &screen);

/// Where the window covers least of the objects: where it stands, or in a corner of the room.
QPoint leastCovering(const QRect &window, const QRegion &objects, const QRect &room);
