#include "controls/dialogkeys.h"

#include <QApplication>
#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QKeyEvent>
#include <QPushButton>
#include <QRadioButton>
#include <QRegularExpression>
#include <QWindow>

using namespace Qt::StringLiterals;

namespace
{

QPushButton *defaultButton(const QDialog &dialog)
{
    const auto buttons = dialog.findChildren<QPushButton *>();
    const auto found = std::ranges::find_if(buttons, &QPushButton::isDefault);
    return found == buttons.end() ? nullptr : *found;
}

bool isNotice(const QDialog &dialog)
{
    return std::ranges::none_of(dialog.findChildren<QWidget *>(), [&](const QWidget *widget) {
        return !qobject_cast<const QPushButton *>(widget) && !qobject_cast<const QCheckBox *>(widget) &&
               widget->focusPolicy() & Qt::TabFocus && widget->isVisibleTo(&dialog);
    });
}

void begin(const QDialog &dialog)
{
    QPushButton *standard = defaultButton(dialog);
    if (!standard)
        return;
    // One that was chosen before it came into its dialog would lose to any other that had the focus.
    standard->setDefault(false);
    standard->setDefault(true);
    if (isNotice(dialog))
        standard->setFocus();
}

/// Some desktops give these an access key, which a field of the dialog has, too.
void dropDesktopsKeys(const QDialogButtonBox &box)
{
    static const QRegularExpression withKey(u"^(?:(OK|キャンセル|閉じる)\\(&.\\)|&(OK))$"_s);
    for (QAbstractButton *button : box.buttons())
        if (const auto match = withKey.match(button->text()); match.hasMatch())
            button->setText(match.captured(1) + match.captured(2));
}

/// Some desktops give the keys to a window that was clicked though a dialog blocks it. Esc and Enter would do nothing.
void returnKeysToDialog(const QWindow *focus)
{
    const QWidget *modal = QApplication::activeModalWidget();
    QWindow *dialog = modal ? modal->windowHandle() : nullptr;
    if (!focus || !dialog || focus == dialog || dialog->isAncestorOf(focus))
        return;
    if (dialog->modality() == Qt::ApplicationModal || focus->isAncestorOf(dialog))
        dialog->requestActivate();
}

/// The chosen one among the options that exclude this one; null when it is that itself.
QAbstractButton *chosenInsteadOf(const QRadioButton &option)
{
    if (option.isChecked())
        return nullptr;
    if (option.group())
        return option.group()->checkedButton();
    for (auto *other : option.parentWidget()->findChildren<QRadioButton *>(Qt::FindDirectChildrenOnly))
        if (other->isChecked() && !other->group())
            return other;
    return nullptr;
}

} // namespace

DialogKeys::DialogKeys() { connect(qApp, &QGuiApplication::focusWindowChanged, this, &returnKeysToDialog); }

void DialogKeys::follow(QWidget *widget)
{
    const bool pressedByEnter = qobject_cast<QCheckBox *>(widget) || qobject_cast<QRadioButton *>(widget) ||
                                qobject_cast<QComboBox *>(widget) || qobject_cast<QGroupBox *>(widget);
    if (pressedByEnter || qobject_cast<QDialog *>(widget) || qobject_cast<QDialogButtonBox *>(widget))
        widget->installEventFilter(this);
}

bool DialogKeys::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::Show) {
        if (auto *box = qobject_cast<QDialogButtonBox *>(watched)) {
            box->setFocusProxy(nullptr); // Tab would come back to the first button for ever
            dropDesktopsKeys(*box);
        } else if (const auto *dialog = qobject_cast<QDialog *>(watched)) {
            begin(*dialog);
        }
    } else if (event->type() == QEvent::FocusIn && watched->inherits("QRadioButton")) {
        const Qt::FocusReason reason = static_cast<QFocusEvent *>(event)->reason();
        QAbstractButton *chosen = chosenInsteadOf(*static_cast<QRadioButton *>(watched));
        if (chosen && chosen->isEnabled() && (reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason)) {
            chosen->setFocus(reason);
            return true;
        }
    } else if (event->type() == QEvent::KeyPress && !watched->inherits("QDialog")) {
        const int key = static_cast<QKeyEvent *>(event)->key();
        if (key == Qt::Key_Return || key == Qt::Key_Enter) {
            event->ignore(); // it goes on to the dialog
            return true;
        }
    }
    return false;
}
