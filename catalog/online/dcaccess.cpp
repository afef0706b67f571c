#include "catalog/online/dcaccess.h"

#include "catalog/pictures.h"
#include "catalog/settings.h"
#include "companions/families.h"
#include "platform/codepage.h"

using namespace Qt::StringLiterals;
using namespace catalogue;

namespace
{
const QByteArray Version = "40";
constexpr int ServerAttributes = 15;
constexpr int ItemSilence = 5000; // milliseconds; the row and its windows wait for single items

int numberIn(const QString &text) { return std::atoi(text.toLatin1().constData()); }

/// Of a line "Num:12".
std::optional<int> countOf(const QString &line)
{
    return line.startsWith("Num"_L1) ? std::optional(numberIn(line.mid(4))) : std::nullopt;
}

PARTNAME entryOf(const QString &line)
{
    const QStringList fields = line.split(u',', Qt::SkipEmptyParts);
    PARTNAME entry{fields.value(0), fields.value(1), fields.value(2), fields.value(3)};
    entry.StyleNumber = numberIn(fields.value(4));
    entry.StyleName = (QStringList{QString()} + styleNames() + QStringList{u"不明"_s}).value(entry.StyleNumber);
    return entry;
}
} // namespace

qdDCAccess::qdDCAccess(const QString &productCode) : m_agent("DCAccessAgent_" + Version + '_' + productCode.toLatin1())
{
}

bool qdDCAccess::fail(LoginError error)
{
    m_error = error;
    return false;
}

HttpRequest qdDCAccess::request(const QUrl &url, const QByteArray &fields) const
{
    return {.url = url, .agent = m_agent, .form = "version=" + Version + fields};
}

std::optional<QStringList> qdDCAccess::linesOf(const HttpReply &reply)
{
    QStringList lines = fromCp932(reply.body).remove(u'\r').split(u'\n');
    if (lines.last().isEmpty())
        lines.removeLast();
    if (reply.error != HttpReply::Error::None)
        m_error = LoginError::NoConnection;
    else if (!reply.ok() || (!lines.isEmpty() && lines.takeFirst() != QString::fromLatin1("Version:" + Version)))
        m_error = LoginError::BadReply;
    else
        m_error = LoginError::None;
    return m_error == LoginError::None ? std::optional(lines) : std::nullopt;
}

QUrl qdDCAccess::serverUrl(const QString &pathName) const
{
    // The ticket travels as safely as the password did, unless the installation knows that the server can't do that.
    const bool secure =
        serviceUrl(Service::DataCentre).scheme() == "https"_L1 && number(u"Services"_s, u"DataCenterSecure"_s, 1);
    const QString path = m_session[pathName].trimmed();
    return {(secure ? u"https://"_s : u"http://"_s) + m_session[u"Server"_s].trimmed() +
            (path.startsWith(u'/') ? path : u'/' + path)};
}

QUrl qdDCAccess::itemUrl(const QString &kind, const QString &folder, const QString &id) const
{
    const QUrl url(m_session[kind].trimmed() + folder.trimmed() + u'/' + id + u'.' +
                   m_session[kind + u"Ext"_s].trimmed());
    return isWebAddress(url) ? url : QUrl();
}

bool qdDCAccess::Login(const QString &mail, const QString &password, const HttpProgress &goOn)
{
    if (mail.isEmpty() || password.isEmpty())
        return fail(LoginError::MissingInput);
    std::optional<QStringList> lines =
        linesOf(fetch(request(serviceUrl(Service::DataCentre, u"/datacenter/ath10key.php"_s),
                              "&email=" + formEncoded(mail) + "&password=" + formEncoded(password)),
                      goOn));
    if (!lines)
        return false;
    if (lines->isEmpty())
        return fail(LoginError::BadReply);
    const QString first = lines->takeFirst();
    const std::optional<int> count = countOf(first);
    if (!count)
        return fail(first.startsWith("Error[3]"_L1)   ? LoginError::MembershipOver
                    : first.startsWith("Error[4]"_L1) ? LoginError::MembershipEnded
                                                      : LoginError::Refused);
    const QStringList fields = lines->mid(0, lines->indexOf("EOD"_L1));
    if (fields.size() < *count)
        return fail(LoginError::BadReply);
    m_session[u"Ticket"_s]; // logged in, whatever the reply names
    for (const QString &field : fields)
        m_session[field.section(u':', 0, 0)] = field.section(u':', 1);
    return true;
}

