#pragma once
// The client of the data centre, the members' online parts service. It shows no messages.

#include "catalog/entries.h"
#include "catalog/keys.h"
#include "platform/http.h"

#include <QMap>

enum class LoginError {
    None = 0,
    MissingInput = 1,
    NotLoggedIn = 1000,
    Refused = 1001,
    MembershipOver = 1003,
    MembershipEnded = 1004,
    NoConnection = 2000,
    BadReply = 3000,
};

class qdDCAccess
{
public:
    explicit qdDCAccess(const QString &productCode);

    /// The reply names the server and the ticket of all later requests; after a failure the former ones stay.
    bool Login(const QString &mail, const QString &password, const HttpProgress &goOn = {});
    /// After a reply with another count than it announces, its entries are in the list all the same.
    bool Search(SearchKind kind, int partsLayer, const QString &keyword, QList<PARTNAME> &list,
                const HttpProgress &goOn = {});
    bool ReadAttributes(PARTNAME &entry, const HttpProgress &goOn = {});
    /// True without a picture when the server has none.
    bool FetchThumbnail(PARTNAME &entry, const HttpProgress &goOn = {});
    // The same in two steps, for who doesn't wait
    HttpRequest attributesRequest(const PARTNAME &entry) const;
    bool takeAttributes(PARTNAME &entry, const HttpReply &reply);
    HttpRequest thumbnailRequest(const PARTNAME &entry) const;
    bool takeThumbnail(PARTNAME &entry, const HttpReply &reply);
    LoginError LastError() const { return m_error; }

private:
    bool fail(LoginError error);
    HttpRequest request(const QUrl &url, const QByteArray &fields) const;
    /// The reply's lines after the version; nothing when there is no answer or it is of another version.
    std::optional<QStringList> linesOf(const HttpReply &reply);
    QUrl serverUrl(const QString &pathName) const;
    /// The kind is "Thumbnail" or "Data". Empty unless it is a web address.
    QUrl itemUrl(const QString &kind, const QString &folder, const QString &id) const;

    const QByteArray m_agent;
    QMap<QString, QString> m_session; // the lines of the login's reply by their names; empty until then
    LoginError m_error = LoginError::None;
};
