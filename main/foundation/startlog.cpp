#include "main/foundation/startlog.h"

#include "platform/folders.h"
#include "platform/settings.h"

#include <QFile>
#include <QTime>

using namespace Qt::StringLiterals;

static bool isSwitchedOn()
{
    int on = 0;
    Qmi_RegGetValueLong(Qmi_RegOpenKey(u"Environment"_s), u"Logging"_s, on);
    return on != 0;
}

void RX_MAIN::WriteLog(const QString &text, bool always)
{
    QFile file(userDataFolder() + u"/3dkv.log"_s);
    if ((always || isSwitchedOn()) && file.open(QFile::Append))
        file.write((text + QTime::currentTime().toString(u",HH:mm:ss.zzz\n"_s)).toUtf8());
}

void RX_MAIN::WriteLogRule() { WriteLog(QString(47, u'-')); }
