#include "controls/progressbox.h"

#include <QtWidgets>
#include <future>

using namespace Qt::StringLiterals;

namespace
{
constexpr int Patience = 400; // milliseconds without a window
constexpr int TextWidth = 360;
} // namespace

ProgressBox::ProgressBox(QWidget *owner, const QString &title, const QString &text)
    : QWidget(owner, Qt::Dialog), m_text(new QLabel(text)), m_detail(new QLabel), m_bar(new QProgressBar),
      m_cancel(new QPushButton(u"キャンセル"_s))
{
    setWindowTitle(title);
    setWindowModality(Qt::ApplicationModal);
    m_text->setMinimumWidth(TextWidth);
    m_text->setTextFormat(Qt::PlainText);
    m_detail->setTextFormat(Qt::PlainText);
    m_detail->setForegroundRole(QPalette::PlaceholderText);
    m_bar->setTextVisible(false);
    m_bar->setValue(0);
    m_cancel->setShortcut(Qt::Key_Escape);
    connect(m_cancel, &QPushButton::clicked, this, &ProgressBox::cancel);

    auto *column = new QVBoxLayout(this);
    column->addWidget(m_text);
    column->addWidget(m_detail);
    column->addWidget(m_bar);
    column->addWidget(m_cancel, 0, Qt::AlignRight);
    column->setSizeConstraint(QLayout::SetFixedSize);
    m_detail->hide();
    m_age.start();
}

void ProgressBox::setText(const QString &text)
{
    if (!m_cancelled)
        m_text->setText(text);
}

void ProgressBox::setDetail(const QString &detail)
{
    m_detail->setText(fontMetrics().elidedText(detail, Qt::ElideMiddle, TextWidth));
    m_detail->show();
}

void ProgressBox::setPercent(int percent)
{
    if (m_cancelled)
        return;
    m_bar->setMaximum(percent < 0 ? 0 : 100);
    m_bar->setValue(std::max(percent, 0));
}

void ProgressBox::appear()
{
    if (isVisible() || m_silent)
        return;
    adjustSize();
    const QWidget *over = parentWidget() ? parentWidget()->window() : QApplication::activeWindow();
    if (!testAttribute(Qt::WA_Moved))
        move((over ? over->frameGeometry() : screen()->availableGeometry()).center() - rect().center());
    show();
}

bool ProgressBox::goOn()
{
    if (m_age.hasExpired(Patience))
        appear();
    if (isVisible())
        QCoreApplication::processEvents();
    else if (m_age.hasExpired(Patience))
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    return !m_cancelled;
}

void ProgressBox::run(const std::function<void()> &work, const std::function<void()> &look)
{
    std::future<void> result = std::async(work); // on this thread where no other can be had
    while (result.wait_for(std::chrono::milliseconds(15)) == std::future_status::timeout) {
        look();
        goOn();
    }
    result.get();
}

void ProgressBox::closeEvent(QCloseEvent *event)
{
    cancel();
    event->ignore();
}

void ProgressBox::cancel()
{
    setText(u"キャンセルしています…"_s);
    m_cancel->setEnabled(false);
    m_bar->setEnabled(false);
    repaint();
    if (!std::exchange(m_cancelled, true) && onCancel)
        onCancel();
}
