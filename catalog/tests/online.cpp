/*
 * Runs the online calls against a local test server and checks what was sent, what came back and
 * what the user was told. `Online` adds that server to the shelf of local files, while the tests
 * on the plain `Shelf` do without it. `Answers` holds the replies to the dialogs that a test
 * expects, so a changed order of calls needs a changed list.
 */
#include "catalog/online/popularity.h"
#include "catalog/tests/shelf.h"
#include "catalog/windows/tally.h"
#include "exchange/identity.h"
#include "platform/filecontent.h"
#include "platform/messages.h"
#include "platform/system.h"
#include "tests/harness/servicesserver.h"

#include <zlib.h>

namespace
{
struct Online : Shelf {
    ServicesServer server;

    int search()
    {
        // The local search stands first, since `QX_FindDC` is meant to follow one and its hits
        // must outlast a failure online.
        hits(u"椅子"_s);
        return QX_FindDC(u"椅子 &"_s, 0, SearchKind::Parts);
    }
    QByteArray gzipped(const QByteArray &text) const
    {
        const gzFile packed = gzopen(qPrintable(path(u"packed"_s)), "wb");
        gzwrite(packed, text.constData(), unsigned(text.size()));
        // Closing writes what is still buffered and the trailer, so the file can be read only
        // after it.
        gzclose(packed);
        return contentOf(path(u"packed"_s));
    }
};

// Stands in for the system's browser while it lives: addresses with http end in `shown`. Qt calls
// the slot by its name, which is why the class needs `Q_OBJECT` and the moc file included at the
// end.
class Browser : public QObject
{
    Q_OBJECT
public:
    Browser() { QDesktopServices::setUrlHandler(u"http"_s, this, "open"); }
    // Without this, later tests would still have their addresses sent to an object that is gone.
    ~Browser() override { QDesktopServices::unsetUrlHandler(u"http"_s); }
    Q_SLOT void open(const QUrl &url) { shown = url; }
    QUrl shown;
};
} // namespace

TEST_F(Online, itemsAreFoundDescribedAndPictured)
{
    const Answers user{ServicesServer::logIn()};
    ASSERT_EQ(search(), 3);
    // The login was request 0. In the Japanese code page 椅子 is 88 D6 8E 71, whose last byte is the
    // letter q and stays as it is; the blank becomes a plus and the sign after it %26.
    EXPECT_EQ(server.requests[1].body, "version=40&ticket=T1&target=1&partlayer=0&keyword=%88%D6%8Eq+%26");
    EXPECT_EQ(server.requests[1].headers["user-agent"], "DCAccessAgent_40_265");

    EXPECT_EQ(QX_GetAttr(2)[2], u"すてきな椅子"_s);
    EXPECT_EQ(QX_GetAttrFit(1)[DataUrlAttribute], server.url("/d/y/3.q3d").toString());
    // Login, search and one description: index 1 without the left twin is the same entry as index
    // 2 of the full list, so the second question sends nothing.
    EXPECT_EQ(server.requests.size(), 3);
    EXPECT_TRUE(QX_GetThumbnailForDiruva(0).isNull());
    const QString picture = QX_GetThumbnailFile(2);
    EXPECT_TRUE(picture.startsWith(Qmi_GetTempFolder()) && picture.endsWith(u"/thumbnail/3/椅子.bmp"_s));
    EXPECT_EQ(QImage(picture).size(), QSize(102, 64));

    const QString list = path(u"DCSEARCH.dat"_s);
    write(u"family.ini"_s, u"[Family.0]\nStyleNum=1\nName=花子\nStyle=モダン\n"_s);
    EXPECT_TRUE(QX_SaveFileDC(list) && QX_IsSavedFileDC(list));
    CQX_DBConnection rows(database);
    replacePopularity(rows, {{u"A01R.Q3D"_s, u"2"_s}});
    // The ranking puts A01R in front and keeps all three entries; the taste of 花子, with its one
    // style, then leaves two.
    EXPECT_EQ(QX_LoadFileDCEx(list, SearchKind::Parts, true, {}), 3);
    EXPECT_EQ(QX_GetAt(0, CatalogueResultList::Online).FileName, u"A01R"_s);
    EXPECT_EQ(QX_LoadFileDCEx(list, SearchKind::Parts, false, u"花子"_s), 2);
    // The picture fetched before the list was saved is named again after loading.
    EXPECT_EQ(QX_GetAt(1, CatalogueResultList::Online).ThumbnailPath, picture);
}

