/*
 * Reads what the installation and the user have set: product values from an ini file, and numbers
 * and texts from the stored settings, where the user's branch goes before the machine's. The times
 * of repeated work, the addresses of the services and the switch of the day's log all rest on
 * these two lookups.
 */
#include "catalog/settings.h"

#include "exchange/identity.h"
#include "platform/folders.h"
#include "platform/http.h"
#include "platform/inifile.h"
#include "platform/usersettings.h"

#include <QDir>
#include <QStandardPaths>

using namespace Qt::StringLiterals;

CProductSetting CProductSetting::Load(const QString &path)
{
    const IniFile file(path);
    const QString section = u"AppInfo"_s;
    return {file.text(section, u"Name"_s, SuiteTitle.toString()),
            file.text(section, u"TempFolderName"_s, u"~QXAppTemp"_s),
            file.text(section, u"DataFolderName"_s),
            file.text(section, u"LinkDcAddress"_s),
            file.text(section, u"ZVRX_DIRUVA"_s, suiteProperty(LinkFloorPlan)),
            file.number(section, u"AlbumID"_s, 1),
            file.number(section, u"RunMulti"_s) != 0};
}

const CProductSetting &productSetting()
{
    // Read at the first use and kept until the program ends, so a changed file counts from the
    // next start.
    static const CProductSetting setting = CProductSetting::Load(dataFolder() + u"/ps.ini"_s);
    return setting;
}

namespace catalogue
{
int number(const QString &key, const QString &name, int missing)
{
    return storedNumber(key, name).value_or(storedNumber(key, name, Branch::Machine).value_or(missing));
}

QString text(const QString &key, const QString &name)
{
    const QString own = storedText(key, name);
    // Only a null text falls through to the machine's branch; one that is empty but not null hides
    // it.
    return own.isNull() ? storedText(key, name, Branch::Machine) : own;
}

bool IsWithinInterval(const QString &timeName, int code)
{
    const QDateTime last = QDateTime::fromString(text(u"Environment"_s, timeName), Qt::ISODate);
    // Code 2 reads index 1, which is 3 days; code 0 reads index -1 and gets the 7 of all unknown
    // codes. A missing or unreadable time makes the work due, while a time in the future counts as
    // recent.
    return last.isValid() && QDateTime::currentDateTime() <= last.addDays(QList{1, 3, 7, 14, 30}.value(code - 1, 7));
}

void storeTime(const QString &timeName, const QDateTime &time)
{
    setSetting("Environment", timeName, time.toString(Qt::ISODate));
}

QUrl serviceUrl(Service service, const QString &path)
{
    static const QStringList names = {u"DataCenterHost"_s, u"AlbumHost"_s, u"PopularityHost"_s, u"WebSiteHost"_s};
    const QString host = text(u"Services"_s, names[int(service)]).trimmed();
    const QString scheme = service == Service::Popularity ? u"http://"_s : u"https://"_s;
    QUrl url(host.contains("://"_L1) ? host : scheme + host);
    url.setPath(path);
    // What makes no web address comes out empty, which `hasService` takes as no service.
    return isWebAddress(url) ? url : QUrl();
}

void WriteLog(const QString &message)
{
    if (number(u"Environment"_s, u"Logging"_s) == 0)
        return;
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + u"/Quillmar/"_s +
                           productSetting().DataFolderName;
    const QDateTime now = QDateTime::currentDateTime();
    const QDate day = now.date();
    const QTime time = now.time();
    QFile file(folder + u"/diruva"_s + day.toString(u"yyyyMMdd") + u".log"_s);
    // The folder is made first, because opening a file does not create it. When either fails, the
    // line is dropped silently. `%2d` pads with a blank, so month 3 is written as " 3".
    if (QDir().mkpath(folder) && file.open(QFile::Append))
        file.write(QString::asprintf("qx_lib.dll %s : %4d/%2d/%2d %2d:%2d:%2d 0\n", qUtf8Printable(message), day.year(),
                                     day.month(), day.day(), time.hour(), time.minute(), time.second())
                       .toUtf8());
}
} // namespace catalogue
