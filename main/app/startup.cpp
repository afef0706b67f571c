#include "main/app/startup.h"

#include "engine/session.h"
#include "main/app/handover.h"
#include "main/commands/document.h"
#include "main/core/exchangeinfo.h"
#include "main/core/startsettings.h"
#include "main/foundation/events.h"
#include "main/foundation/product.h"
#include "main/foundation/startlog.h"
#include "main/foundation/usersettings.h"
#include "main/foundation/workfolder.h"
#include "main/mainwindow/layouts.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/mainwindow/windowplace.h"
#include "main/uistate/uictl.h"
#include "platform/library.h"
#include "platform/log.h"
#include "platform/settings.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace
{

void setSearchPaths()
{
    Qmi_ClearSearchPath(0);
    Qmi_SetSearchPath(0, 0, QDir::currentPath());
    Qmi_SetSearchPath(0, 1, libraryFolder());
    setDefaultLibraryFolders();
    RX_MAIN::LoadSearchPaths();
}

void noteVersion()
{
    Qmi_RegSetDefaultRoot(0);
    QString installed;
    Qmi_RegGetValueString(Qmi_RegOpenKey(u"VersionInfo"_s), u"CurrentVersion"_s, installed);
    Qmi_RegSetDefaultRoot(1);
    if (settingText("VersionInfo", "Version").isEmpty())
        setSetting("VersionInfo", "Version", installed);
}

} // namespace

StartOptions startOptions(const QStringList &arguments)
{
    StartOptions options;
    for (const QString &argument : arguments) {
        if (argument == u"/dev")
            options.developer = true;
        else if (argument == u"/coop" || argument == u"/COOP")
            options.hidden = true;
        else if (argument != u"/direct" && !argument.isEmpty())
            options.file = QFileInfo(argument).absoluteFilePath();
    }
    return options;
}

std::unique_ptr<MainWindow> startProgram(const StartOptions &options)
{
    RX_MAIN::WriteLog(u"MainWindow Form_Load"_s);
    resetSharedState();
    g_DevMode = options.developer;
    const int roofs = settingNumber("Environment", "PartsDispMode", 2);
    PartsDispMode = roofs >= 0 && roofs <= 2 ? roofs : 2;
    Mai_CleanupTempDir();
    noteVersion();
    setSearchPaths();
    Mai_LoadSettings(); // the areas find them in force when they connect

    auto window = std::make_unique<MainWindow>();
    setSetting("Environment", "SystemAbend", 2); // until the orderly end; the areas have seen the former value
    listenForHandOver(*window);
    restoreWindowPlacement(*window);
    restoreLayout(*window);
    if (!options.hidden)
        window->show(); // the panes have their sizes before the views are fitted; nothing is painted yet
    fixPerspectiveSize(*window);
    window->panes().focusPane();
    FileNew();
    RX_UICTL::ShowStatusMessage(u"Welcome to "_s + ProductTitle);
    RX_MAIN::WriteLog(u"MainWindow Form_Load 終了"_s);
    return window;
}

void openStartDocument(MainWindow &window, const QString &file)
{
    QObject::connect(&window, &MainWindow::appeared, &window, [file] {
        offerRecovery();
        const QString fromSuite = RX_REG::ReadStartupExchangeInfo();
        if (!file.isEmpty())
            OpenHandedOverFile(file);
        else if (!fromSuite.isEmpty() && OpenHandedOverFile(fromSuite))
            g_SceneModified = RX_REG::handedOverChanged();
        RX_REG::ClearExchangeInfo(); // also after a crash, the next start must not go back to that file
        DBG_UTIL::PutLog(u"起動終了"_s);
    });
}
