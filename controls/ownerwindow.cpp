/*
 * Makes the window whose number stands in the environment the dialog's transient parent, on X11
 * only; without a number the result is null.
 */
#include "controls/ownerwindow.h"

#include <QDialog>
#include <QGuiApplication>
#include <QWindow>

using namespace Qt::StringLiterals;

std::unique_ptr<QWindow> stayAboveOwner(QDialog &dialog)
{
    const WId id = qEnvironmentVariable("DOMIVA_OWNER_WINDOW").toULongLong();
    std::unique_ptr<QWindow> owner(id && QGuiApplication::platformName() == "xcb"_L1 ? QWindow::fromWinId(id)
                                                                                     : nullptr);
    if (owner) {
        // Creates the native window; before that windowHandle() may be null.
        dialog.winId();
        dialog.windowHandle()->setTransientParent(owner.get());
    }
    return owner;
}
