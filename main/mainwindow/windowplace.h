#pragma once
// The main window comes back where it was left, and always where it can be reached.

#include <QRect>

class QWidget;

void restoreWindowPlacement(QWidget &window);
/// A maximised or minimised window stores the rectangle that it has when it is neither.
void Mai_SaveWindowPlacement(const QWidget &window);

/// The window made as small and moved as far as it takes to lie on the screen.
QRect keptOnScreen(QRect window, const QRect &screen);
