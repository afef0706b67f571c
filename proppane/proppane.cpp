/*
 * Offers the property window to a host as plain functions around one window object. The calls that
 * show something build a ShownItem and pass it to show(), which displays it or, when there is
 * none, hides the window; window() creates the window at the first need. The folders live apart
 * from it, so they can be set before it exists and outlast a Terminate.
 */
#include "proppane/proppane.h"

#include "platform/folders.h"
#include "proppane/web.h"
#include "proppane/window.h"

#include <QCoreApplication>
#include <QDir>

using namespace Qt::StringLiterals;
using namespace proppane;

namespace
{

CPropPane *theWindow = nullptr;

Folders &folders()
{
    static Folders folders{dataFolder(), {}};
    return folders;
}

CPropPane &window()
{
    QXPROPPANE_Init();
    return *theWindow;
}

int show(std::optional<ShownItem> item, int x, int y, QWidget *parent)
{
    // The links must be there before the item is moved into the window.
    if (item && item->isProduct())
        item->links = askDataCentre(item->kind, item->itemTitle);
    if (item)
        window().ShowPart(std::move(*item), {x, y}, parent);
    else
        window().hide();
    return 0;
}

} // namespace

int QXPROPPANE_Init()
{
    if (theWindow)
        return 1;
    const CProductSetting setting = CProductSetting::read();
    // A folder that the host set earlier wins over the one from the settings.
    if (folders().temporary.isEmpty())
        QXPROPPANE_SetTmpFolder(QDir::temp().filePath(setting.TempFolderName));
    theWindow = new CPropPane(setting, folders());
    // For a host that forgets it: no window may outlive the application.
    qRemovePostRoutine(QXPROPPANE_Terminate);
    // Taken out first, so that an Init after a Terminate does not list the routine twice.
    qAddPostRoutine(QXPROPPANE_Terminate);
    return 1;
}

// The pointer is null before the destructor runs, so isPropPanelShown() gives false meanwhile. A
// second call deletes null, which does nothing.
void QXPROPPANE_Terminate() { delete std::exchange(theWindow, nullptr); }

int QXPROPPANE_SetInstallFolder(const QString &folder)
{
    folders().install = folder;
    return 0;
}

int QXPROPPANE_SetTmpFolder(const QString &folder)
{
    QDir().mkdir(folder);
    folders().temporary = folder;
    return 0;
}

int QXPROPPANE_SetBitmapFolder(const QString &) { return 0; }

int QXPROPPANE_ShowPropPanel(const QString &path, PropPaneKind kind, int x, int y, QWidget *parent)
{
    const bool withStyle = window().setting().Debug;
    return show(kind == PropPaneKind::Material ? materialItem(path, withStyle) : partItem(path, kind, withStyle), x, y,
                parent);
}

int QXPROPPANE_ShowPropPanel(const PropPaneInformation &information, PropPaneKind kind, int x, int y, QWidget *parent)
{
    return show(informationItem(information, kind), x, y, parent);
}

int QXPROPPANE_ShowPropPanelFromParam2(const PropPaneParam &item)
{
    return show(handedItem(item, window().setting().Debug), item.x, item.y, nullptr);
}

int QXPROPPANE_ShowPropPanelFromParam(const PropPaneParam &item)
{
    PropPaneParam part = item;
    part.kind = PropPaneKind::Part;
    return QXPROPPANE_ShowPropPanelFromParam2(part);
}

bool isPropPanelShown() { return theWindow && theWindow->isVisible(); }

int QXPROPPANE_ClosePropPanel()
{
    if (!isPropPanelShown())
        return -1;
    theWindow->hide();
    return 0;
}

int QXPROPPANE_SearchWeb(SearchSite site, const QString &path) { return SearchWeb(site, path, folders().install); }