TEST_F(Online, aSlowServerHoldsNobodyUpAndIsAskedOnce)
{
    server.serve("/list", "Version:40\nNum:3\n1,sofa,x,y,9\n2,sofa,x,y,6\n3,sofa,x,y,9\nEOD\n");
    const Answers user{ServicesServer::logIn()};
    ASSERT_EQ(search(), 3);
    server.on("/t/x/2.jpg", [](auto &) { return WebServer::Silence; });
    QElapsedTimer waiting;
    waiting.start();
    // False from the callback ends the wait. Two pictures arrive and the silent one would never
    // come, so the time below shows that it holds up nobody.
    QX_FetchThumbnails([](qint64 got, qint64) { return got < 2; });
    EXPECT_LT(waiting.elapsed(), 2000);
    const auto picture = [](int item) { return QX_GetAt(item, CatalogueResultList::Online).ThumbnailPath; };
    // All three items are called sofa, yet each picture has a file of its own.
    EXPECT_TRUE(QFile::exists(picture(0)) && picture(1).isEmpty() && picture(2) != picture(0));

    server.on("/t/x/2.jpg", [](auto &) { return WebServer::page({}, 404); });
    const qsizetype before = server.requests.size();
    int told = 0;
    // Both questions are open at the same time, and each gets its own `done`.
    for (int i = 0; i < 2; ++i) // the pointer comes back before the answer
        QX_Describe(1, [&told] { ++told; });
    // Nothing is told before events are served again, as the answers arrive through them.
    EXPECT_EQ(told, 0);
    ASSERT_TRUE(QTest::qWaitFor([&told] { return told == 2; }));
    QX_Describe(1, [&told] { ++told; });
    // Now the answers are there, so `done` comes inside the call, without waiting.
    EXPECT_EQ(told, 3);
    EXPECT_TRUE(QX_GetThumbnail(1).isNull());
    EXPECT_EQ(QX_GetAttr(1)[2], u"すてきな椅子"_s);
    // One request for the texts and one for the picture. The 404 is remembered too: neither the
    // third question nor `QX_GetThumbnail` asks again.
    EXPECT_EQ(server.requests.size(), before + 2);
}

TEST_F(Online, aLoginServesForADayUntilItIsRefused)
{
    // The first login serves two searches. The changed password then brings a refusal, which is
    // told, and a second login within the same search.
    const Answers user{ServicesServer::logIn(), press(QMessageBox::Ok, u"ログインに失敗"),
                       ServicesServer::logIn(u"new"_s, true)};
    EXPECT_EQ(search(), 3);
    EXPECT_EQ(catalogue::text(u"DCInfo"_s, u"Password"_s), QString());
    EXPECT_EQ(search(), 3);
    server.password = "new";
    EXPECT_EQ(search(), 3);
    // The password has three characters, so a stored text of more than twenty is not the password
    // as typed.
    EXPECT_GT(catalogue::text(u"DCInfo"_s, u"Password"_s).size(), 20);
}

TEST_F(Online, badAnswersAreToldAndLeaveTheLocalHits)
{
    part(u"Kagu/椅子.q3d"_s);
    // Announces 99 bytes and sends fewer, so the answer is cut off in the middle.
    server.on("/list", [](auto &) { return "HTTP/1.1 200 OK\r\nContent-Length: 99\r\n\r\nVersion:40\nNum:1\n"_ba; });
    const Answers user{ServicesServer::logIn(), press(QMessageBox::Ok, u"検索に失敗"),
                       press(QMessageBox::Ok, u"検索に失敗"), press(u"閉じる", u"ご利用期間が過ぎています"),
                       press(u"キャンセル")};
    EXPECT_EQ(search(), 0);
    // Five items are announced and one row comes: the failure is told, but the row is kept and
    // counted.
    server.serve("/list", "Version:40\nNum:5\n1,A,x,y\nEOD\n");
    EXPECT_EQ(search(), 1);
    server.serve("/datacenter/ath10key.php", "Version:40\nError[4]\nEOD\n");
    EXPECT_EQ(search(), 0);
    // The hits of the local search are still there after all three failures.
    EXPECT_EQ(QX_GetAt(0, CatalogueResultList::Hits).FileName, u"椅子.q3d"_s);
}

