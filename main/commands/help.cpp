// The help menu: the installed manuals, the maker's pages, the about box.

#include "dialogs/kvzdlg.h"
#include "main/commands/manualpanel.h"
#include "main/foundation/product.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/uistate/uictl.h"
#include "platform/folders.h"
#include "platform/usersettings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
// The position in this list is the entry number of the "HelpHLPMenu" item, so moving a name gives
// its manual to another item.
constexpr const char *manuals[] = {"manual.md", "firststeps.md", "glossary.md"};
constexpr const char *webPages[] = {"SupportPage", "ProductPage"};

/// The installation names the pages under the key "WebPages"; empty where it has none.
QUrl webPage(const char *name)
{
    const QUrl address(storedText("WebPages", name, Branch::Machine).trimmed());
    // Addresses with other schemes, such as file, come back as an empty QUrl, which greys out the
    // menu item below.
    return address.scheme() == "https"_L1 || address.scheme() == "http"_L1 ? address : QUrl();
}

void OpenWebPage(MainWindow &window, int entry)
{
    const QUrl address = webPage(webPages[entry]);
    if (!QDesktopServices::openUrl(address))
        QMessageBox::warning(&window, u"エラー"_s, u"Webブラウザを起動できません。\n"_s + address.toString());
}

void showVersion()
{
    // The comparison is exact: Shift, Ctrl and Alt must be held together with no further modifier,
    // or the about box appears.
    if (QGuiApplication::keyboardModifiers() != (Qt::ShiftModifier | Qt::ControlModifier | Qt::AltModifier)) {
        DomivaAboutDialogEx(u"Embree"_s, DesignerRegKey, u"265"_s, ProductTitle);
        return;
    }
    g_DevMode = !g_DevMode;
    RX_UICTL::UpdateMenus();
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    auto *panel = new ManualPanel(window);
    for (int entry = 0; const char *name : manuals) {
        const QString path = dataFolder() + "/help/"_L1 + QLatin1StringView(name);
        actions.on({"HelpHLPMenu", entry}, [panel, path] { panel->toggle(path); });
        // The number is raised only here, at its last use, so that handler and visibility concern
        // the same item. Whether the file exists is asked once, while the commands are set up.
        actions.show({"HelpHLPMenu", entry++}, QFile::exists(path));
    }
    for (int entry = 0; entry < int(std::size(webPages)); ++entry) {
        actions.on({"OpenWebPageMenu", entry}, [&window, entry] { OpenWebPage(window, entry); });
        // Decided once during set-up, whereas OpenWebPage reads the address again at each click.
        actions.enable({"OpenWebPageMenu", entry}, !webPage(webPages[entry]).isEmpty());
    }
    actions.on("VersionInfo", showVersion);
});
} // namespace
