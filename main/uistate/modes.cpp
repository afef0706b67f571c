#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/statusbar.h"
#include "main/uistate/uictl.h"

void RX_UICTL::ChangeMode(MainMode mode) { emit events().modeChanged(std::exchange(g_MainMode, mode)); }

void RX_UICTL::ShowStatusMessage(const QString &text)
{
    if (MainWindow *window = MainWindow::instance())
        window->status().setText(StatusPanel::Message, text);
}
