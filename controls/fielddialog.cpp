#include "controls/fielddialog.h"

#include "controls/maylose.h"

#include <QBoxLayout>
#include <QCloseEvent>
#include <QDialogButtonBox>
#include <QKeyEvent>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace
{

void collectInputs(const QLayout *layout, QList<QWidget *> &inputs)
{
    for (int i = 0; i < layout->count(); ++i) {
        QLayoutItem *item = layout->itemAt(i);
        QWidget *widget = item->widget();
        if (const QLayout *inner = widget ? widget->layout() : item->layout())
            collectInputs(inner, inputs);
        else if (widget && widget->focusPolicy() & Qt::TabFocus)
            inputs.append(widget);
    }
}

} // namespace

FieldDialog::FieldDialog(QWidget *parent) : QDialog(parent), m_buttons(new QDialogButtonBox(this))
{
    m_buttons->hide(); // a window without OK and cancel lays itself out
    m_ok = m_buttons->addButton(u"OK"_s, QDialogButtonBox::AcceptRole);
    m_ok->setDefault(true);
    m_buttons->addButton(u"キャンセル"_s, QDialogButtonBox::RejectRole);
    connect(m_buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(m_buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

QPushButton *FieldDialog::addButton(const QString &caption, std::function<void()> command)
{
    QPushButton *button = m_buttons->addButton(caption, QDialogButtonBox::ResetRole);
    connect(button, &QPushButton::clicked, command);
    return button;
}

void FieldDialog::setContent(QVBoxLayout *content, bool enterCloses)
{
    m_enterCloses = enterCloses;
    content->addSpacing(4);
    content->addWidget(m_buttons);
    content->setSizeConstraint(QLayout::SetFixedSize);
    setLayout(content);
    m_buttons->show();
    m_fields.show();

    QList<QWidget *> inputs;
    collectInputs(content, inputs);
    for (int i = 1; i < inputs.size(); ++i)
        setTabOrder(inputs[i - 1], inputs[i]);
    const auto isOtherOption = [](QWidget *input) {
        const auto *option = qobject_cast<QRadioButton *>(input);
        return option && !option->isChecked();
    };
    inputs.removeIf([&](QWidget *input) { return !input->isEnabled() || isOtherOption(input); });
    if (!inputs.isEmpty())
        inputs.first()->setFocus();
    for (NumberEdit *edit : findChildren<NumberEdit *>())
        edit->installEventFilter(this);
}

void FieldDialog::done(int result)
{
    if (result != Accepted || checkNumbers(this))
        QDialog::done(result);
}

void FieldDialog::closeEvent(QCloseEvent *event)
{
    if (!isVisible() || !holdsWork())
        return QDialog::closeEvent(event);
    closeAfterQuestion(*this);
    event->setAccepted(!isVisible()); // else Qt would keep the closed window for ever
}

void FieldDialog::keyPressEvent(QKeyEvent *event)
{
    if (event->matches(QKeySequence::Cancel) && holdsWork())
        closeAfterQuestion(*this);
    else
        QDialog::keyPressEvent(event);
}

bool FieldDialog::eventFilter(QObject *watched, QEvent *event)
{
    auto *edit = qobject_cast<NumberEdit *>(watched);
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event)->key() : 0;
    if (!edit || (key != Qt::Key_Return && key != Qt::Key_Enter))
        return QDialog::eventFilter(watched, event);
    if (m_enterCloses)
        m_ok->click();
    else if (edit->check())
        edit->selectAll();
    return true;
}
