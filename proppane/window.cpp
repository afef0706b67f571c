/*
 * Shows the details of one item in a floating window that fades and goes away by itself. ShowPart
 * stores the item, fills texts, pictures and buttons, and derives the size from what they left
 * visible. From then on a timer passes the pointer to m_presence, which decides the opacity and
 * the moment to hide, while an event filter on the application watches for reasons to hide at
 * once. The preview delivers its pictures and the measured size through signals. Every way of
 * hiding ends in hideEvent, which stops all that ShowPart started.
 */
#include "proppane/window.h"

#include "proppane/bigwindow.h"
#include "proppane/marquee.h"
#include "proppane/picturebox.h"
#include "proppane/texts.h"
#include "proppane/web.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace proppane
{
namespace
{

constexpr QSize PictureRoom(160, 160);
constexpr int LeastHeight = 196, WatchMilliseconds = 40;

/// Plain text that takes the width it is given; what does not fit ends in dots.
class Line : public QLabel
{
public:
    Line()
    {
        // Without this QLabel would guess the format, and a text with tags in it could be read as
        // markup.
        setTextFormat(Qt::PlainText);
        // With the width ignored, a long text cannot widen the window.
        setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        // The text is shortened at each painting, so it follows the present width while text()
        // stays complete.
        QPainter(this).drawText(rect(), int(alignment()), fontMetrics().elidedText(text(), Qt::ElideRight, width()));
    }
};

} // namespace

// The text is set even when the field is hidden, so nothing of the previous item stays in it.
void CPropPane::Field::show(bool shown, const QString &text) const
{
    caption->setVisible(shown);
    value->setVisible(shown);
    value->setText(text);
}

// Widgets made here without a parent get one when their layouts join the grid of the window. The
// timer is only prepared; ShowPart starts it.
CPropPane::CPropPane(const CProductSetting &setting, const Folders &folders)
    : FloatingWindow(u"詳細ウィンドウ"_s), m_setting(setting), m_folders(folders), m_presence(setting),
      m_title(new Line), m_heading(new Line), m_picture(new PictureBox), m_photo(new PictureBox),
      m_marquee(new CMarqueeCtrl), m_wndBig(new CBigWin(this))
{
    m_title->setAlignment(Qt::AlignCenter);
    m_title->setForegroundRole(QPalette::PlaceholderText);
    m_heading->setForegroundRole(QPalette::Highlight);
    m_picture->setObjectName("picture");
    m_picture->setFixedSize(PictureRoom);
    m_picture->setBackgroundRole(QPalette::Midlight);
    m_photo->setFixedSize(PictureRoom);

    auto *left = new QVBoxLayout;
    left->addWidget(m_title);
    left->addWidget(m_picture, 1, Qt::AlignVCenter);
    auto *all = new QGridLayout(this);
    all->setContentsMargins(12, 8, 12, 8);
    all->setHorizontalSpacing(16);
    all->setVerticalSpacing(4);
    // The picture column spans both rows, and the buttons run below texts and photo together.
    all->addLayout(left, 0, 0, 2, 1);
    all->addLayout(makeTexts(), 0, 1);
    all->addWidget(m_photo, 0, 2);
    all->addLayout(makeButtons(), 1, 1, 1, 2);
    all->setColumnStretch(1, 1);
    all->setRowStretch(0, 1);

    m_watch.setInterval(WatchMilliseconds);
    m_watch.callOnTimeout(this, &CPropPane::watch);
    connect(&m_preview, &Preview::drawn, this, [this](const QImage &picture) { m_picture->setPicture(picture); });
    // A size that came with the item wins over the measured one. The test runs when the signal
    // arrives, against the item then shown.
    connect(&m_preview, &Preview::measured, this, [this](const Vec3 &extent) {
        if (m_item.size.isEmpty())
            m_size.value->setText(MakeSizeFromBox(extent));
    });
    connect(qApp, &QGuiApplication::applicationStateChanged, this, [this](Qt::ApplicationState state) {
        if (state != Qt::ApplicationActive)
            hide();
    });
}

// Hiding here still reaches this class's hideEvent, which removes the filter from the application.
// In the base destructor the override would no longer be called.
CPropPane::~CPropPane() { hide(); }

QLayout *CPropPane::makeTexts()
{
    auto *grid = new QGridLayout;
    grid->setHorizontalSpacing(10);
    grid->setVerticalSpacing(0);
    grid->setColumnStretch(1, 1);
    const std::pair<Field *, QString> fields[] = {
        {&m_maker, u"メーカー"_s}, {&m_name, u"品 名"_s},        {&m_color, u"色･材質"_s},
        {&m_model, u"型 番"_s},    {&m_price, u"価 格"_s},       {&m_size, u"サイズ"_s},
        {&m_power, u"消費電力"_s}, {&m_generation, u"発電力"_s}, {&m_remarks, u"備 考"_s},
    };
    for (int row = 0; const auto &[field, caption] : fields) {
        *field = {new QLabel(caption), field == &m_remarks ? new QLabel : new Line};
        field->caption->setForegroundRole(QPalette::PlaceholderText);
        field->value->setTextFormat(Qt::PlainText);
        grid->addWidget(field->caption, row, 0, Qt::AlignTop);
        // The row advances only here, after caption and value have both used it.
        grid->addWidget(field->value, row++, 1);
    }

    auto *column = new QVBoxLayout;
    column->setSpacing(2);
    column->addWidget(m_heading);
    column->addLayout(grid);
    column->addStretch();
    column->addWidget(m_marquee);
    return column;
}

// The handlers read m_item when clicked, so buttons made once serve each later item.
QLayout *CPropPane::makeButtons()
{
    m_btnMaker = newButton(u"製品情報"_s, [this] { openMakerPage(); });
    m_btnShowroom = newButton(u"ショールーム"_s, [this] { openInBrowser(m_item.links.showroom); });
    m_btnCampaign = newButton(u"キャンペーン"_s, [this] { openInBrowser(m_item.links.campaign); });
    m_btnMagazine = newButton(u"詳しく見る"_s, [this] { openInBrowser(m_item.magazineUrl); });
    // The large photo is placed from the left edge of the small one and the bottom edge of this
    // window, in screen coordinates.
    m_btnZoom = newButton(u"拡大"_s,
                          [this] { m_wndBig->showPicture(m_item.photo, mapToGlobal(QPoint(m_photo->x(), height()))); });
    m_btnClose = newButton(u"閉じる"_s, [this] { hide(); });
    auto *row = new QHBoxLayout;
    row->setSpacing(6);
    for (QPushButton *button : {m_btnMaker, m_btnShowroom, m_btnCampaign, m_btnMagazine})
        row->addWidget(button);
    row->addStretch();
    row->addWidget(m_btnZoom);
    row->addWidget(m_btnClose);
    return row;
}

// The order matters: filling decides which widgets are visible, the size follows from that, and
// the pointer can only be related to the window once it is placed. A call while the window is
// shown replaces the item and keeps the owner.
void CPropPane::ShowPart(ShownItem item, QPoint corner, QWidget *owner)
{
    m_item = std::move(item);
    // The large window may still hold the photo of the item before.
    m_wndBig->hide();
    fillTexts();
    fillPictures();
    fillButtons();
    // Brings the layout up to date now, so that sizeHint counts the widgets that have just been
    // shown or hidden.
    layout()->activate();
    // The larger value wins in each direction: a hint of 500×150 for an item with a photo becomes
    // 800×196.
    const QSize least(widthForItem(), m_item.kind == PropPaneKind::Note ? 0 : LeastHeight);
    place(corner, sizeHint().expandedTo(least));

    m_presence.show(pointer(), size());
    // Set before show(), so that the window does not appear for a moment with its former opacity.
    setWindowOpacity(m_presence.opacity());
    if (!isVisible()) {
        // Creates the native window; before that windowHandle() may be null. The parent has to be
        // set before the window is shown.
        winId();
        const QWidget *window = owner ? owner->window() : QApplication::activeWindow();
        windowHandle()->setTransientParent(window ? window->windowHandle() : nullptr);
        // Installed only on the way from hidden to shown, as the counterpart of the removal in
        // hideEvent.
        qApp->installEventFilter(this);
        show();
    }
    raise();
    m_sinceWatch.start();
    m_watch.start();

    // The preview also runs for an item that does not turn but has a model and no size, with an
    // empty picture size, since only the measurement is wanted. Turning pictures are asked for in
    // device pixels: 240×240 at a scale of 1.5.
    if (turns() || (!m_item.model.isEmpty() && m_item.size.isEmpty()))
        m_preview.start({m_item.model, m_folders.temporary, turns() ? PictureRoom * devicePixelRatioF() : QSize()});
    else
        m_preview.stop();
}

void CPropPane::fillTexts()
{
    const PartsDetailRecord &record = m_item.record;
    const bool product = m_item.isProduct(), part = m_item.kind == PropPaneKind::Part;
    m_maker.show(product, record.Maker);
    m_name.show(product, m_item.nameLine);
    m_color.show(product, m_item.colorMaterial);
    m_model.show(product, record.ModelNumber);
    m_price.show(product, m_item.price);
    m_size.show(product, m_item.size);
    const QString power = PowerText(record), generation = GenerationText(record);
    // A part keeps its power line even when it is empty, while generation appears only with a
    // value.
    m_power.show(part, power);
    m_generation.show(part && !generation.isEmpty(), generation);

    QString rows = m_item.rows.join(u'\n');
    // Empty rows at the end would only add height; those in between stay.
    while (rows.endsWith(u'\n'))
        rows.chop(1);
    m_remarks.show(true, rows);
    // Has to follow show(), which makes the caption visible too. Notes use the rows without it.
    m_remarks.caption->setVisible(product);

    m_marquee->Restart(m_item.links.news);
    m_marquee->setVisible(!m_item.links.news.isEmpty());
}

void CPropPane::fillPictures()
{
    // A turning part keeps its place even before the first picture has been drawn.
    const bool pictured = turns() || !m_item.picture.isNull();
    m_picture->setPicture(m_item.picture,
                          m_item.kind == PropPaneKind::FlatPart ? PictureBox::ShrinkOnly : PictureBox::Fit,
                          m_item.proportions);
    m_picture->setVisible(pictured);
    m_picture->setAutoFillBackground(turns()); // white parts need a ground
    m_photo->setPicture(m_item.photo);
    m_photo->setVisible(!m_item.photo.isNull());

    // The title stands either above the picture or as a heading over the texts, never in both
    // places.
    const bool abovePicture = pictured && m_item.isProduct();
    m_title->setText(m_item.title);
    m_title->setVisible(abovePicture);
    m_heading->setText(m_item.title);
    m_heading->setVisible(!abovePicture && !m_item.title.isEmpty());
}

void CPropPane::fillButtons()
{
    const ItemLinks &links = m_item.links;
    // A showroom link takes the place of this button. Without a maker link it stays usable as long
    // as the "Product" file is found, since openMakerPage falls back to that.
    m_btnMaker->setVisible(m_item.isProduct() && !m_item.record.Maker.isEmpty() && links.showroom.isEmpty());
    m_btnMaker->setEnabled(!links.maker.isEmpty() || hasProductPage(m_folders.install));
    m_btnShowroom->setVisible(!links.showroom.isEmpty());
    m_btnCampaign->setVisible(!links.campaign.isEmpty());
    m_btnMagazine->setVisible(!m_item.magazineUrl.isEmpty());
    m_btnMagazine->setToolTip(m_item.magazineTip);
    m_btnZoom->setVisible(!m_item.photo.isNull());
    m_btnClose->setVisible(m_item.kind != PropPaneKind::Note);
}

// Relies on fillPictures having run for this item. It asks isHidden, because isVisible is false
// for all children as long as the window itself is not shown.
int CPropPane::widthForItem() const
{
    if (m_item.kind == PropPaneKind::Note)
        return 380;
    return !m_photo->isHidden() ? 800 : !m_picture->isHidden() ? 624 : 451;
}

Presence::Pointer CPropPane::pointer() const
{
    // The position is relative to the window, so it can be negative or beyond its size.
    return {QCursor::pos() - geometry().topLeft(), QGuiApplication::mouseButtons() != Qt::NoButton};
}

void CPropPane::watch()
{
    Presence::Pointer now = pointer();
    // The large photo may be taller than this window; on it, the pointer has not left.
    if (m_wndBig->isVisible() && m_wndBig->geometry().contains(QCursor::pos()))
        now.position = rect().center();
    // restart() gives the time that really passed, so a late tick does not slow the fading.
    m_presence.pass(int(m_sinceWatch.restart()), now, m_wndBig->isVisible());
    if (!m_presence.isShown())
        hide();
    else if (std::abs(windowOpacity() - m_presence.opacity()) > 0.5 / 255)
        setWindowOpacity(m_presence.opacity());
}

/// Sees the events of the whole program while the window is shown, and takes none away.
bool CPropPane::eventFilter(QObject *watched, QEvent *event)
{
    switch (event->type()) {
    case QEvent::MouseMove:
        // Qt delivers one move to the window handle and again to widgets; only the first is
        // counted.
        if (watched == windowHandle())
            m_presence.touch();
        break;
    // ShortcutOverride comes before a shortcut can take the key, so Escape works even where no
    // KeyPress would follow.
    case QEvent::ShortcutOverride:
    case QEvent::KeyPress:
        if (static_cast<QKeyEvent *>(event)->key() == Qt::Key_Escape)
            hide();
        break;
    case QEvent::WindowBlocked: // by a dialog, which this window would cover
    case QEvent::DragEnter:
        hide();
        break;
    default:
        break;
    }
    return false;
}

// Undoes what ShowPart started, whatever caused the hiding. Without the removal the filter would
// go on seeing all events of the program.
void CPropPane::hideEvent(QHideEvent *)
{
    qApp->removeEventFilter(this);
    m_watch.stop();
    m_presence.hide();
    m_preview.stop();
    m_wndBig->hide();
}

// A link of the item's own wins; otherwise the address is built from the "Product" file of the
// installation and the record.
void CPropPane::openMakerPage()
{
    if (m_item.links.maker.isEmpty())
        OpenProductPage(m_item.record, m_folders.install, m_setting.ProductType, m_item.itemTitle);
    else
        openInBrowser(m_item.links.maker);
}

} // namespace proppane
