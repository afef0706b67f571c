/*
 * Turns the command line into options, builds the main window and opens what the start is about.
 * startProgram sets paths and loads settings before it creates the window, then restores place and
 * layout, makes a new design and sets up Link. openStartDocument only connects a handler, which
 * runs once the window has appeared and chooses one source: work taken back from another program,
 * recovered work, a file or a wizard from the command line, or a file named in the exchange
 * settings.
 */
#include "main/app/startup.h"

#include "engine/scene.h"
#include "engine/session.h"
#include "main/app/handover.h"
#include "main/app/shutdown.h"
#include "main/commands/document.h"
#include "main/commands/documentfile.h"
#include "main/core/exchangeinfo.h"
#include "main/core/startsettings.h"
#include "main/foundation/events.h"
#include "main/foundation/product.h"
#include "main/foundation/startlog.h"
#include "main/foundation/workfolder.h"
#include "main/link/link.h"
#include "main/link/wizards.h"
#include "main/mainwindow/layouts.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/mainwindow/windowplace.h"
#include "main/uistate/layers.h"
#include "main/uistate/uictl.h"
#include "platform/filemoves.h"
#include "platform/library.h"
#include "platform/log.h"
#include "platform/usersettings.h"

#include <QDir>
#include <QMessageBox>

using namespace Qt::StringLiterals;

namespace
{

void setSearchPaths()
{
    // Cleared first, so that no entry from before stays beside the two set here.
    Qmi_ClearSearchPath(0);
    Qmi_SetSearchPath(0, 0, QDir::currentPath());
    Qmi_SetSearchPath(0, 1, libraryFolder());
    setDefaultLibraryFolders();
}

/// A floor-plan program that runs already has this design, and a newer plan of it.
bool takeBack()
{
    const Link::Operation operation(*Link::instance(), {});
    if (!takeBackWork())
        return false;
    // The level is shown only if the engine accepts its index. Otherwise the work still counts as
    // taken back, on whatever level is current.
    if (const auto given = RX_REG::ReadWizardExchangeInfo(); given && Qmi_CheckPartsIndex(given->level) == 0)
        Mai_DispSelectLevel(given->level);
    return true;
}

void noteVersion()
{
    // Filled in only while empty, so a version noted once is not overwritten by later starts.
    if (settingText("VersionInfo", "Version").isEmpty())
        setSetting("VersionInfo", "Version", storedText("VersionInfo", "CurrentVersion", Branch::Machine));
}

/// Without parts, textures and colours the palettes are empty, and the user would not know why.
void tellOfMissingLibrary(MainWindow &window)
{
    if (isLibraryComplete())
        return;
    const QString text =
        u"パーツやテクスチャなどのデータを準備できなかったため、パレットに表示されないものがあります。\n\n"
        u"次のフォルダーのディスクに空き容量がないか、書き込みができません。\n%1\n\n"
        u"空き容量を増やすか、書き込みができるようにしてから、もう一度起動してください。"_s;
    QMessageBox::warning(&window, ProductTitle, text.arg(libraryFolder()));
}

} // namespace

StartOptions startOptions(const QStringList &arguments)
{
    StartOptions options;
    for (const QString &argument : arguments) {
        // Numbers are tried before file names: 12 means wizard 12, while 0 or -3 falls through to
        // the file test. When several files or numbers are given, the last one counts. A relative
        // path is made absolute here, against the folder the program was started in.
        if (argument == u"/dev")
            options.developer = true;
        else if (argument == u"/coop" || argument == u"/COOP")
            options.hidden = true;
        else if (argument == u"/direct")
            options.direct = true;
        else if (argument.toInt() > 0)
            options.wizard = argument.toInt();
        else if (!RX_MAIN::GetCommandFileName(argument).isEmpty()) // else an option of other versions
            options.file = QFileInfo(argument).absoluteFilePath();
    }
    return options;
}

