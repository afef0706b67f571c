/*
 * Tests the property window as a host uses it: files are written to a temporary folder, shown
 * through the QXPROPPANE functions, and the texts, buttons and pixels of the real window are
 * compared. The fixture keeps an engine with one box-shaped part, from which desk() and save()
 * make part files; tiles() makes a material. Browser catches the addresses that a click or a
 * search opens.
 */
#include "proppane/window.h"

#include "HostUtil/partsinfo.h"
#include "engine/files.h"
#include "engine/materialblock.h"
#include "engine/packed.h"
#include "engine/pictures.h"
#include "engine/session.h"
#include "engine/shapes.h"
#include "platform/files.h"
#include "tests/harness/answers.h"

#include <QSignalSpy>

using namespace Qt::StringLiterals;
using namespace proppane;
using testing::HasSubstr;

// Stands in for the desktop's browser for http, https and file addresses while it lives. The file
// scheme is included so that such an address, if opened, shows up in the list.
class Browser : public QObject
{
    Q_OBJECT
public:
    Browser() { setHandlers(this); }
    ~Browser() override { setHandlers(nullptr); }
    Q_SLOT void open(const QUrl &address) { opened += address.toEncoded(); }
    QByteArrayList opened;

private:
    static void setHandlers(Browser *browser)
    {
        for (const QString &scheme : {u"http"_s, u"https"_s, u"file"_s})
            QDesktopServices::setUrlHandler(scheme, browser, "open");
    }
};

namespace
{
QByteArray picture(QSize size, Qt::GlobalColor color)
{
    QImage image(size, QImage::Format_RGB32);
    image.fill(color);
    return bitmapFile(image);
}

class PropertyWindow : public testing::Test
{
protected:
    static constexpr int X = 20, Y = 400;

    PropertyWindow()
    {
        // 50 pixels below the window's bottom edge, where the presence rules let the window stay.
        QCursor::setPos(X + 50, Y + 50);
        QXPROPPANE_SetInstallFolder(folder.path());
        Qmi_AddModel(part, Qmi_CreateModel());
        const int model = Qmi_GetPartsModelIndex(part);
        Qmi_SetShapeOffset(model, Qmi_CreateShape(model, ShapeKind::Box), {{0, 0, 0}, {0, 0, 0}, {1200, 450, 700}});
    }
    // Runs before the members go, so the window ends while the folder, the browser and the engine
    // are still there.
    ~PropertyWindow() override { QXPROPPANE_Terminate(); }

    QString write(const QString &name, const QByteArray &content) const
    {
        replaceFile(folder.filePath(name), content);
        return folder.filePath(name);
    }
    QString save(const QString &name) const
    {
        Qmi_SaveFile(part, folder.filePath(name), {});
        return folder.filePath(name);
    }
    QString desk() const
    {
        // Fifteen texts in the order of the fields in recordOf(); the price unit and the depth are
        // left empty, and the tag must come out as plain text.
        SetExtendPartsInfo(
            part, u"森,机,茶,,600,,720,引出し付き,ナラ,和,ドミバ家具株式会社,学習机,D-1,1234567,<b>見本"_s.split(u','));
        // The reader starts after the first 8 bytes, so these are 100 normal, 0 summer and 120.5
        // winter.
        const double power[29] = {0, 100, 0, 120.5};
        Qmi_SetPartsExtendBlockDataEx(part, 322, QByteArray(reinterpret_cast<const char *>(power), sizeof power));
        // Of the second version: a section to skip, then the photo.
        Qmi_SetPartsExtendBlockDataEx(
            part, 320,
            PackedWriter().number(1).number(0).counted("skip").counted(picture({400, 300}, Qt::red)).block(2));
        return save(u"desk.Q3D"_s);
    }
    static QByteArray tiles()
    {
        MaterialBlock block = MaterialBlock::standard();
        block.setMapping({.realSize = true, .width = 300.9, .height = 100});
        return picture({8, 8}, Qt::blue) + block.bytes();
    }

    static CPropPane &window()
    {
        QXPROPPANE_Init();
        // The functions hand out no window, so it is looked up among the top-level widgets.
        for (QWidget *widget : QApplication::topLevelWidgets())
            if (auto *pane = qobject_cast<CPropPane *>(widget))
                return *pane;
        throw std::logic_error("no window");
    }
    static std::string texts() { return textsOf(window()).toStdString(); }
    static QStringList buttons()
    {
        QStringList captions;
        for (const QPushButton *button : window().findChildren<QPushButton *>())
            if (button->isVisible())
                captions += button->text();
        return captions;
    }
    static QImage shownPicture() { return window().findChild<QWidget *>(u"picture"_s)->grab().toImage(); }
    static bool soon(const std::function<bool()> &condition) { return QTest::qWaitFor(condition, 60000); }

