// The suite's tool for the quality of drawing. It only edits the settings, which are read again when it has ended.

#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/render/externaljob.h"
#include "platform/folders.h"

#include <QMessageBox>

using namespace Qt::StringLiterals;

namespace
{

void switchGraphics(MainWindow &window)
{
    const QString title = u"グラフィックスライブラリ切替"_s, program = findProgram(u"qmutl"_s);
    if (program.isEmpty())
        QMessageBox::information(&window, title,
                                 u"どのコンピューターでも CPU で描画するため、切り替える必要はありません。"_s);
    else
        RunExternalJob(window, {ConverterJob, title, program, {}}, [](bool) { emit events().settingsChanged(); });
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    actions.on("EnvMenu(1)", [&window] { switchGraphics(window); });
});

} // namespace