TEST_F(Online, cancelEndsASearchThatGetsNoAnswer)
{
    server.on("/list", [](auto &) {
        // Pressed while the search is still waiting for this very answer, and the server then
        // stays silent, so only the cancel can end it.
        clickButton(*QApplication::activeModalWidget(), u"キャンセル");
        EXPECT_EQ(QX_SelectDB_F(u"/PARTS"_s, SearchKind::Parts, false, {}), 0) << "a call within a call";
        return WebServer::Silence;
    });
    // With a part in the library, the 0 of the nested selection can only come from its refusal.
    part(u"Kagu/sofa.q3d"_s);
    const Answers user{ServicesServer::logIn()};
    EXPECT_EQ(search(), 0);
}

TEST_F(Online, usesAreCountedRankedAndUploaded)
{
    for (const QString &name : {u"chair"_s, u"doorL"_s, u"doorR"_s, u"sofa"_s})
        part(u"Kagu/01x/%1.q3d"_s.arg(name));
    const auto ranked = [] { return names(QX_SelectDB(u"x"_s, {}, SearchKind::Parts, true, {})); };
    // The number of rows, the rows themselves and an end mark; names come in either case.
    const QByteArray list = gzipped("3\r\nDOORL.Q3D,5\r\nsofa.q3d,7\r\nDOORR.Q3D,3\r\nEOD\r\n");
    server.serve("/p_info/data/pop.csv.gz", list);
    server.serve("/p_info/", "<html>\n<span id=\"Label1\">SUCCESS</span>\n");
    const Answers user{press(u"はい", u"参加しますか")};
    // Folder and case do not matter, so the first two are two uses of one part, and the picture is
    // not counted. The upload below therefore has one name with a count of 2.
    for (const QString &used : {u"/a/イス_01.q3d"_s, u"D:\\イス_01.Q3D"_s, u"/a/b.bmp"_s})
        QX_CountUp(used);
    // A smaller number comes first and a file without one last. Although doorR has 3 and doorL has
    // 5, the twins stay together with the left one in front.
    EXPECT_EQ(ranked(), u"doorL doorR sofa chair"_s);

    // A packed file cut short, a count that does not fit the rows, a number with a letter behind
    // it, and an empty answer.
    for (const QByteArray &bad :
         {list.chopped(12), gzipped("2\nA.Q3D,1\nEOD\n"), gzipped("1\nA.Q3D,5x\nEOD\n"), QByteArray()}) {
        // Eight days back, so the ranking is due again in each round.
        catalogue::storeTime(u"DownloadDateTime"_s, QDateTime::currentDateTime().addDays(-8));
        server.serve("/p_info/data/pop.csv.gz", bad);
        // A bad list is no failure for the caller, and the old ranking stays in use.
        EXPECT_TRUE(QX_UpdatePopularity(false) && QX_UpdatePopularity(false));
        EXPECT_EQ(ranked(), u"doorL doorR sofa chair"_s);
    }
    // One good download and one for each of the four bad lists: the second update of a round does
    // not ask again.
    EXPECT_EQ(server.requests.size(), 5);

    EXPECT_FALSE(QX_UploadPopularity());
    // Without this setting the upload has just given false.
    setSetting("Services", "PopularitySign", u"signed"_s);
    EXPECT_TRUE(QX_UploadPopularity());
    // The name is sent in EUC-JP, where イス is A5 A4 A5 B9; the full stop is escaped, the
    // underscore is not.
    EXPECT_EQ(server.requests.last().body,
              "version=20&key=265&num=1&n0=%A5%A4%A5%B9_01%2EQ3D&c0=2&eod=1&sign=B69B975AF379916EF92D66C5393A09B8");
    // A half-width letter stays one and takes the lead byte 8E.
    EXPECT_EQ(EncodePopularityName(u"ｲ"_s), "%8E%B2");
    // A success that stands after the end mark does not count.
    EXPECT_FALSE(isUploadSuccess("\nEOD\n<span id=\"Label1\">SUCCESS</span>"));
}