std::unique_ptr<MainWindow> startProgram(const StartOptions &options)
{
    const SettingsTogether together;
    RX_MAIN::WriteLog(u"MainWindow Form_Load"_s);
    logStep(u"データ初期化"_s, resetSharedState);
    g_DevMode = options.developer;
    const int roofs = settingNumber("Environment", "PartsDispMode", HiddenLevelsLeftOut);
    // The stored number may be outside the enum, and casting it unchecked would give a mode that
    // does not exist. Such a value becomes HiddenLevelsLeftOut, as does a missing one.
    const bool known = roofs >= HiddenLevelsDrawn && roofs <= HiddenLevelsLeftOut;
    PartsDispMode = known ? HiddenLevelsMode(roofs) : HiddenLevelsLeftOut;
    logStep(u"テンポラリディレクトリ初期化"_s, Mai_CleanupTempDir);
    noteVersion();
    logStep(u"パス初期化"_s, setSearchPaths);
    logStep(u"ファイル検索パスを初期化"_s, RX_MAIN::LoadSearchPaths);
    logStep(u"環境初期化"_s, Mai_LoadSettings); // the areas find them in force when they connect

    RX_MAIN::WriteLog(u"メニュー設定開始"_s);
    std::unique_ptr<MainWindow> window;
    logStep(u"パレット初期化"_s, [&] { window = std::make_unique<MainWindow>(); });
    // Until the orderly end; the areas have seen the former value.
    logStep(u"アベンドチェック"_s, [] { setSetting("Environment", "SystemAbend", 2); });
    // Needs the window, which answers the messages. A second start that came too early repeats its
    // message until this receiver replies.
    listenForHandOver(*window);
    logStep(u"ウインドウ表示位置設定"_s, [&] { restoreWindowPlacement(*window); });
    logStep(u"分割線の位置復元"_s, [&] { restoreLayout(*window); });
    if (!options.hidden)
        window->show(); // the panes have their sizes before the views are fitted; nothing is painted yet
    fixPerspectiveSize(*window);
    window->panes().focusPane();
    logStep(u"Form Load Mai_NewFile"_s, FileNew);
    using enum Link::Start;
    // Gets three ways to end: with a question, with a program to follow, and without a question.
    // If both options are given, direct decides the kind of start, although hidden has already
    // kept the window from being shown above.
    new Link(*window, {EndSession, Mai_ExecuteQuit, quitWithoutQuestion},
             options.direct   ? Direct
             : options.hidden ? Hidden
                              : Shown);
    RX_UICTL::ShowStatusMessage(u"Welcome to "_s + ProductTitle);
    RX_MAIN::WriteLog(u"MainWindow Form_Load 終了"_s);
    return window;
}

void openStartDocument(MainWindow &window, const StartOptions &options)
{
    // File and wizard are copied into the handler because it runs later, when the options may be
    // gone.
    QObject::connect(&window, &MainWindow::appeared, &window, [&window, file = options.file, wizard = options.wizard] {
        tellOfMissingLibrary(window);
        // This and the next line read the exchange settings, so they have to stay ahead of
        // ClearExchangeInfo at the end of the handler.
        const QString fromSuite = RX_MAIN::GetCommandFileName(RX_REG::ReadStartupExchangeInfo());
        const bool isOwnWork = RX_REG::workGiven().has_value();
        RX_MAIN::WriteLog(u"連携情報レジストリ取得終了"_s);
        const bool namesWizard = fromSuite.toInt() > 0; // the menu program's command will start it
        const bool empty = isDesignEmpty();             // else a partner's house is what the window has appeared for
        // A file that is the very one in the exchange settings is no other wish, so the work can
        // still be taken back.
        const bool wantsOther = wizard > 0 || (!file.isEmpty() && !isSamePlace(file, fromSuite));
        // The order of the terms matters: takeBack changes the design, so it runs only if the
        // design is empty and the command line wants nothing else. Recovery is offered only if
        // nothing was taken back.
        const bool back = empty && !wantsOther && takeBack();
        const bool restored = empty && !back && offerRecovery();
        // The first branch that fits wins. If the recovered design belongs to the file that was
        // asked for, the file is not opened, since that would replace the recovered changes. Any
        // other file is opened, with a question about saving the recovered work first. The file
        // from the exchange settings comes last, and brings along whether it was changed when it
        // was handed over.
        if (back)
            DBG_UTIL::PutLog(u"引き渡したデータに戻りました"_s);
        else if (restored && QFileInfo(file) == QFileInfo(suggestedPath()))
            DBG_UTIL::PutLog(file + u"は復元されています"_s); // with the changes that it lacks itself
        else if (!file.isEmpty())
            OpenHandedOverFile(
                file, restored ? u"「%1」を開く前に、復元したデータを保存しますか？"_s.arg(QFileInfo(file).fileName())
                               : QString());
        else if (wizard > 0)
            Link::instance()->later([wizard] { Mai_ExeWizard(wizard); });
        else if (empty && !fromSuite.isEmpty() && !namesWizard && !isOwnWork && OpenHandedOverFile(fromSuite))
            g_SceneModified = RX_REG::handedOverChanged();
        if (!namesWizard)
            RX_REG::ClearExchangeInfo(); // also after a crash, the next start must not go back to that file
        DBG_UTIL::PutLog(u"起動終了"_s);
    });
}