    // Declared ahead of the part, which is made in this engine: members are built in this order.
    Engine engine;
    const int part = Qmi_CreateChildParts(0);
    QTemporaryDir folder;
    Browser browser;
};
} // namespace

TEST_F(PropertyWindow, APartShowsItsTextsAtOnceAndItsPhotoLarge)
{
    EXPECT_EQ(QXPROPPANE_ClosePropPanel(), -1);
    QXPROPPANE_ShowPropPanel(desk(), PropPaneKind::Part, X, Y);
    // The empty depth leaves no D, the empty unit becomes 円, and summer's 0 is left out.
    for (const char *text :
         {"desk.Q3D", "森 机", "茶 ナラ", "W600×H720", "1,234,567円", "100W,120.5W(冬)", "引出し付き <b>見本"})
        EXPECT_THAT(texts(), HasSubstr(text));
    EXPECT_EQ(window().width(), 800);
    // QRect::bottom() is the last row inside, so the window ends just above Y.
    EXPECT_EQ(window().geometry().bottom(), Y - 1);

    clickButton(window(), u"拡大");
    const auto *large = window().findChild<FloatingWindow *>();
    EXPECT_TRUE(large->isVisible());
    EXPECT_GT(large->width(), 400);
    EXPECT_EQ(QXPROPPANE_ClosePropPanel(), 0);
    EXPECT_FALSE(large->isVisible());
}

TEST_F(PropertyWindow, ThePreviewTurnsTheLastOfManyPartsAndRestsOnceHidden)
{
    // The plain part has to be saved first, for desk() adds its texts to the same part.
    const QString plain = save(u"plain.q3d"_s), other = desk();
    QSignalSpy measured(&window().preview(), &Preview::measured), drawn(&window().preview(), &Preview::drawn);
    // The last i, 49, is odd, so the plain part is shown last; it has no size texts, and its sizes
    // must come from measuring.
    for (int i = 0; i < 50; ++i)
        QXPROPPANE_ShowPropPanel(i % 2 ? plain : other, PropPaneKind::Part, X, Y);
    ASSERT_TRUE(soon([&] { return !drawn.isEmpty(); }));
    EXPECT_EQ(measured.size(), 1);
    EXPECT_THAT(texts(), HasSubstr("W1200×D450×H700"));
    const QImage first = shownPicture();
    EXPECT_TRUE(soon([&] { return shownPicture() != first; }));

    QWidget host;
    // The key goes to another widget, since the window takes no keyboard; it must hide all the
    // same.
    QTest::keyClick(&host, Qt::Key_Escape);
    EXPECT_FALSE(window().isVisible());
    EXPECT_TRUE(soon([] { return window().preview().isIdle(); }));
    // The preview's engine belongs to its own thread and has not displaced this one.
    EXPECT_EQ(Engine::current(), &engine);
}

TEST_F(PropertyWindow, AMaterialHasTheProportionsOfItsRealSize)
{
    QXPROPPANE_ShowPropPanel(write(u"tiles.qtb"_s, tiles()), PropPaneKind::Material, X, Y);
    EXPECT_THAT(texts(), testing::AllOf(HasSubstr("(サイズ:300×100mm)"), testing::Not(HasSubstr("消費電力"))));
    const QImage shown = shownPicture();
    // The square picture is stretched to about 3 to 1: blue reaches the left edge at half height,
    // but a quarter of the way down is background.
    EXPECT_EQ(shown.pixelColor(1, shown.height() / 2), Qt::blue);
    EXPECT_NE(shown.pixelColor(1, shown.height() / 4), Qt::blue);
}

