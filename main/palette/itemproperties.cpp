#include "main/palette/itemproperties.h"

#include "dialogs/twins.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/palette/boxcontrols.h"
#include "main/palette/palettebrowser.h"
#include "main/palette/palettepanel.h"
#include "main/palette/srch_main.h"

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
                !QApplication::activeModalWidget() && QApplication::mouseButtons() == Qt::NoButton) {
                Pal_ShowItemProperties(m_item);
                m_askedByResting = asked;
            }
        });
    }

    void pointAt(int item)
    {
        if (m_item != item && m_askedByResting == asked)
            ++asked; // the answer for the former one comes too late
        m_item = item;
        if (item < 0 || (item == shownItem && isPropPanelShown()))
            stop();
        else
            start(isPropPanelShown() ? RestBeforeChanging : RestBeforeShowing);
    }

    static inline QPointer<Pointing> instance;
    int shownItem = -1;
    int asked = 0; // counts what makes an answer of the data centre obsolete

private:
    int m_item = -1, m_askedByResting = -1;
};

/// The window's bottom left corner.
QPoint Pal_GetPropertyWindowPoint()
{
    const int left = MainWindow::instance()->panes().mapToGlobal(QPoint()).x();
    return {left, palettePanel().mapToGlobal(QPoint()).y()};
}

PropPaneParam describeHit(int item)
{
    const CatalogueItemInfo info = SRCH_MAIN::GetItemAttributes(item);
    PropPaneParam hit;
    QString *const texts[] = {&hit.title, &hit.maker,     &hit.series,   &hit.productName, &hit.modelNumber,
                              &hit.price, &hit.priceUnit, &hit.sizeW,    &hit.sizeD,       &hit.sizeH,
                              &hit.color, &hit.feature,   &hit.material, &hit.style,       &hit.remarks};
    for (int i = 0; QString * text : texts)
        *text = info.texts.value(i++);
    hit.thumbnail = info.thumbnail;
    return hit;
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
    const QString &path = browser.files()[item].path;
    if (!browser.currentTabIs(TabSource::InternetResults)) {
        QXPROPPANE_ShowPropPanel(path, kind, corner.x(), corner.y(), MainWindow::instance());
        return;
    }
    const int asked = ++Pointing::instance->asked;
    SRCH_MAIN::describeItem(item, [=, title = PathTitle(browser.files()[item].caption)] {
        if (!Pointing::instance || asked != Pointing::instance->asked)
            return;
        PropPaneParam hit = describeHit(item);
        hit.kind = kind;
        hit.itemTitle = title;
        hit.x = corner.x();
        hit.y = corner.y();
        QXPROPPANE_ShowPropPanelFromParam2(hit);
    });
}

void ClosePropPanel()
{
    if (Pointing::instance) {
        Pointing::instance->stop();
        ++Pointing::instance->asked;
    }
    QXPROPPANE_ClosePropPanel();
}
