#include "main/core/toolwindowplace.h"
#include "main/foundation/openfile.h"
#include "main/foundation/productpage.h"
#include "main/foundation/state.h"
#include "platform/filecontent.h"
#include "platform/files.h"
#include "platform/library.h"
#include "platform/settings.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <QTest>
#include <QWidget>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(ToolWindowPlace, StaysBesideTheMainWindowAndOnTheScreen)
{
    const QRect screen(0, 0, 1920, 1080), mainWindow(100, 100, 1000, 800);
    const struct {
        QSize size;
        QPoint offset, place;
    } cases[] = {
        {{300, 200}, {0, 0}, {800, 700}},        {{300, 200}, {20, -10}, {820, 690}},
        {{300, 200}, {5000, 5000}, {1620, 880}}, {{300, 200}, {-5000, -5000}, {0, 0}},
        {{3000, 2000}, {0, 0}, {0, 0}}, // larger than the screen: the title can still be reached
    };
    for (const auto &[size, offset, place] : cases)
        EXPECT_EQ(placeOnScreen(size, mainWindow, offset, screen), place);
}

TEST(ToolWindowPlace, IsTheSameAtTheNextOpening)
{
    QWidget mainWindow, first, second;
    mainWindow.setGeometry(50, 60, 700, 500);
    for (QWidget *window : {&first, &second}) {
        window->setObjectName(u"ScheduleForm"_s);
        window->resize(200, 100);
    }
    first.move(300, 200);
    keepPlace(first, mainWindow);
    restorePlace(second, mainWindow);
    EXPECT_EQ(second.pos(), first.pos());
}

TEST(ProductPage, GetsJapaneseAsItReadsIt)
{
    EXPECT_EQ(queryText(u"ab @9"_s), "ab%20@9");
    EXPECT_EQ(queryText(u"東"_s), "%C5%EC");
    EXPECT_EQ(queryText(u"ｶﾞﾗｽ1-２"_s), queryText(u"ガラス1-２"_s));
    EXPECT_EQ(queryText(u"a&b=-._~"_s), "a%26b%3D%2D%2E%5F%7E");
}

TEST(OpenFile, StartsTheProgramThatTheUserHasSetForTheEnding)
{
    const QTemporaryDir folder;
    const QString program = folder.filePath(u"my viewer"_s), record = folder.filePath(u"record"_s);
    QFile script(program);
    ASSERT_TRUE(script.open(QFile::WriteOnly));
    script.write("#!/bin/sh\nprintf %s \"$1\" > '" + record.toUtf8() + "'\n");
    script.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
    script.close();
    Qmi_RegSetValueString(Qmi_RegOpenKey(u"RunObject"_s), u".txt"_s, program);
    RX_MAIN::OpenWithAssociatedApp(u"/tmp/メモ 1.TXT"_s);
    QFile result(record);
    ASSERT_TRUE(QTest::qWaitFor([&] { return result.size() > 0; }));
    ASSERT_TRUE(result.open(QFile::ReadOnly));
    EXPECT_EQ(QString::fromUtf8(result.readAll()), u"/tmp/メモ 1.TXT");

    // A desktop entry's command has more than a program. A link of a library part counts from the library.
    const QString sheet = libraryFolder() + u"/documents/手入れ.txt"_s;
    QDir().mkpath(QFileInfo(sheet).path());
    replaceFile(sheet, "x");
    Qmi_RegSetValueString(Qmi_RegOpenKey(u"RunObject"_s), u".txt"_s, u"sh \"%1\" %U"_s.arg(program));
    const auto opened = [&](const QString &link) {
        QFile::remove(record);
        openLinkedFile(link, nullptr);
        EXPECT_TRUE(QTest::qWaitFor([&] { return QFileInfo(record).size() > 0; }));
        return QString::fromUtf8(contentOf(record));
    };
    EXPECT_EQ(opened(u"documents/手入れ.txt"_s), sheet);

    // The design has been moved together with what it links to.
    g_DocumentPath = folder.filePath(u"家/家.q3d"_s);
    for (const QString &name : {u"家/見積.txt"_s, u"家/図面/平面図.txt"_s, u"写真/外観.txt"_s}) {
        QDir().mkpath(QFileInfo(folder.filePath(name)).path());
        replaceFile(folder.filePath(name), "x");
        EXPECT_EQ(opened(u"/mnt/former/"_s + name), folder.filePath(name));
        EXPECT_EQ(opened(u"D:\\former\\"_s + QString(name).replace(u'/', u'\\')), folder.filePath(name));
    }
    g_DocumentPath.clear();
}
