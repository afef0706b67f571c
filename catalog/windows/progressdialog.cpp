#include "catalog/windows/progressdialog.h"

#include <QtWidgets>
#include <future>

using namespace Qt::StringLiterals;

namespace
{
constexpr int Patience = 300; // milliseconds without a window
constexpr int TextWidth = 360;
} // namespace

qdProgressDialog::qdProgressDialog(QWidget *owner, const QString &text, int percent)
    : QWidget(owner, Qt::Dialog), m_detail(new QLabel), m_text(new QLabel), m_bar(new QProgressBar)
{
    setWindowTitle(u"実行中・・・"_s);
    setWindowModality(Qt::ApplicationModal);
    m_text->setMinimumWidth(TextWidth);
    m_detail->setTextFormat(Qt::PlainText);
    m_bar->setTextVisible(false);
    auto *cancel = new QPushButton(u"キャンセル"_s);
    cancel->setShortcut(Qt::Key_Escape);
    connect(cancel, &QPushButton::clicked, this, [this] { progress.cancelled = true; });

    auto *layout = new QVBoxLayout(this);
    layout->addWidget(m_text);
    layout->addWidget(m_detail);
    layout->addWidget(m_bar);
    layout->addWidget(cancel, 0, Qt::AlignRight);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    m_detail->hide();
    progress.step(percent, text);
    m_age.start();
}

void qdProgressDialog::showState()
{
    const Progress::State state = progress.state();
    m_text->setText(state.text);
    m_detail->setText(fontMetrics().elidedText(state.detail, Qt::ElideMiddle, TextWidth));
    m_bar->setMaximum(state.percent > 0 ? 100 : 0);
    m_bar->setValue(state.percent);
    if (isVisible() || m_silent)
        return;
    adjustSize();
    if (parentWidget() && !testAttribute(Qt::WA_Moved))
        move(parentWidget()->window()->frameGeometry().center() - rect().center());
    show();
}

bool qdProgressDialog::goOn()
{
    if (isVisible() || m_age.hasExpired(Patience)) {
        showState();
        QCoreApplication::processEvents(isVisible() ? QEventLoop::AllEvents : QEventLoop::ExcludeUserInputEvents);
    }
    return !progress.cancelled;
}

void qdProgressDialog::run(const std::function<void()> &work)
{
    std::future<void> result = std::async(std::launch::async, work);
    while (result.wait_for(std::chrono::milliseconds(15)) != std::future_status::ready)
        goOn();
    result.get();
}

HttpProgress qdProgressDialog::watchingTransfer()
{
    if (m_silent)
        return {};
    showState();
    return [this](qint64, qint64) { return !progress.cancelled; };
}

void qdProgressDialog::closeEvent(QCloseEvent *event)
{
    progress.cancelled = true;
    event->ignore();
}

qdProgressDialog2::qdProgressDialog2(QWidget *owner, const QString &text, int percent)
    : qdProgressDialog(owner, text, percent)
{
    m_detail->show();
    m_detail->setEnabled(!owner);
    if (!owner)
        setWindowTitle(u"パーツ・テクスチャ 検索中"_s);
}