bool qdDCAccess::Search(SearchKind kind, int partsLayer, const QString &keyword, QList<PARTNAME> &list,
                        const HttpProgress &goOn)
{
    if (keyword.isEmpty())
        return fail(LoginError::MissingInput);
    if (m_session.isEmpty())
        return fail(LoginError::NotLoggedIn);
    list.clear();
    const QByteArray fields = "&ticket=" + formEncoded(m_session[u"Ticket"_s].trimmed()) +
                              "&target=" + (kind == SearchKind::Parts ? '1' : '2') +
                              "&partlayer=" + QByteArray::number(partsLayer) + "&keyword=" + formEncoded(keyword);
    std::optional<QStringList> lines = linesOf(fetch(request(serverUrl(u"List"_s), fields), goOn));
    if (!lines || lines->isEmpty())
        return lines.has_value();
    const std::optional<int> count = countOf(lines->takeFirst());
    for (const QString &line : std::as_const(*lines)) {
        if (count.value_or(0) <= 0 || line.startsWith("EOD"_L1))
            break;
        list += entryOf(line);
    }
    return count == list.size() || fail(LoginError::BadReply);
}

HttpRequest qdDCAccess::attributesRequest(const PARTNAME &entry) const
{
    HttpRequest asking = request(serverUrl(u"Attr"_s), "&id=" + formEncoded(entry.ItemId) +
                                                           "&ticket=" + formEncoded(m_session[u"Ticket"_s].trimmed()));
    asking.silence = ItemSilence;
    asking.wholeTime = 4 * ItemSilence;
    return asking;
}

bool qdDCAccess::takeAttributes(PARTNAME &entry, const HttpReply &reply)
{
    entry.attributes = QStringList(AttributeCount);
    entry.attributes[DataUrlAttribute] = itemUrl(u"Data"_s, entry.DataFolder, entry.ItemId).toString();
    const std::optional<QStringList> lines = linesOf(reply);
    if (!lines)
        return false;
    if (lines->size() < 2 || !countOf(lines->first()) || lines->at(1) == "EOD"_L1)
        return fail(LoginError::BadReply);
    const QStringList texts = lines->at(1).split(u',').mid(0, ServerAttributes);
    std::ranges::copy(texts, entry.attributes.begin() + 2);
    return true;
}

bool qdDCAccess::ReadAttributes(PARTNAME &entry, const HttpProgress &goOn)
{
    return m_session.isEmpty() ? fail(LoginError::NotLoggedIn)
                               : takeAttributes(entry, fetch(attributesRequest(entry), goOn));
}

HttpRequest qdDCAccess::thumbnailRequest(const PARTNAME &entry) const
{
    return {.url = itemUrl(u"Thumbnail"_s, entry.Folder, entry.ItemId),
            .agent = m_agent,
            .silence = ItemSilence,
            .wholeTime = 4 * ItemSilence};
}

bool qdDCAccess::takeThumbnail(PARTNAME &entry, const HttpReply &reply)
{
    if (reply.error != HttpReply::Error::None)
        return fail(LoginError::NoConnection);
    m_error = LoginError::None;
    if (!reply.ok())
        return true;
    entry.Thumbnail = decodePicture(reply.body, thumbnailRequest(entry).url.path().section(u'.', -1));
    return !entry.Thumbnail.isNull();
}

bool qdDCAccess::FetchThumbnail(PARTNAME &entry, const HttpProgress &goOn)
{
    return m_session.isEmpty() ? fail(LoginError::NotLoggedIn)
                               : takeThumbnail(entry, fetch(thumbnailRequest(entry), goOn));
}
