#include "controls/style.h"

#include "controls/dialogkeys.h"
#include "controls/fullfields.h"
#include "controls/onscreen.h"
#include "controls/pictures.h"
#include "controls/textsize.h"

#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QFileDialog>
#include <QGridLayout>
#include <QHeaderView>
#include <QIcon>
#include <QInputDialog>
#include <QLibraryInfo>
#include <QLineEdit>
#include <QLocale>
#include <QMenu>
#include <QMessageBox>
#include <QPainter>
#include <QPainterPath>
#include <QPointer>
#include <QProxyStyle>
#include <QSlider>
#include <QStyleFactory>
#include <QStyleHints>
#include <QStyleOption>
#include <QTabBar>
#include <QTimer>
#include <QToolTip>
#include <QTranslator>
#include <QTreeView>
#include <QWindow>

using namespace Qt::StringLiterals;

namespace
{

constexpr double corner = 4;

QPalette lightPalette()
{
    const struct {
        QPalette::ColorRole role;
        QRgb normal, disabled;
    } colours[] = {
        {QPalette::Window, 0xf4f5f6, 0xf4f5f6},
        {QPalette::WindowText, 0x333c47, 0xa3abb3},
        {QPalette::Base, 0xffffff, 0xf7f8f9},
        {QPalette::AlternateBase, 0xf6f8fa, 0xf6f8fa},
        {QPalette::Text, 0x333c47, 0xa3abb3},
        {QPalette::PlaceholderText, 0x7b8591, 0xb4bbc2},
        {QPalette::Button, 0xfdfdfe, 0xf4f5f6},
        {QPalette::ButtonText, 0x333c47, 0xa3abb3},
        {QPalette::BrightText, 0xffffff, 0xffffff},
        {QPalette::Highlight, 0x2f74b5, 0xb3c3d2},
        {QPalette::HighlightedText, 0xffffff, 0xffffff},
        {QPalette::Link, 0x2f74b5, 0xa3abb3},
        {QPalette::LinkVisited, 0x6a5aa0, 0xa3abb3},
        {QPalette::Light, 0xffffff, 0xffffff},
        {QPalette::Midlight, 0xe1e5e9, 0xe8ebee},
        {QPalette::Mid, 0xbcc4cc, 0xd5dade},
        {QPalette::Dark, 0x8a949e, 0xbcc4cc},
        {QPalette::Shadow, 0x59636e, 0x8a949e},
        {QPalette::ToolTipBase, 0xffffff, 0xffffff},
        {QPalette::ToolTipText, 0x333c47, 0x333c47},
#if QT_VERSION >= QT_VERSION_CHECK(6, 6, 0)
        {QPalette::Accent, 0x2f74b5, 0xb3c3d2},
#endif
    };
    QPalette palette;
    for (const auto &colour : colours) {
        palette.setColor(colour.role, QColor(colour.normal));
        palette.setColor(QPalette::Disabled, colour.role, QColor(colour.disabled));
    }
    return palette;
}

QColor faint(QColor colour, int alpha)
{
    colour.setAlpha(alpha);
    return colour;
}

void drawBox(QPainter *painter, const QRect &rect, const QColor &line, const QColor &fill, double radius = corner)
{
    painter->setPen(QPen(line, 1));
    painter->setBrush(fill);
    painter->drawRoundedRect(QRectF(rect).adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
}

/// An arrow of two strokes, pointing down; turned by the degrees.
void drawChevron(QPainter *painter, const QRectF &rect, const QColor &colour, double size = 7, double turn = 0)
{
    painter->save();
    painter->translate(rect.center());
    painter->rotate(turn);
    painter->setPen(QPen(colour, 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter->drawPolyline(QPolygonF{{-size / 2, -size / 4}, {0, size / 4}, {size / 2, -size / 4}});
    painter->restore();
}

/// Who scrolls a page must not change what the pointer comes across: the wheel goes on to the page.
class WheelStop : public QObject
{
public:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::Wheel)
            event->ignore();
        return event->type() == QEvent::Wheel;
    }
};

/// Esc closes an open list, and Qt would then still offer it to the window's shortcuts.
class ListEscape : public QObject
{
public:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::ShortcutOverride && static_cast<QKeyEvent *>(event)->key() == Qt::Key_Escape)
            event->accept();
        return false;
    }
};