TEST_F(Online, theAlbumOpensAfterALogin)
{
    const Browser browser;
    server.serve("/cgi-bin/3dalbum/app_auth.cgi", "<result>\r\n1</result>\r\n<sessionid>a+c\r\n");
    const Answers user{ServicesServer::logIn()};
    // One login serves both calls.
    EXPECT_TRUE(QX_LoginAlbum() && QX_LoginAlbum());
    EXPECT_EQ(server.requests.last().body, "uid=a%40b.jp&pass=se+cret%26&aid=01");
    // The plus of the session must be escaped, since a plain one in a query is read as a blank.
    EXPECT_EQ(browser.shown.toEncoded(), server.address("/cgi-bin/3dalbum/app_login.cgi?uid=a%40b.jp&sid=a%2Bc"));
}

TEST_F(Shelf, withoutHostsNothingIsAsked)
{
    part(u"Kagu/sofa.q3d"_s);
    // No replies are prepared, because no dialog may appear here.
    const Answers nobody{};
    QX_CountUp(parts + u"Kagu/sofa.q3d"_s);
    hits(u"sofa"_s);
    EXPECT_EQ(QX_FindDC(u"sofa"_s, 0, SearchKind::Parts), 0);
    // With no service to send to, the upload counts as done.
    EXPECT_TRUE(QX_UploadPopularity());
    EXPECT_FALSE(QX_LoginAlbum() || QX_EstOut(nullptr));
}

TEST_F(Shelf, aMissingRenderingClientIsNoLogin)
{
    const Answers user{press(QMessageBox::Ok, u"レンダリングサービス")};
    QString text;
    EXPECT_FALSE(QX_QRLoginEx(text));
    // Without a login the question gives 0.
    EXPECT_EQ(QX_QRGetZanPoint(100, text, text, text), 0);
}

TEST_F(Shelf, theProxyDialogStoresWhatOthersRead)
{
    // The first dialog enters a proxy of its own, the second goes back to the system's settings.
    const Answers user{[](QWidget &dialog) {
                           clickButton(dialog, u"プロキシサーバを使用");
                           dialog.findChildren<QLineEdit *>()[0]->setText(u"proxy"_s);
                           dialog.findChildren<QLineEdit *>()[1]->setText(u"8080"_s);
                           clickButton(dialog, u"閉じる");
                       },
                       [](QWidget &dialog) {
                           clickButton(dialog, u"システムと同じ");
                           clickButton(dialog, u"閉じる");
                       }};
    QString server, name, password;
    EXPECT_EQ(QX_KVProxySet(), 1);
    EXPECT_TRUE(QX_KVProxyData(true, server, name, password));
    // Host and port come from two fields and are handed out as one text.
    EXPECT_EQ(server, u"proxy:8080"_s);
    QX_KVProxySet();
    // The system's own settings do not count as a proxy in use here.
    EXPECT_FALSE(QX_KVProxyData(false, server, name, password));
}

TEST_F(Shelf, theFloorPlanProgramIsAskedForTheTally)
{
    // The test plays the floor-plan program itself: it makes an identity known, listens on its
    // socket and accepts only the request for the tally.
    const ReceiverIdentity plan{u"Plan"_s, SuiteTitle.toString(), {{suiteProperty(LinkFloorPlan), 1}}};
    QString folder;
    const MessageReceiver receiver(plan.socketName(), [&](quint32 kind, const QByteArray &content) {
        folder = fromStoredText(content);
        return kind == TallyRequest;
    });
    // Made known only after the receiver listens, so a request cannot arrive too early.
    plan.publish();
    // A tally file that is already there brings up the question that names it.
    write(u"parts.csv"_s, {});
    setSetting("Sekisan", "Path", path({}));
    const Answers user{[](QWidget &chooser) { static_cast<QDialog &>(chooser).accept(); },
                       press(QMessageBox::Yes, u"・　parts.csv"),
                       [](QWidget &dialog) {
                           clickButton(dialog, u"UTF-8");
                           clickButton(dialog, u"続ける");
                       }};
    EXPECT_TRUE(QX_EstOut(nullptr));
    EXPECT_EQ(QDir(folder), QDir(path({})));
    // The encoding chosen in the dialog has been stored.
    EXPECT_EQ(catalogue::number(u"Sekisan"_s, u"Code"_s), 1);
    // Otherwise later tests could take the program for running.
    plan.withdraw();
}

#include "online.moc"
