#include "catalog/qx_lib.h"
#include "controls/tabstrip.h"
#include "main/furnishing/outside.h"
#include "main/palette/palettebrowser.h"
#include "main/palette/paletterow.h"
#include "main/palette/recommendations.h"
#include "main/palette/srch_main.h"
#include "main/tests/designer.h"
#include "platform/filecontent.h"
#include "platform/library.h"
#include "platform/newfile.h"
#include "tests/harness/libraryitems.h"
#include "tests/harness/servicesserver.h"

namespace
{
class Catalogue : public Designer
{
protected:
    void SetUp() override
    {
        writePart(tab + u"/試験ソファ.q3d"_s, u"スタイル=モダン;メーカー名=ためし工房"_s);
        writePart(tab + u"/試験机.q3d"_s, u"スタイル=和;メーカー名=ためし工房"_s);
        Designer::SetUp();
        Pal_SelectPalette(PaletteKind::Parts);
        ASSERT_TRUE(paletteBrowser().selectTabByFolder(u"*77試験"_s));
    }
    void TearDown() override
    {
        Designer::TearDown();
        QDir(tab).removeRecursively();
        QDir().rmdir(libraryFolder() + u"/Changer/内装/05和"_s);
        for (const QString &name : {u"SEARCH.DAT"_s, u"SEARCH_DC.DAT"_s, u"Kagu/99MYPRTS/試験ソファ.q3d"_s})
            QFile::remove(libraryFolder() + u"/PARTS/"_s + name);
    }

    template <class Widget> Widget &shown(const QString &name)
    {
        const QList<Widget *> all = window->findChildren<Widget *>(name);
        const auto found = std::ranges::find_if(all, &QWidget::isVisible);
        if (found == all.end())
            throw std::runtime_error("not shown: " + name.toStdString());
        return **found;
    }
    void search() { QTest::mouseClick(&shown<QAbstractButton>(u"SearchCmd"_s), Qt::LeftButton); }
    static Answers::Answer ask(const QString &word, bool internet = false)
    {
        return [=](QWidget &dialog) {
            dialog.findChild<QComboBox *>()->setEditText(word);
            dialog.findChild<QCheckBox *>()->setChecked(internet);
            clickButton(dialog, u"検索");
        };
    }
    void chooseFamily(const QString &entry)
    {
        QComboBox &combo = shown<QComboBox>(u"FamilyCombo"_s);
        emit combo.activated(combo.findText(entry, Qt::MatchStartsWith));
        QCoreApplication::sendPostedEvents(nullptr, QEvent::MetaCall);
    }
    static std::string row()
    {
        QStringList names;
        for (const PaletteFileInfo &file : paletteBrowser().files())
            names += file.caption.isEmpty() ? QFileInfo(file.path).baseName() : file.caption;
        return names.join(u' ').toStdString();
    }

    const QString tab = libraryFolder() + u"/PARTS/Kagu/77試験"_s;
};
} // namespace

TEST_F(Catalogue, hitsComeIntoThePaletteAndWordsIntoTheHistory)
{
    const Answers user{ask(u"　ﾀﾒｼ　ｿﾌｧ"_s), ask(u"ためし工房"_s), ask(u"ﾀﾒｼ ｿﾌｧ"_s),
                       press(QMessageBox::Ok, u"見つかりませんでした")};
    search();
    EXPECT_TRUE(paletteBrowser().currentTabIs(TabSource::SearchResults));
    EXPECT_EQ(row(), "試験ソファ");
    QFile results(libraryFolder() + u"/PARTS/SEARCH.DAT"_s);
    ASSERT_TRUE(results.open(QFile::ReadOnly));
    EXPECT_EQ(results.read(11).toHex(), "238c9f8df58c8b89ca8146");

    search();
    EXPECT_EQ(row(), "試験ソファ 試験机");
    QFile::remove(tab + u"/試験ソファ.q3d"_s);
    search();
    EXPECT_EQ(row(), "");
    EXPECT_EQ(SRCH_MAIN::LoadSearchHistory(SearchKind::Parts).words, (QStringList{u"ﾀﾒｼ ｿﾌｧ"_s, u"ためし工房"_s}));
}

