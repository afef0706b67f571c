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
    bool ReadAttributes(PARTNAME &entry);
    /// True without a picture when the server has none.
    bool FetchThumbnail(PARTNAME &entry);
    LoginError LastError() const { return m_error; }

private:
    bool fail(LoginError error);
    /// The reply's lines after the version; nothing when there is no answer or it is of another version.
    std::optional<QStringList> post(const QUrl &url, const QByteArray &fields, const HttpProgress &goOn);
    QUrl serverUrl(const QString &pathName) const;
    /// The kind is "Thumbnail" or "Data". Empty unless it is a web address.
    QUrl itemUrl(const QString &kind, const QString &folder, const QString &id) const;

    const QByteArray m_agent;
    QMap<QString, QString> m_session; // the lines of the login's reply by their names; empty until then
    LoginError m_error = LoginError::None;
};