/// Qt leaves too little beside the window's buttons, and names an untitled box after the program's file.
void makeRoomForTitle(QMessageBox &box)
{
    if (box.windowTitle().isEmpty())
        box.setWindowTitle(u"３Ｄドミバデザイナー"_s);
    QFont font = QApplication::font();
    font.setBold(true);
    const int width = QFontMetrics(font).horizontalAdvance(box.windowTitle()) + 110;
    if (auto *grid = qobject_cast<QGridLayout *>(box.layout()))
        grid->addItem(new QSpacerItem(width, 0), grid->rowCount(), 0, 1, grid->columnCount());
}

/// Also for menus and hints, for which a desktop may have its own.
void applyFontAndColours()
{
    QFont font(u"Noto Sans CJK JP"_s);
    font.setPixelSize(13);
    QApplication::setFont(font);
    QApplication::setPalette(lightPalette());
    QToolTip::setFont(font);
    QToolTip::setPalette(lightPalette());
}

/// When the desktop changes its theme, Qt takes over fonts and colours of it.
class ThemeWatch : public QObject
{
public:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::ThemeChange) {
            applyFontAndColours();
            followTextScale();
        }
        return false;
    }
};

class Look : public QProxyStyle
{
public:
    Look() : QProxyStyle(QStyleFactory::create(u"Fusion"_s)) {}

    QPalette standardPalette() const override { return lightPalette(); }

    using QProxyStyle::polish;
    void polish(QWidget *widget) override
    {
        QProxyStyle::polish(widget);
        if (qobject_cast<QComboBox *>(widget) || qobject_cast<QTabBar *>(widget) ||
            qobject_cast<QAbstractSpinBox *>(widget) || qobject_cast<QSlider *>(widget))
            widget->installEventFilter(&m_wheelStop);
        if (qobject_cast<QAbstractItemView *>(widget) && widget->window()->windowType() == Qt::Popup)
            widget->installEventFilter(&m_listEscape);
        if (widget->isWindow())
            widget->installEventFilter(&m_themeWatch);
        m_dialogKeys.follow(widget);
        m_onScreen.follow(widget);
        m_fullFields.follow(widget);
        if (widget->focusPolicy() == Qt::WheelFocus) // else the next keys go to what the wheel came across
            widget->setFocusPolicy(Qt::StrongFocus);
        // Qt's file dialog cuts types and dates off. It has no columns yet, and restores its former widths first.
        if (auto *list = qobject_cast<QTreeView *>(widget); list && qobject_cast<QFileDialog *>(list->window()))
            QTimer::singleShot(0, list->header(), [header = list->header()] {
                for (int column = 0; column < header->count(); ++column)
                    header->setSectionResizeMode(column, column ? QHeaderView::ResizeToContents : QHeaderView::Stretch);
            });
        // Qt makes the question for a name so narrow that its title is cut off.
        if (auto *edit = qobject_cast<QLineEdit *>(widget); edit && qobject_cast<QInputDialog *>(edit->parent()))
            edit->setMinimumWidth(320);
        if (auto *box = qobject_cast<QMessageBox *>(widget))
            makeRoomForTitle(*box);
    }

    QIcon standardIcon(StandardPixmap picture, const QStyleOption *option, const QWidget *widget) const override
    {
        switch (picture) {
        case SP_MessageBoxInformation:
            return Pictures::icon(u"message/information"_s);
        case SP_MessageBoxQuestion:
            return Pictures::icon(u"message/question"_s);
        case SP_MessageBoxWarning:
            return Pictures::icon(u"message/warning"_s);
        case SP_MessageBoxCritical:
            return Pictures::icon(u"message/error"_s);
        default:
            return QProxyStyle::standardIcon(picture, option, widget);
        }
    }

