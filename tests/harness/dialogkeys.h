#pragma once
// What a dialog owes to who works by keys, and to small screens.

#include <QTest>
#include <QtWidgets>

namespace dialogkeys
{

inline QString nameOf(const QWidget *widget)
{
    const auto *button = qobject_cast<const QAbstractButton *>(widget);
    const QString said = button ? button->text() : widget->accessibleName();
    return QLatin1String(widget->metaObject()->className()) + u' ' + (said.isEmpty() ? widget->objectName() : said);
}

/// Tab goes from the first field through all of them, and comes back.
inline void checkTab(QWidget &window, QStringList &amiss)
{
    QSet<const QWidget *> reached;
    if (!window.focusWidget())
        QTest::keyClick(&window, Qt::Key_Tab);
    const QWidget *const first = window.focusWidget();
    if (!first)
        return void(amiss += QStringLiteral("nothing has the keys"));
    while (!reached.contains(window.focusWidget())) {
        reached += window.focusWidget();
        QTest::keyClick(window.focusWidget(), Qt::Key_Tab);
    }
    if (window.focusWidget() != first)
        amiss += QStringLiteral("Tab is caught at ") + nameOf(window.focusWidget());
    for (const QWidget *widget : window.findChildren<QWidget *>())
        if (widget->window() == &window && widget->isVisible() && widget->isEnabled() && !widget->focusProxy() &&
            widget->focusPolicy() & Qt::TabFocus && !reached.contains(widget))
            amiss += QStringLiteral("Tab never reaches ") + nameOf(widget);
}

/// Enter presses the default button from every field that has no use of its own for it.
inline void checkEnter(QWidget &window, QStringList &amiss)
{
    const auto buttons = window.findChildren<QPushButton *>();
    for (QWidget *field : window.findChildren<QWidget *>()) {
        if (field->window() != &window || !field->isVisible() || !field->isEnabled() ||
            !(field->focusPolicy() & Qt::TabFocus) || field->focusProxy() || field->inherits("QPushButton") ||
            field->inherits("QAbstractScrollArea") || field->inherits("QToolButton") ||
            field->accessibleName() == QStringLiteral("場所")) // goes there
            continue;
        field->setFocus();
        const auto standard = std::ranges::find_if(buttons, [](auto *button) { return button->isDefault(); });
        if (standard == buttons.end() || !(*standard)->isVisible() || !(*standard)->isEnabled())
            continue;
        auto *text = qobject_cast<QLineEdit *>(field);
        if (text)
            text->deselect();
        QPushButton &ok = **standard;
        const QSignalBlocker quiet(ok);
        ok.setCheckable(true); // tells whether it was pressed
        QTest::keyClick(field, Qt::Key_Return);
        const bool taken = text && text->hasSelectedText(); // the number alone, and the next one can be typed
        if (!ok.isChecked() && !taken)
            amiss += QStringLiteral("Enter does not press %1 from %2").arg(ok.text(), nameOf(field));
        ok.setCheckable(false);
    }
}

/// No two things in sight answer to the same key.
inline void checkAccessKeys(QWidget &window, QStringList &amiss)
{
    QHash<QString, QString> taken;
    const auto take = [&](const QString &caption) {
        const QString key = QKeySequence::mnemonic(caption).toString();
        if (!key.isEmpty() && taken.contains(key))
            amiss += QStringLiteral("%1 belongs to %2 and %3").arg(key, taken[key], caption);
        taken.insert(key, caption);
    };
    for (const QWidget *widget : window.findChildren<QWidget *>()) {
        if (widget->window() != &window || !widget->isVisible())
            continue;
        if (const auto *button = qobject_cast<const QAbstractButton *>(widget))
            take(button->text());
        else if (const auto *label = qobject_cast<const QLabel *>(widget); label && label->buddy())
            take(label->text());
        else if (const auto *group = qobject_cast<const QGroupBox *>(widget))
            take(group->title());
        else if (const auto *tabs = qobject_cast<const QTabBar *>(widget))
            for (int i = 0; i < tabs->count(); ++i)
                take(tabs->tabText(i));
        else if (const auto *menus = qobject_cast<const QMenuBar *>(widget))
            for (const QAction *menu : menus->actions())
                take(menu->isVisible() ? menu->text() : QString());
    }
}

/// The window is no larger than its screen, and the buttons that close it are in sight.
inline void checkPlace(const QWidget &window, QStringList &amiss)
{
    if (const QSize room = window.screen()->availableSize(); window.frameSize().boundedTo(room) != window.frameSize())
        amiss += QStringLiteral("its %1 × %2 pixels are more than the screen has")
                     .arg(window.frameSize().width())
                     .arg(window.frameSize().height());
    for (const QDialogButtonBox *box : window.findChildren<QDialogButtonBox *>())
        for (const QAbstractButton *button : box->buttons())
            if (button->isVisible() && button->visibleRegion().boundingRect() != button->rect())
                amiss += nameOf(button) + QStringLiteral(" is out of sight");
}

} // namespace dialogkeys

/// All that is amiss with a window that is open, on each of its pages.
inline QStringList amissInDialog(QWidget &window)
{
    QStringList amiss;
    dialogkeys::checkPlace(window, amiss);
    // A screen of 1920 × 1080 at 150 %, without the desktop's panels and the window's title.
    const int height = std::max(window.minimumHeight(), window.minimumSizeHint().height());
    if (height > 620)
        amiss += QStringLiteral("it needs %1 pixels of height").arg(height);
    QFont title = QApplication::font();
    title.setBold(true);
    // Beside the title stand the window's picture and three buttons.
    if (const int width = QFontMetrics(title).horizontalAdvance(window.windowTitle()) + 100; width > window.width())
        amiss += QStringLiteral("its title needs %1 pixels, %2 are there").arg(width).arg(window.width());
    if (window.windowTitle().isEmpty())
        amiss += QStringLiteral("it has no title");
    QPointer<QWidget> there = &window;
    const auto checkPage = [&] {
        dialogkeys::checkAccessKeys(window, amiss);
        dialogkeys::checkTab(window, amiss);
        if (there)
            dialogkeys::checkEnter(window, amiss);
    };
    checkPage();
    for (QTabWidget *pages : window.findChildren<QTabWidget *>())
        for (int page = pages->count() - 1; page >= 0 && there; --page)
            if (page != pages->currentIndex()) {
                pages->setCurrentIndex(page);
                checkPage();
            }
    amiss.removeDuplicates();
    return amiss;
}
