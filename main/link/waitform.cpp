#include "main/link/waitform.h"

#include <QDialog>
#include <QLabel>
#include <QProgressBar>
#include <QScopedValueRollback>
#include <QTimer>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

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
        QDialog notice(&m_owner, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint);
        notice.setObjectName(u"WaitForm"_s);
        notice.setWindowTitle(u"処理中です。しばらくお待ちください。"_s);
        notice.setCursor(Qt::WaitCursor);
        auto *progress = new QProgressBar;
        progress->setRange(0, 0);
        auto *layout = new QVBoxLayout(&notice);
        layout->setSizeConstraint(QLayout::SetFixedSize);
        layout->addWidget(new QLabel(u"ほかのプログラムの応答を待っています。Escキーで中止できます。"_s));
        layout->addWidget(progress);
        const QScopedValueRollback shown(m_notice, &notice);
        notice.exec();
    }
    return std::exchange(m_over, true);
}