    int styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget,
                  QStyleHintReturn *result) const override
    {
        switch (hint) {
        case SH_DialogButtonBox_ButtonsHaveIcons:
        case SH_EtchDisabledText:
        case SH_ItemView_ActivateItemOnSingleClick:
            return 0;
        case SH_DialogButtonLayout:
            return 0; // OK before cancel, as in Japanese programs
        case SH_ScrollBar_LeftClickAbsolutePosition:
            return 0;
        default:
            return QProxyStyle::styleHint(hint, option, widget, result);
        }
    }

    int pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const override
    {
        switch (metric) {
        case PM_ScrollBarExtent:
            return 12;
        case PM_ScrollBarSliderMin:
            return 28;
        case PM_IndicatorWidth:
        case PM_IndicatorHeight:
        case PM_ExclusiveIndicatorWidth:
        case PM_ExclusiveIndicatorHeight:
            return 16;
        case PM_ButtonShiftHorizontal:
        case PM_ButtonShiftVertical:
            return 0;
        default:
            return QProxyStyle::pixelMetric(metric, option, widget);
        }
    }

    void drawPrimitive(PrimitiveElement element, const QStyleOption *option, QPainter *painter,
                       const QWidget *widget) const override
    {
        const QPalette &colours = option->palette;
        const bool enabled = option->state & State_Enabled, hover = enabled && option->state & State_MouseOver;
        const bool down = option->state & State_Sunken, on = option->state & State_On,
                   focus = option->state & State_HasFocus;
        const QColor accent = colours.color(QPalette::Highlight), line = colours.color(QPalette::Mid);
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        switch (element) {
        case PE_IndicatorCheckBox:
        case PE_IndicatorItemViewItemCheck: {
            const bool partly = option->state & State_NoChange, marked = on || partly;
            QRect box(0, 0, 14, 14);
            box.moveCenter(option->rect.center());
            drawBox(painter, box, marked || hover || focus ? accent : colours.color(QPalette::Dark),
                    marked ? accent : colours.color(QPalette::Base), 3);
            painter->setPen(
                QPen(colours.color(QPalette::HighlightedText), 1.8, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
            const QPointF at = box.topLeft();
            if (on)
                painter->drawPolyline(QPolygonF{at + QPointF(3.6, 7.3), at + QPointF(6, 9.7), at + QPointF(10.4, 4.5)});
            else if (partly)
                painter->drawLine(at + QPointF(4, 7), at + QPointF(10, 7));
            break;
        }
        case PE_IndicatorRadioButton: {
            QRectF circle(0, 0, 14, 14);
            circle.moveCenter(QRectF(option->rect).center());
            painter->setPen(QPen(on || hover || focus ? accent : colours.color(QPalette::Dark), on ? 4.2 : 1));
            painter->setBrush(colours.color(QPalette::Base));
            const double inset = on ? 2.4 : 0.5;
            painter->drawEllipse(circle.adjusted(inset, inset, -inset, -inset));
            break;
        }
        case PE_PanelButtonCommand: {
            if (qobject_cast<const QMenu *>(widget)) { // behind the picture of a checked entry
                const QColor strong = QApplication::palette().color(QPalette::Highlight);
                drawBox(painter, option->rect, faint(strong, 130), faint(strong, 46));
                break;
            }
            const auto *button = qstyleoption_cast<const QStyleOptionButton *>(option);
            const bool leading = button && button->features & QStyleOptionButton::DefaultButton;
            if (button && button->features & QStyleOptionButton::Flat && !down && !on && !hover)
                break;
            drawBox(painter, option->rect, enabled && (leading || focus || hover) ? accent : line,
                    colours.color(QPalette::Button));
            if (down || on || hover)
                drawBox(painter, option->rect, Qt::transparent, faint(accent, down || on ? 50 : 16));
            if (enabled && focus)
                drawBox(painter, option->rect.adjusted(1, 1, -1, -1), faint(accent, 130), Qt::transparent, corner - 1);
            break;
        }
        case PE_PanelButtonTool:
        case PE_IndicatorButtonDropDown:
            if (on || down || hover)
                drawBox(painter, option->rect, Qt::transparent, faint(accent, down ? 70 : on ? 46 : 22));
            if (on)
                drawBox(painter, option->rect, faint(accent, enabled ? 120 : 50), Qt::transparent);
            else if (focus && option->state & State_KeyboardFocusChange)
                drawBox(painter, option->rect, accent, Qt::transparent);
            break;
        case PE_PanelLineEdit: {
            const auto *frame = qstyleoption_cast<const QStyleOptionFrame *>(option);
            if (option->state & State_ReadOnly) // a text to read and to copy, which no box should promise to take
                break;
            if (frame && frame->lineWidth > 0)
                drawBox(painter, option->rect, focus && enabled ? accent : line, colours.color(QPalette::Base));
            else
                painter->fillRect(option->rect, colours.brush(QPalette::Base));
            break;
        }
        case PE_FrameGroupBox: // below its title
            drawBox(painter, option->rect.adjusted(0, option->fontMetrics.height() + 5, 0, 0),
                    colours.color(QPalette::Midlight), Qt::transparent);
            break;
        case PE_FrameFocusRect:
            drawBox(painter, option->rect, faint(accent, 150), Qt::transparent, 3);
            break;
        case PE_IndicatorArrowUp:
            drawChevron(painter, option->rect, colours.color(QPalette::ButtonText), 7, 180);
            break;
        case PE_IndicatorArrowDown:
            drawChevron(painter, option->rect, colours.color(QPalette::ButtonText));
            break;
        case PE_IndicatorArrowLeft:
            drawChevron(painter, option->rect, colours.color(QPalette::ButtonText), 7, 90);
            break;
        case PE_IndicatorArrowRight:
            drawChevron(painter, option->rect, colours.color(QPalette::ButtonText), 7, -90);
            break;
        default:
            QProxyStyle::drawPrimitive(element, option, painter, widget);
        }
        painter->restore();
    }

    void drawControl(ControlElement element, const QStyleOption *option, QPainter *painter,
                     const QWidget *widget) const override
    {
        const QPalette &colours = option->palette;
        switch (element) {
        case CE_MenuItem:
        case CE_MenuBarItem: {
            // A light mark, on which pictures stay legible.
            const auto *item = qstyleoption_cast<const QStyleOptionMenuItem *>(option);
            if (!item)
                break;
            QStyleOptionMenuItem light = *item;
            light.palette.setColor(QPalette::Highlight, QColor(0xdce8f3));
            light.palette.setColor(QPalette::HighlightedText, colours.color(QPalette::Text));
            QProxyStyle::drawControl(element, &light, painter, widget);
            return;
        }
        case CE_ToolBar: {
            const auto *bar = qstyleoption_cast<const QStyleOptionToolBar *>(option);
            const QRect rect = option->rect;
            painter->fillRect(rect, colours.color(QPalette::Button));
            if (bar && bar->toolBarArea == Qt::TopToolBarArea)
                painter->fillRect(rect.left(), rect.bottom(), rect.width(), 1, colours.color(QPalette::Midlight));
            else if (bar && bar->toolBarArea & (Qt::LeftToolBarArea | Qt::RightToolBarArea))
                painter->fillRect(bar->toolBarArea == Qt::LeftToolBarArea ? rect.right() : rect.left(), rect.top(), 1,
                                  rect.height(), colours.color(QPalette::Midlight));
            return;
        }
        case CE_TabBarTabShape: {
            const auto *tab = qstyleoption_cast<const QStyleOptionTab *>(option);
            if (!tab || tab->shape != QTabBar::RoundedNorth)
                break;
            const bool selected = tab->state & State_Selected, hover = tab->state & State_MouseOver;
            const QRect rect = tab->rect.adjusted(0, selected ? 0 : 2, 0, 0);
            painter->save();
            painter->setRenderHint(QPainter::Antialiasing);
            painter->setClipRect(rect.adjusted(0, 0, 0, selected ? 1 : -1));
            drawBox(painter, rect.adjusted(0, 0, 0, 6), colours.color(selected ? QPalette::Mid : QPalette::Midlight),
                    selected ? colours.color(QPalette::Base)
                    : hover  ? colours.color(QPalette::Button)
                             : colours.color(QPalette::Window));
            if (selected)
                painter->fillRect(rect.left() + 4, rect.top(), rect.width() - 8, 2, colours.color(QPalette::Highlight));
            painter->restore();
            return;
        }
        case CE_ProgressBarGroove:
            painter->save();
            painter->setRenderHint(QPainter::Antialiasing);
            drawBox(painter, option->rect, colours.color(QPalette::Mid), colours.color(QPalette::Base));
            painter->restore();
            return;
        case CE_ProgressBarContents: {
            const auto *bar = qstyleoption_cast<const QStyleOptionProgressBar *>(option);
            if (!bar || bar->maximum <= bar->minimum || !(bar->state & State_Horizontal))
                break; // a busy bar moves by itself
            const double part = double(bar->progress - bar->minimum) / (double(bar->maximum) - bar->minimum);
            QRectF done = QRectF(option->rect).adjusted(2, 2, -2, -2);
            done.setWidth(done.width() * qBound(0.0, part, 1.0));
            painter->save();
            painter->setRenderHint(QPainter::Antialiasing);
            painter->setPen(Qt::NoPen);
            painter->setBrush(colours.color(QPalette::Highlight));
            painter->drawRoundedRect(done, 2.5, 2.5);
            painter->restore();
            return;
        }
        default:
            break;
        }
        QProxyStyle::drawControl(element, option, painter, widget);
    }

    QRect subElementRect(SubElement element, const QStyleOption *option, const QWidget *widget) const override
    {
        const QRect rect = QProxyStyle::subElementRect(element, option, widget);
        return element == SE_LineEditContents ? rect.adjusted(3, 0, -3, 0) : rect;
    }

    QRect subControlRect(ComplexControl control, const QStyleOptionComplex *option, SubControl part,
                         const QWidget *widget) const override
    {
        if (control == CC_GroupBox && part == SC_GroupBoxFrame) // in newer versions of Qt without the title
            return option->rect;
        const auto *bar = qstyleoption_cast<const QStyleOptionSlider *>(option);
        if (control != CC_ScrollBar || !bar)
            return QProxyStyle::subControlRect(control, option, part, widget);
        // No arrows at the ends: the whole length is for the slider.
        const bool across = bar->orientation == Qt::Horizontal;
        const int length = across ? bar->rect.width() : bar->rect.height();
        const qint64 range = qint64(bar->maximum) - bar->minimum;
        int slider = length;
        if (range > 0)
            slider = int(qBound(qint64(qMin(length, pixelMetric(PM_ScrollBarSliderMin, option, widget))),
                                qint64(length) * bar->pageStep / (range + bar->pageStep), qint64(length)));
        const int at =
            sliderPositionFromValue(bar->minimum, bar->maximum, bar->sliderPosition, length - slider, bar->upsideDown);
        const auto piece = [&](int from, int size) {
            return across ? QRect(bar->rect.x() + from, bar->rect.y(), size, bar->rect.height())
                          : QRect(bar->rect.x(), bar->rect.y() + from, bar->rect.width(), size);
        };
        switch (part) {
        case SC_ScrollBarSlider:
            return piece(at, slider);
        case SC_ScrollBarGroove:
            return bar->rect;
        case SC_ScrollBarSubPage:
            return piece(0, at);
        case SC_ScrollBarAddPage:
            return piece(at + slider, length - at - slider);
        default:
            return {};
        }
    }

    void drawComplexControl(ComplexControl control, const QStyleOptionComplex *option, QPainter *painter,
                            const QWidget *widget) const override
    {
        const QPalette &colours = option->palette;
        const bool enabled = option->state & State_Enabled, hover = enabled && option->state & State_MouseOver;
        const bool focus = enabled && option->state & State_HasFocus;
        const QColor accent = colours.color(QPalette::Highlight), text = colours.color(QPalette::ButtonText);
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        if (control == CC_ScrollBar) {
            const QRect slider = proxy()->subControlRect(CC_ScrollBar, option, SC_ScrollBarSlider, widget);
            painter->fillRect(option->rect, colours.color(QPalette::Window));
            painter->setPen(Qt::NoPen);
            const bool held =
                option->activeSubControls & SC_ScrollBarSlider && option->state & (State_Sunken | State_MouseOver);
            painter->setBrush(colours.color(held ? QPalette::Dark : QPalette::Mid));
            if (const auto *bar = qstyleoption_cast<const QStyleOptionSlider *>(option);
                bar && bar->maximum > bar->minimum)
                painter->drawRoundedRect(QRectF(slider).adjusted(2.5, 2.5, -2.5, -2.5), 3.5, 3.5);
        } else if (const auto *combo = qstyleoption_cast<const QStyleOptionComboBox *>(option);
                   control == CC_ComboBox && combo) {
            const QRect arrow = proxy()->subControlRect(CC_ComboBox, option, SC_ComboBoxArrow, widget);
            if (combo->frame)
                drawBox(painter, option->rect, focus || hover ? accent : colours.color(QPalette::Mid),
                        colours.color(combo->editable ? QPalette::Base : QPalette::Button));
            if (option->state & State_On)
                drawBox(painter, option->rect, Qt::transparent, faint(accent, 30));
            drawChevron(painter, arrow, text);
        } else if (const auto *spin = qstyleoption_cast<const QStyleOptionSpinBox *>(option);
                   control == CC_SpinBox && spin) {
            if (spin->frame)
                drawBox(painter, option->rect, focus ? accent : colours.color(QPalette::Mid),
                        colours.color(QPalette::Base));
            const std::pair<SubControl, QAbstractSpinBox::StepEnabledFlag> halves[] = {
                {SC_SpinBoxUp, QAbstractSpinBox::StepUpEnabled}, {SC_SpinBoxDown, QAbstractSpinBox::StepDownEnabled}};
            for (const auto &[half, flag] : halves) {
                const QRect rect = proxy()->subControlRect(CC_SpinBox, option, half, widget);
                if (!rect.isValid())
                    continue;
                if (option->activeSubControls == half && (hover || option->state & State_Sunken))
                    painter->fillRect(rect.adjusted(0, 1, -1, -1),
                                      faint(accent, option->state & State_Sunken ? 70 : 26));
                drawChevron(painter, rect, spin->stepEnabled & flag ? text : colours.color(QPalette::Mid), 6,
                            half == SC_SpinBoxUp ? 180 : 0);
            }
        } else {
            painter->setRenderHint(QPainter::Antialiasing, false);
            QProxyStyle::drawComplexControl(control, option, painter, widget);
        }
        painter->restore();
    }

private:
    WheelStop m_wheelStop;
    ListEscape m_listEscape;
    ThemeWatch m_themeWatch;
    DialogKeys m_dialogKeys;
    KeepOnScreen m_onScreen;
    FullFields m_fullFields;
};

/// Qt's own texts, and one that its Japanese ones lack.
class QtTexts : public QTranslator
{
public:
    using QTranslator::QTranslator;
    QString translate(const char *context, const char *text, const char *meaning, int number) const override
    {
        if (qstrcmp(context, "QAbstractFileIconProvider") == 0 && qstrcmp(text, "Folder") == 0)
            return u"フォルダー"_s;
        return QTranslator::translate(context, text, meaning, number);
    }
};

/// When two dialogs close at once, the desktop may give the keys to the one that is just going, and they reach no one.
void passKeysOn(QWindow *focused)
{
    static QMetaObject::Connection hiding;
    QObject::disconnect(hiding);
    QList<QPointer<QWindow>> owners;
    for (QWindow *owner = focused; owner; owner = owner->transientParent())
        owners += owner;
    if (owners.size() < 2)
        return;
    hiding = QObject::connect(focused, &QWindow::visibleChanged, qApp, [owners](bool visible) {
        if (visible)
            return;
        QTimer::singleShot(200, qApp, [owners] {
            const auto next = std::ranges::find_if(owners, [](QWindow *owner) { return owner && owner->isVisible(); });
            if (QWindow *dialog = QGuiApplication::modalWindow(); !QGuiApplication::focusWindow() && dialog)
                dialog->requestActivate();
            else if (!QGuiApplication::focusWindow() && next != owners.end())
                (*next)->requestActivate();
        });
    });
}

} // namespace

void applyStyle(QApplication &application)
{
    QLocale::setDefault(QLocale(QLocale::Japanese, QLocale::Japan));
    auto *texts = new QtTexts(&application);
    if (texts->load(u"qtbase_ja"_s, QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        application.installTranslator(texts);

    QObject::connect(&application, &QGuiApplication::focusWindowChanged, &application, passKeysOn);

    QIcon::setThemeName(u"breeze"_s);
    application.setStyle(new Look);
    applyFontAndColours();
    // Those of the desktop have its look, and on some a click beside them leaves the program waiting for ever.
    QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs);
#if QT_VERSION >= QT_VERSION_CHECK(6, 8, 0)
    QGuiApplication::styleHints()->setColorScheme(Qt::ColorScheme::Light);
#endif
    followTextScale();
}

QFont fixedPitchFont()
{
    QFont font = QApplication::font();
    font.setFamilies({u"Noto Sans Mono CJK JP"_s, u"monospace"_s});
    return font;
}
