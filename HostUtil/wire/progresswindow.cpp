/*
 * One shared pointer carries a cancellable box through its life: made hidden, shown on request,
 * fed with counts whose answer says whether to go on, then released.
 */
#include "HostUtil/wire/progresswindow.h"

#include "controls/progressbox.h"

#include <QApplication>
#include <QThread>

using namespace Qt::StringLiterals;

class CProgressThreadDlg : public ProgressBox
{
public:
    CProgressThreadDlg() : ProgressBox(nullptr, u"隠線消去中です…"_s, u"0 %"_s) {}
};

bool BeginProgressThreadVB(ProgressWindow &window)
{
    // Widgets need a QApplication and may be made only on its thread.
    if (!qobject_cast<QApplication *>(QCoreApplication::instance()) || QThread::currentThread() != qApp->thread())
        return false;
    window = std::make_shared<CProgressThreadDlg>();
    return true;
}

bool ShowProgressThreadVB(const ProgressWindow &window)
{
    if (window)
        window->appear();
    return window != nullptr;
}

void EndProgressThreadVB(ProgressWindow &window) { window.reset(); }

bool QMWireCallBackVB(const ProgressWindow &window, int done, int total)
{
    if (!window)
        return false;
    // 64 bits keep `done * 100` from overflowing; 1 of 3 gives 33, and a total of 0 gives 0.
    const int percent = total > 0 ? int(qint64(done) * 100 / total) : 0;
    window->setPercent(percent);
    window->setText(u"%1 %"_s.arg(percent));
    QCoreApplication::processEvents(window->isVisible() ? QEventLoop::AllEvents : QEventLoop::ExcludeUserInputEvents);
    return !window->isCancelled();
}
