#include "main/palette/itemproperties.h"

#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/palette/boxcontrols.h"
#include "main/palette/palettebrowser.h"
#include "main/palette/palettepanel.h"

#include <QApplication>
#include <QPointer>
#include <QTimer>

namespace
{

/// Milliseconds for which the pointer rests on an item: it should be able to cross the palette, and the neighbours
/// on its way to the window's buttons.
constexpr int RestBeforeShowing = 600, RestBeforeChanging = 150;

class Pointing : public QTimer
{
public:
    explicit Pointing(QObject *parent) : QTimer(parent)
    {
        instance = this;
        setSingleShot(true);
        callOnTimeout([this] {
            if (GetDetailPropShowMode() && QApplication::activeWindow() && !QApplication::activePopupWidget() &&
                !QApplication::activeModalWidget() && QApplication::mouseButtons() == Qt::NoButton)
                Pal_ShowItemProperties(m_item);
        });
    }

    void pointAt(int item)
    {
        m_item = item;
        if (item < 0 || (item == shownItem && isPropPanelShown()))
            stop();
        else
            start(isPropPanelShown() ? RestBeforeChanging : RestBeforeShowing);
    }

    static inline QPointer<Pointing> instance;
    int shownItem = -1;

private:
    int m_item = -1;
};

/// The window's bottom left corner.
QPoint Pal_GetPropertyWindowPoint()
{
    const int left = MainWindow::instance()->panes().mapToGlobal(QPoint()).x();
    return {left, palettePanel().mapToGlobal(QPoint()).y()};
}

const AreaCommands commands([](Actions &, MainWindow &window) {
    PaletteBrowser *browser = &paletteBrowser();
    auto *pointing = new Pointing(&window);
    QObject::connect(browser, &PaletteBrowser::itemPointed, pointing, &Pointing::pointAt);
    QObject::connect(browser, &PaletteBrowser::itemClicked, pointing, [pointing](int item) {
        if (GetDetailPropShowMode() && !(item == pointing->shownItem && isPropPanelShown()))
            Pal_ShowItemProperties(item);
    });
    QObject::connect(browser, &PaletteBrowser::itemPressed, pointing, [pointing](int, Qt::MouseButton button) {
        pointing->stop();
        if (button != Qt::LeftButton)
            ClosePropPanel();
    });
    QObject::connect(browser, &PaletteBrowser::itemDragged, pointing, ClosePropPanel);
    QObject::connect(browser, &PaletteBrowser::itemActivated, pointing, ClosePropPanel);
    QObject::connect(browser, &PaletteBrowser::rowChanged, pointing, ClosePropPanel);
    QObject::connect(&paletteEvents(), &PaletteEvents::kindShown, pointing, ClosePropPanel);
    QObject::connect(&events(), &ProgramEvents::modeChanged, pointing, ClosePropPanel);
    QObject::connect(&events(), &ProgramEvents::closeToolWindows, pointing, ClosePropPanel);
});

} // namespace

void Pal_ShowItemProperties(int item)
{
    const PaletteBrowser &browser = paletteBrowser();
    const bool texture = paletteType() == PaletteKind::Texture;
    if ((!texture && paletteType() != PaletteKind::Parts) || item < 0 || item >= int(browser.files().size()))
        return;
    const PropPaneKind kind = texture ? PropPaneKind::Material : PropPaneKind::Part;
    const QPoint corner = Pal_GetPropertyWindowPoint();
    Pointing::instance->shownItem = item;
    if (!browser.currentTabIs(TabSource::InternetResults)) {
        QXPROPPANE_ShowPropPanel(browser.files()[item].path, kind, corner.x(), corner.y(), MainWindow::instance());
    } else if (std::optional<PropPaneParam> hit = g_DescribeInternetHit ? g_DescribeInternetHit(item) : std::nullopt) {
        hit->kind = kind;
        hit->x = corner.x();
        hit->y = corner.y();
        QXPROPPANE_ShowPropPanelFromParam2(*hit);
    }
}

void ClosePropPanel()
{
    if (Pointing::instance)
        Pointing::instance->stop();
    QXPROPPANE_ClosePropPanel();
}
