#include "main/core/commandform.h"

#include "main/mainwindow/mainwindow.h"
#include "platform/log.h"

#include <QtWidgets>
#include <future>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

bool g_LinkBusy = false;

namespace
{
/// It has no cancel button: a file that is being replaced cannot be called back.
class WaitWindow : public QDialog
{
public:
    WaitWindow() : QDialog(MainWindow::instance(), Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint)
    {
        setWindowTitle(u"処理中です。しばらくお待ちください。"_s);
        setCursor(Qt::WaitCursor);
        auto *progress = new QProgressBar;
        progress->setRange(0, 0);
        progress->setMinimumWidth(340);
        auto *layout = new QVBoxLayout(this);
        layout->setSizeConstraint(QLayout::SetFixedSize);
        layout->addWidget(progress);
    }
    void reject() override {}
};
} // namespace

int CommandForm::ShowCommandFrm(const std::function<int()> &work)
{
    const QScopedValueRollback busy(g_LinkBusy, true);
    std::future<int> result = std::async(work); // on this thread where no other can be had
    if (result.wait_for(400ms) == std::future_status::timeout) {
        WaitWindow window;
        QTimer look;
        look.callOnTimeout([&] {
            if (result.wait_for(0s) == std::future_status::ready)
                window.accept();
        });
        look.start(20ms);
        window.exec();
    }
    return result.get();
}

void CommandForm::ErrorProc(const QString &operation, const QString &detail)
{
    DBG_UTIL::PutLog(u"ErrorProc:"_s + detail);
    const QString advice = u"エラーが解消しない際には、３Ｄドミバデザイナーを再起動してください｡ "_s;
    QMessageBox::warning(MainWindow::instance(), u"エラー"_s, operation + u'\n' + detail + u'\n' + advice);
}
