#include "main/render/externaljob.h"

#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "platform/childprocess.h"
#include "platform/folders.h"
#include "platform/log.h"

#include <QMessageBox>

using namespace Qt::StringLiterals;

void RunExternalJob(MainWindow &window, const ExternalJob &job, std::function<void(bool)> ended)
{
    auto *child = new ChildProcess(&window);
    const QByteArray place = window.saveGeometry();
    QObject::connect(child, &ChildProcess::ended, &window, [&window, child, job, place, ended](int, int exitCode) {
        child->deleteLater();
        g_WizardOrWorkMenuActive = false;
        window.setEnabled(true);
        if (job.hidesWindow)
            window.restoreGeometry(place);
        window.show();
        window.activateWindow();
        if (exitCode != 0) {
            DBG_UTIL::PutLog(u"%1：終了コード %2"_s.arg(job.caption).arg(exitCode));
            QMessageBox::warning(&window, job.caption,
                                 u"プログラムが正常に終了しませんでした。\n編集中のデータはそのまま残っています。"_s);
        }
        ended(exitCode == 0);
    });
    g_WizardOrWorkMenuActive = true;
    child->start(job.code, job.program, job.arguments);
    if (job.hidesWindow)
        window.hide();
    else
        window.setEnabled(false);
}

QString programForJob(MainWindow &window, const QString &name, const QString &caption)
{
    const QString path = findProgram(name);
    if (path.isEmpty())
        QMessageBox::warning(&window, caption,
                             u"プログラム「%1」が見つかりません。\nインストールし直してください。"_s.arg(name));
    return path;
}
