#include "controls/typedtext.h"

#include <QApplication>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QKeyEvent>
#include <QPushButton>
#include <QShortcutEvent>

TypedText::TypedText(QLineEdit &field, std::function<bool()> take)
    : QObject(&field), m_field(field), m_take(std::move(take))
{
    connect(&field, &QLineEdit::textEdited, this, [this] { qApp->installEventFilter(this); });
    field.installEventFilter(this);
}

TypedText::TypedText(QLineEdit &field)
    : TypedText(field, [&field] {
          emit field.editingFinished();
          field.setModified(false);
          return true;
      })
{
}

bool TypedText::isCancel(const QWidget *widget)
{
    auto *button = qobject_cast<const QPushButton *>(widget);
    auto *box = button ? qobject_cast<QDialogButtonBox *>(button->parentWidget()) : nullptr;
    return box && box->buttonRole(const_cast<QPushButton *>(button)) == QDialogButtonBox::RejectRole;
}

/// A shortcut may have no widget. The keys that a field leaves over come to those around it.
bool TypedText::isLeftBy(const QWidget *target, bool press) const
{
    const QWidget *modal = QApplication::activeModalWidget();
    if (!m_field.isEnabled() || QApplication::activePopupWidget() || (modal && modal != m_field.window()))
        return false;
    const bool around = target && target->isAncestorOf(&m_field);
    return !target ||
           (target != &m_field && !isCancel(target) && (!around || (press && qobject_cast<const QComboBox *>(target))));
}

bool TypedText::eventFilter(QObject *watched, QEvent *event)
{
    if (!m_field.isModified() || !m_field.window()->isVisible()) {
        qApp->removeEventFilter(this);
        const bool isUndo = watched == &m_field && event->type() == QEvent::ShortcutOverride &&
                            static_cast<QKeyEvent *>(event)->matches(QKeySequence::Undo);
        if (isUndo)
            event->ignore(); // the field would keep it for the text that has been taken
        return isUndo;
    }
    const auto *target = qobject_cast<QWidget *>(watched);
    if (event->type() == QEvent::Shortcut &&
        static_cast<QShortcutEvent *>(event)->key() == QKeySequence(Qt::Key_Escape))
        return false; // it gives the text up
    const bool press = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick;
    return ((target && (press || event->type() == QEvent::KeyPress)) || event->type() == QEvent::Shortcut) &&
           isLeftBy(target, press) && !m_take();
}
