#include "controls/program.h"
#include "engine/session.h"
#include "main/app/handover.h"
#include "main/app/shutdown.h"
#include "main/app/startup.h"
#include "main/core/exchangeinfo.h"
#include "main/foundation/product.h"
#include "main/mainwindow/mainwindow.h"
#include "platform/log.h"
#include "platform/overwriting.h"

#include <QMessageBox>
#include <QThread>
#include <QThreadPool>

namespace
{

/// The one place where exceptions end.
class Application : public Program
{
public:
    using Program::Program;
    bool notify(QObject *receiver, QEvent *event) override
    {
        try {
            return Program::notify(receiver, event);
        } catch (const std::exception &error) {
            if (QThread::currentThread() != thread())
                throw;
            const bool memory = dynamic_cast<const std::bad_alloc *>(&error);
            RX_MAIN::HandleFatalError(memory ? QStringLiteral("メモリが足りません。")
                                             : QString::fromLocal8Bit(error.what()));
        }
    }
};

int run(const StartOptions &options)
{
    DBG_UTIL::OpenLog();
    Engine engine;
    auto window = startProgram(options);
    endWithSession();
    QThreadPool::globalInstance()->start(finishOverwriting); // a file may lie on a network that is slow to answer
    Qmi_SetMessageHandler([&window = *window](const QString &text) { window.DelayDispMessage(text); });
    QObject::connect(window.get(), &MainWindow::ended, qApp, [] { QCoreApplication::exit(); }, Qt::QueuedConnection);
    openStartDocument(*window, options);
    const int result = QCoreApplication::exec();
    Qmi_SetMessageHandler({});
    endProgram(std::move(window));
    DBG_UTIL::CloseLog();
    return result;
}

/// For a start without arguments. What the suite wants opened waits until the window is there.
StartOptions optionsFromSuite()
{
    const QString left = RX_REG::ReadStartupExchangeInfo().trimmed();
    return startOptions(left.chopped(RX_MAIN::GetCommandFileName(left).size()).split(u' ', Qt::SkipEmptyParts));
}

} // namespace

int main(int argc, char **argv)
{
    Application application(
        argc, argv,
        {QStringLiteral("[データ]"), QStringLiteral("住まいとインテリアを３Ｄでデザインします。\n"
                                                    "  データ     .q3d、.rxm、.rxs のファイル\n"
                                                    "  /direct    連携するプログラムを使いません")});
    application.setQuitOnLastWindowClosed(false); // the window hides while other programs of the suite work for it

    const QStringList arguments = QCoreApplication::arguments().mid(1);
    const StartOptions options = startOptions(arguments);
    switch (takeLockOrHandOver(options.file)) {
    case StartRole::First:
        if (options.file.isEmpty() || isStartFile(options.file))
            return run(arguments.isEmpty() ? optionsFromSuite() : options);
        refuseStartFile(nullptr, options.file);
        break;
    case StartRole::HandedOver:
        return EXIT_SUCCESS;
    case StartRole::Failed:
        QMessageBox::information(
            nullptr, ProductTitle,
            QStringLiteral("すでに起動している%1が処理中です。\n処理を完了してから、もう一度実行してください。")
                .arg(ProductTitle));
    }
    return EXIT_FAILURE;
}