TEST_F(PropertyWindow, AFileCutAnywhereShowsOnlyWhatIsSound)
{
    const QByteArray material = tiles();
    for (qsizetype length = 0; length < material.size(); ++length) {
        QFile cut(folder.filePath(u"cut.qtb"_s));
        // Unbuffered, so the bytes are in the file when materialItem() reads it by name while
        // `cut` is still open.
        ASSERT_TRUE(cut.open(QIODevice::WriteOnly | QIODevice::Unbuffered));
        cut.write(material.first(length));
        const std::optional<ShownItem> item = materialItem(cut.fileName(), false);
        // An item exists from the length at which the leading picture is whole; the torn block
        // behind it adds no rows.
        EXPECT_EQ(item.has_value(), length >= leadingBitmap(material)) << length;
        EXPECT_TRUE(!item || item->rows.join(u'\n').isEmpty()) << length;
    }
    QFile file(desk());
    while (file.size() > 0) {
        // Drops 9973 bytes a round and stops at 0, so the last round shows an empty file.
        file.resize(std::max<qint64>(0, file.size() - 9973));
        QXPROPPANE_ShowPropPanel(file.fileName(), PropPaneKind::Part, X, Y);
        EXPECT_THAT(texts(), HasSubstr("desk.Q3D"));
        QCoreApplication::processEvents();
    }
    EXPECT_THAT(texts(), testing::Not(HasSubstr("円")));
    // An empty file has no picture, so show() gets nothing and hides the window.
    QXPROPPANE_ShowPropPanel(file.fileName(), PropPaneKind::Material, X, Y);
    EXPECT_FALSE(window().isVisible());
}

TEST_F(PropertyWindow, AnInformationHasItsLinkAndANoteOnlyItsRows)
{
    const PropPaneInformation news{u"お知らせ"_s, u"一行目\n二行目"_s, {}, u"https://example.org/news"_s, {}};
    QXPROPPANE_ShowPropPanel(news, PropPaneKind::Information, X, Y);
    EXPECT_THAT(texts(), testing::AllOf(HasSubstr("お知らせ"), testing::Not(HasSubstr("メーカー"))));
    clickButton(window(), u"詳しく見る");
    EXPECT_EQ(browser.opened, QByteArrayList{"https://example.org/news"});
    QXPROPPANE_ShowPropPanel(news, PropPaneKind::Note, X, Y);
    EXPECT_EQ(buttons(), QStringList());
    EXPECT_LT(window().height(), 100);
}

TEST_F(PropertyWindow, OnlyWebAddressesAreOpened)
{
    ShownItem item = partItem(desk(), PropPaneKind::FlatPart, false);
    // The empty entry gets no button; the file address gets one, but its click must open nothing.
    item.links = {{}, u"http://example.org/room"_s, u"file:///bin/sh"_s, u"新作のご案内"_s};
    window().ShowPart(item, {X, Y}, nullptr);
    EXPECT_THAT(buttons(), testing::UnorderedElementsAre(u"ショールーム"_s, u"キャンペーン"_s, u"閉じる"_s));
    clickButton(window(), u"ショールーム");
    clickButton(window(), u"キャンペーン");
    write(u"SearchYahoo"_s, "/bin/sh?");
    EXPECT_EQ(QXPROPPANE_SearchWeb(SearchSite::Yahoo, desk()), -1);
    EXPECT_EQ(browser.opened, QByteArrayList{"http://example.org/room"});
}

TEST_F(PropertyWindow, TheMakersPageAndTheSearchBeginWithTheInstalledAddresses)
{
    EXPECT_EQ(QXPROPPANE_SearchWeb(SearchSite::Google, desk()), -1);
    // The line break at the end must not get into the address.
    write(u"SearchGoogle"_s, "https://example.org/?q=\r\n");
    write(u"Product"_s, "https://example.org/p");
    EXPECT_EQ(QXPROPPANE_SearchWeb(SearchSite::Google, desk()), 0);
    PropPaneParam hit;
    hit.maker = u" あ "_s;
    hit.modelNumber = u"a&b"_s;
    hit.itemTitle = u"hit"_s;
    QXPROPPANE_ShowPropPanelFromParam(hit);
    clickButton(window(), u"製品情報");
    ASSERT_EQ(browser.opened.size(), 2);
    EXPECT_EQ(fromCp932(QByteArray::fromPercentEncoding(browser.opened[0])),
              u"https://example.org/?q=ドミバ家具+D-1+"_s);
    // The maker's name is trimmed and encoded in EUC-JP, unlike the search above, which uses code
    // page 932. The & is escaped, or it would end the value.
    EXPECT_EQ(browser.opened[1], "https://example.org/p?maker=%A4%A2&number=a%26b&series=&name=&pg=&pn=hit");
}

TEST(Preview, LongPartsGetRoomToTurn)
{
    // (200, 1, 1) gives 1 - 199/400 = 0.5025. In the last row z is 0, so xz and yz count as 10,
    // which leads to 0.9.
    for (const auto &[extent, fill] : {std::pair{Vec3(1, 1, 1), 1.0},
                                       {{2, 1, 1}, 0.6667},
                                       {{1, 1, 2}, 0.8333},
                                       {{200, 1, 1}, 0.5025},
                                       {{1, 1, 0}, 0.9}})
        EXPECT_NEAR(previewFill(extent), fill, 1e-4);
}

#include "showing.moc"
