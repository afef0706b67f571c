#pragma once
#include <QApplication>
#include <QMainWindow>

/// The window over which a dialog opens. Right after another dialog has closed, none is active yet.
inline QWidget *dialogOwner()
{
    if (QWidget *modal = QApplication::activeModalWidget())
        return modal;
    for (QWidget *window : QApplication::topLevelWidgets())
        if (window->isVisible() && qobject_cast<QMainWindow *>(window))
            return window;
    return QApplication::activeWindow();
}