TEST_F(Catalogue, aPersonGetsRecommendationsAndMarkedPacks)
{
    QDir().mkpath(libraryFolder() + u"/Changer/内装/05和"_s);
    const Answers user{[](QWidget &wizard) {
        wizard.findChild<QLineEdit *>()->setText(u"お母さん"_s);
        clickButton(wizard, u"和");
        clickButton(wizard, u"登録");
    }};
    chooseFamily(u"１人追加"_s);
    EXPECT_EQ(shown<QComboBox>(u"FamilyCombo"_s).currentText(), u"お母さんへのおすすめを表示"_s);
    EXPECT_EQ(row(), "試験机");

    Pal_SelectPalette(PaletteKind::InteriorPack);
    EXPECT_EQ(paletteBrowser().currentTab()->caption, u"和"_s);
    EXPECT_EQ(paletteBrowser().tabStrip().TabState(paletteBrowser().tabStrip().SelectedTab()), Tab3DKV3::Lit);
    EXPECT_FALSE(interiorPackChangesWholeHouse());

    Pal_SelectPalette(PaletteKind::Parts);
    chooseFamily(u"すべて"_s);
    EXPECT_EQ(row(), "試験ソファ 試験机");
}

TEST_F(Catalogue, anItemDraggedOntoTheStarIsAFavourite)
{
    QWidget *items = paletteBrowser().row().viewport();
    const QWidget &star = shown<QWidget>(u"FavoriteCmd"_s);
    const QPoint from = items->mapFromGlobal(paletteBrowser().row().itemRect(0).center());
    const QPoint to = items->mapFromGlobal(star.mapToGlobal(star.rect().center()));
    QTest::mousePress(items, Qt::LeftButton, {}, from);
    for (const QPoint &at : {from + QPoint(30, 0), to}) {
        QMouseEvent move(QEvent::MouseMove, at, items->mapToGlobal(at), Qt::NoButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(items, &move);
    }
    QTest::mouseRelease(items, Qt::LeftButton, {}, to);
    ASSERT_TRUE(QTest::qWaitFor([] { return paletteBrowser().currentTabIs(TabSource::Favourites); }, 60000));
    ASSERT_TRUE(paletteBrowser().selectedFile());

    const QString favourite = paletteBrowser().selectedFile()->path;
    EXPECT_TRUE(favourite.endsWith(u"/99MYPRTS/試験ソファ.q3d"_s));
    EXPECT_EQ(Furnishing::addToFavourites({QUrl::fromLocalFile(favourite)}), QStringList{favourite});
    EXPECT_EQ(QFileInfo(favourite).size(), QFileInfo(tab + u"/試験ソファ.q3d"_s).size());
}

TEST_F(Catalogue, onlineHitsHaveATabAndAreFetched)
{
    ServicesServer server;
    server.serve("/d/y/3.q3d", "a chair");
    const Answers user{ask(u"どこにもない"_s, true), ServicesServer::logIn(),
                       press(QMessageBox::Ok, u"ダウンロードできません"),
                       [](QWidget &ranking) { clickButton(ranking, u"いいえ"); }};
    search();
    EXPECT_TRUE(paletteBrowser().currentTabIs(TabSource::InternetResults));
    ASSERT_EQ(paletteBrowser().files().size(), 3u);
    EXPECT_FALSE(QImage(paletteBrowser().files()[0].path).isNull());

    const QFileInfo file(SRCH_MAIN::fetchOnlineItem(window.get(), 2));
    EXPECT_TRUE(file.filePath().endsWith(u"/online/椅子.q3d"_s));
    EXPECT_EQ(file.size(), 7);
    EXPECT_EQ(SRCH_MAIN::fetchOnlineItem(window.get(), 0), QString());

    const QString own = addFile(libraryFolder() + u"/PARTS/Kagu/99MYPRTS/椅子.q3d"_s, "my own chair");
    const QString part = tab + u"/試験机.q3d"_s;
    server.serve("/d/y/3.q3d", contentOf(part));
    setSetting("Others", "InputPrompt", 0);
    Furnishing::onlineCargo(2)->drop({PaneTop, {100, 100}});
    EXPECT_EQ(Qmi_GetChildPartsNum(0), 1);
    EXPECT_EQ(contentOf(own), "my own chair");
    const QString placed = addFile(own, contentOf(part)); // is there already
    EXPECT_TRUE(placed.endsWith(u"/椅子_00.q3d"_s) && QFile::remove(placed) && QFile::remove(own));
}
