#include "main/foundation/startlog.h"

#include "main/foundation/settings.h"
#include "platform/folders.h"

#include <QFile>
#include <QTime>

using namespace Qt::StringLiterals;

static bool isSwitchedOn() { return Settings::Logging.peek() != 0; }

void RX_MAIN::WriteLog(const QString &text, bool always)
{
    QFile file(userDataFolder() + u"/3dkv.log"_s);
    if ((always || isSwitchedOn()) && file.open(QFile::Append))
        file.write((text + QTime::currentTime().toString(u",HH:mm:ss.zzz\n"_s)).toUtf8());
}

void RX_MAIN::WriteLogRule() { WriteLog(QString(47, u'-')); }

void logStep(const QString &name, const std::function<void()> &step)
{
    RX_MAIN::WriteLog(name + u"開始"_s);
    step();
    RX_MAIN::WriteLog(name + u"終了"_s);
}
