// Plays a server that answers anything to the clients of data centre, album and ranking. See `run`.

#include "catalog/online/album.h"
#include "catalog/online/dcaccess.h"
#include "catalog/online/popularity.h"

using namespace Qt::StringLiterals;

static QByteArrayList answers;

/// Takes the place of the platform's, so nothing leaves the process.
HttpReply fetch(const HttpRequest &request, const HttpProgress &)
{
    return {.status = 200, .body = answers.takeFirst(), .url = request.url};
}

/// The input holds the answers to a login, a search, and an item's texts and picture, parted by form feeds.
extern "C" int LLVMFuzzerTestOneInput(const char *data, size_t size)
{
    qInstallMessageHandler([](QtMsgType, const QMessageLogContext &, const QString &) {});
    const QByteArray input(data, qsizetype(size));
    ReadPopularityList(input);
    isUploadSuccess(input);
    albumSessionOf(input);

    answers = input.split('\f');
    answers = answers.mid(0, 3) + QByteArrayList{answers.mid(3).join('\f')};
    answers.resize(4);
    qdDCAccess client(u"265"_s);
    QList<PARTNAME> items;
    client.Login(u"a@example.jp"_s, u"secret"_s);
    client.Search(SearchKind::Parts, 0, u"椅子"_s, items);
    if (items.isEmpty())
        return 0;

    // Whatever the server names, there are 18 texts, and the item's file lies on the web or nowhere.
    PARTNAME &item = items.last();
    if (client.ReadAttributes(item)) {
        const QString address = item.attributes.value(DataUrlAttribute);
        if (item.attributes.size() != AttributeCount || !(address.isEmpty() || address.startsWith("http"_L1)))
            std::abort();
    }
    client.FetchThumbnail(item);
    if (const QString name = plainFileName(item.FileName); name.contains(u'/') || name.startsWith(u'.'))
        std::abort();
    return 0;
}
