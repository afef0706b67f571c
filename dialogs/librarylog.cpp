#include "dialogs/librarylog.h"

#include "dialogs/kvzdlg.h"
#include "platform/folders.h"
#include "platform/usersettings.h"

#include <QDateTime>
#include <QFile>

using namespace Qt::StringLiterals;

void WriteLog(const QString &regKey, const QString &text)
{
    if (storedNumber(productKey(regKey, u"Environment"_s), "Logging").value_or(0) == 0)
        return;
    const QDateTime now = QDateTime::currentDateTime();
    const QDate day = now.date();
    const QTime time = now.time();
    QFile log(userDataFolder() + u"/diruva%1.log"_s.arg(day.toString(u"yyyyMMdd")));
    if (log.open(QIODevice::Append))
        log.write(QString::asprintf("kvzdlg.dll %s : %4d/%2d/%2d %2d:%2d:%2d 0\n", qUtf8Printable(text), day.year(),
                                    day.month(), day.day(), time.hour(), time.minute(), time.second())
                      .toUtf8());
}
