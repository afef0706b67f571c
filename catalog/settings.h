#pragma once
// What the installation and the user tell the catalogue.

#include <QDateTime>
#include <QUrl>

/// The section [AppInfo] of "ps.ini" in the installed data.
struct CProductSetting {
    QString Name, TempFolderName, DataFolderName, LinkDcAddress, ZVRX_DIRUVA;
    int AlbumID = 1;
    bool RunMulti = false;

    static CProductSetting Load(const QString &path);
};
const CProductSetting &productSetting();

namespace catalogue
{
/// The user's value, else the installation's, else `missing`. Nothing is written by asking.
int number(const QString &key, const QString &name, int missing = 0);
QString text(const QString &key, const QString &name);

/// Whether work that was done at the time of this value of "Environment" need not be done again yet.
/// Codes 1 to 5 mean 1, 3, 7, 14 and 30 days, all others 7.
bool IsWithinInterval(const QString &timeName, int code);
void storeTime(const QString &timeName, const QDateTime &time);

enum class Service { DataCentre, Album, Popularity, WebSite };
/// An address on the service's host, from the key "Services"; empty when no host is named, as installed.
/// A host is a name, or an origin such as "http://server:8080" where its scheme or port is another than the usual.
QUrl serviceUrl(Service service, const QString &path = {});
inline bool hasService(Service service) { return !serviceUrl(service).isEmpty(); }

/// A line in the day's log, when "Environment" / "Logging" is on.
void WriteLog(const QString &message);
} // namespace catalogue
