#include "main/link/waitform.h"

#include "exchange/identity.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

static std::unique_ptr<QDialog> makeNotice(QWidget &owner, const QString &title, const QString &text)
{
    auto notice = std::make_unique<QDialog>(&owner, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint);
    notice->setObjectName(u"WaitForm"_s);
    notice->setWindowTitle(title);
    notice->setCursor(Qt::WaitCursor);
    auto *layout = new QVBoxLayout(notice.get());
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->addWidget(new QLabel(text));
    return notice;
}

WaitForm::WaitForm(QWidget &owner) : m_owner(owner), m_label(u"ファイルを読み込んでいます。しばらくお待ちください。"_s)
{
}

WaitForm::~WaitForm() = default;

void WaitForm::end()
{
    m_over = true;
    m_loop.quit();
    if (m_notice)
        m_notice->accept();
}

void WaitForm::waitUnseen(int milliseconds)
{
    QTimer limit;
    limit.callOnTimeout(&m_loop, &QEventLoop::quit);
    if (milliseconds > 0)
        limit.start(milliseconds);
    m_loop.exec(QEventLoop::ExcludeUserInputEvents);
}

bool WaitForm::WaitForEvent(int milliseconds)
{
    constexpr int unnoticed = 400;
    const bool mayShow = milliseconds <= 0 && m_owner.isVisible();
    waitUnseen(mayShow ? unnoticed : milliseconds);
    if (mayShow && !m_over) {
        m_notice = makeNotice(m_owner, u"処理中です。しばらくお待ちください。"_s,
                              u"他のプログラムの応答を待っています。Escキーで中止できます。"_s);
        auto *progress = new QProgressBar;
        progress->setRange(0, 0);
        m_notice->layout()->addWidget(progress);
        m_notice->exec();
    }
    return std::exchange(m_over, true);
}

void WaitForm::show()
{
    m_notice = makeNotice(m_owner, SuiteTitle.toString(), m_label);
    m_notice->show();
    for (const QDeadlineTimer patience(200); !m_notice->windowHandle()->isExposed() && !patience.hasExpired();)
        waitUnseen(5);
    m_notice->repaint();
}

bool WaitForm::Execute(int milliseconds)
{
    show();
    if (!m_over)
        waitUnseen(milliseconds);
    m_notice.reset();
    return std::exchange(m_over, true);
}
