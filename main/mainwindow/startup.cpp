/*
 * Starts the program and resets it for a new scene. startProgram() needs its order: shared state
 * and settings come first, then the window whose areas read them, then its place and layout, and a
 * new document last. Mai_Initialize() lets go of the former scene, starts the engine anew, resets
 * editing and views, and only then tells the listeners. A file to open at the start waits for the
 * first paint of the window, as openStartDocument() only connects to that signal.
 */
#include "main/mainwindow/startup.h"

#include "engine/materials.h"
#include "engine/scene.h"
#include "engine/session.h"
#include "main/commands/document.h"
#include "main/foundation/appstate.h"
#include "main/foundation/events.h"
#include "main/foundation/grid.h"
#include "main/foundation/product.h"
#include "main/foundation/startlog.h"
#include "main/foundation/undoinfo.h"
#include "main/foundation/usersettings.h"
#include "main/foundation/workfolder.h"
#include "main/link/exchangeinfo.h"
#include "main/mainwindow/drawareas.h"
#include "main/mainwindow/handover.h"
#include "main/mainwindow/layouts.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/mainwindow/windowplace.h"
#include "main/uistate/layers.h"
#include "main/uistate/uictl.h"
#include "platform/folders.h"
#include "platform/library.h"
#include "platform/log.h"
#include "platform/settings.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace
{

void resetEditing()
{
    EditSelection = {};
    g_PlacementLayer = 0;
    g_WalkFloorLayer = -1;
    Qmi_SetCurrentParts(0);
    Qmi_SetAllocateLayer(0);
    g_DocumentPath.clear();
    g_SceneModified = false;
    g_ClipKind = ClipNothing;
    g_DragCreateKind = -1;
    PersAxis = 0;
}

void resetViews()
{
    ZoomClickMode = 0;
    OrthoDragMode = 1;
    PersDragMode = 8;
    g_ViewpointCameraDrag = 0;
    Qmi_SetPartsDispMode(PartsDispMode);
    Qmi_SetPartsDrawTypeEnabled(true);
    Qmi_SetOutlineFlag(false);
    Qmi_SetDrawOption(0x30001, 0);
    Qmi_SetDrawOption(0x30000, 0);
    Qmi_SetDrawOption(0x20001, 1);
    ChangeViewModeFlg(PaneFront, g_FrontOrBack);
    ChangeViewModeFlg(PaneSide, g_RightOrLeft);
    // The fit comes last, when the display options and the sides of the elevations are in force.
    fitViewsToLevel();
}

void setDefaultColor()
{
    ColorRecord color;
    QString name = u"ﾃﾞﾌｫﾙﾄ色"_s;
    const QString file = dataFolder() + u'/' + name + u".rxc"_s;
    // A missing file isn't even tried. Then, or when loading fails, a light grey takes its place,
    // so colour 0 is set in either case.
    if (!QFile::exists(file) || Qmi_LoadColorFile(file, color, name) < 0)
        color = {.dark = {0.8, 0.8, 0.8}, .base = {0.8, 0.8, 0.8}};
    Qmi_SetColor(0, color, name);
}

void setSearchPaths()
{
    // List 0 holds the fixed folders, and list 1 those from the settings. LoadSearchPaths() clears
    // and fills only list 1, so it can be called again by itself.
    Qmi_ClearSearchPath(0);
    Qmi_SetSearchPath(0, 0, QDir::currentPath());
    Qmi_SetSearchPath(0, 1, libraryFolder());
    RX_MAIN::LoadSearchPaths();
}

void noteVersion()
{
    Qmi_RegSetDefaultRoot(0);
    QString installed;
    Qmi_RegGetValueString(Qmi_RegOpenKey(u"VersionInfo"_s), u"CurrentVersion"_s, installed);
    // The other root serves this one reading only and is switched back before the settings below
    // are used.
    Qmi_RegSetDefaultRoot(1);
    // Written only while no version is stored, so an earlier entry stays as it is.
    if (settingText("VersionInfo", "Version").isEmpty())
        setSetting("VersionInfo", "Version", installed);
}

} // namespace

StartOptions startOptions(const QStringList &arguments)
{
    StartOptions options;
    // /direct is accepted and has no effect. Anything else that isn't a known switch is taken for
    // a file, and of several the last one counts. Its path is made absolute here, as the file is
    // opened later, when the current folder may be another.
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

void RX_MAIN::LoadSearchPaths()
{
    Qmi_ClearSearchPath(1);
    const RegKey key = Qmi_RegOpenKey(u"Directories"_s);
    // At most 1000 entries are read. A negative number reads none.
    const int count = std::min(settingNumber("Directories", "SearchPathNum", 0), 1000);
    // i counts the stored entries and next the used ones. If the second of three is blank, the
    // first and third get the places 0 and 1, without a gap.
    for (int i = 0, next = 0; i < count; ++i)
        if (QString path; Qmi_RegGetValueString(key, u"SearchPath%1"_s.arg(i), path) && !path.trimmed().isEmpty())
            Qmi_SetSearchPath(1, next++, path.trimmed());
}

void Mai_Initialize()
{
    RX_MAIN::WriteLog(u"Mai_Initialize 開始"_s);
    DBG_UTIL::PutLogSection(u"Mai_Initialize 開始"_s);
    // Dialogs and drags let go of the former scene while it is still there.
    RX_MAIN::CloseAllToolWindows();
    emit events().cancelViewInputModes();
    // Without a window there are no drags to cancel, and the loop ends at once.
    for (int pane = 0; MainWindow::instance() && pane < 4; ++pane)
        MainWindow::instance()->panes().pane(pane)->cancelDrag();

    Qmi_SetTempWork(workFolderName);
    Qmi_Initialize();
    Mai_InitDrawAreas();
    setDefaultColor();
    resetEditing();
    g_AppState.Initialize();
    g_UndoInfo.Initialize(true, 32);
    // Loaded after the resets above, so that the settings prevail over the values set there.
    Mai_LoadSettings();
    resetViews();
    RX_UICTL::FillPartsLayerList();
    emit events().sceneInitialized();
    emit events().selectionChanged();
    RX_UICTL::ChangeMode(ModeView);
    // resetEditing() has cleared this already, but listeners have run since. Nothing they did may
    // make the new scene count as changed.
    g_SceneModified = false;
    RX_MAIN::RedrawAllPanes();
    DBG_UTIL::PutLog(u"Mai_Initialize 終了"_s);
}

std::unique_ptr<MainWindow> startProgram(const StartOptions &options)
{
    RX_MAIN::WriteLog(u"MainWindow Form_Load"_s);
    resetSharedState();
    // Stored after the shared state has been reset, so that the reset can't undo it.
    g_DevMode = options.developer;
    const int roofs = settingNumber("Environment", "PartsDispMode", 2);
    // Any number outside 0 to 2, such as -1 or 5, becomes 2.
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
    // The window, its areas and the sizes of the panes are ready by now, so the new document
    // reaches all of them.
    FileNew();
    RX_UICTL::ShowStatusMessage(u"Welcome to "_s + ProductTitle);
    RX_MAIN::WriteLog(u"MainWindow Form_Load 終了"_s);
    return window;
}

void openStartDocument(MainWindow &window, const QString &file)
{
    // The signal comes only once, so the connection has to be made before the first paint. A
    // window that starts hidden opens its file when it is shown. The path is copied into the
    // lambda, which runs long after this function has returned.
    QObject::connect(&window, &MainWindow::appeared, &window, [file] {
        offerRecovery();
        // Read in any case, but a file from the arguments takes precedence. The mark for changes
        // is taken over only when the file named here has been opened.
        const QString fromSuite = RX_REG::ReadStartupExchangeInfo();
        if (!file.isEmpty())
            OpenHandedOverFile(file);
        else if (!fromSuite.isEmpty() && OpenHandedOverFile(fromSuite))
            g_SceneModified = RX_REG::handedOverChanged();
        RX_REG::ClearExchangeInfo(); // also after a crash, the next start must not go back to that file
        DBG_UTIL::PutLog(u"起動終了"_s);
    });
}
