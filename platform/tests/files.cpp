/*
 * Adds, finds and rewrites files in temporary folders and compares the names and bytes that
 * result. Letter case is ignored when names, sections and keys are looked up, yet files keep the
 * spelling they were given. The checks within a test build on each other: each added file or
 * changed key is part of what the next check expects, so their order matters.
 */
#include "platform/files.h"
#include "platform/inifile.h"
#include "platform/newfile.h"
#include "platform/tests/helpers.h"

#include <QElapsedTimer>
#include <QFileInfo>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(AddFile, KeepsWhatIsThere)
{
    const QTemporaryDir folder;
    const auto added = [&](const QString &name, const QByteArray &content) {
        return QFileInfo(addFile(folder.filePath(u"own/"_s + name), content)).fileName().toStdString();
    };
    EXPECT_EQ(added(u"IMG.1.qtb"_s, "dog"), "IMG.1.qtb");
    EXPECT_EQ(added(u"img.1.QTB"_s, "cat"), "img.1_00.QTB");
    // The plain name is taken, and _00 is taken as well by a name that differs only in letter
    // case, so _01 follows. The number goes before the last extension.
    EXPECT_EQ(added(u"IMG.1.qtb"_s, "cow"), "IMG.1_01.qtb");
    EXPECT_EQ(added(u"IMG.1.qtb"_s, "cat"), "img.1_00.QTB") << "the same again";
    EXPECT_EQ(contentOf(folder.filePath(u"own/IMG.1.qtb"_s)), "dog");
    EXPECT_EQ(QDir(folder.filePath(u"own"_s)).entryList(QDir::Files | QDir::Hidden).size(), 3);
}

TEST(FindFile, TakesAnyLetterCaseAndStaysQuickInLargeFolders)
{
    const QTemporaryDir folder;
    QDir(folder.path()).mkpath(u"Parts/Kagu"_s);
    constexpr int many = 10000;
    const QString below = folder.path() + u"/Parts/Kagu/"_s;
    for (int i = 0; i < many; ++i)
        QFile(below + u"Isu%1.Q3D"_s.arg(i)).open(QFile::WriteOnly);

    QElapsedTimer time;
    time.start();
    for (int i = 0; i < many; ++i)
        ASSERT_EQ(findFile(folder.path() + u"/PARTS\\kagu/isu%1.q3d"_s.arg(i)), below + u"Isu%1.Q3D"_s.arg(i));
    EXPECT_LT(time.elapsed(), 5000); // a fraction of a second; reading the folder each time would take a minute

    EXPECT_EQ(findFile(folder.path() + u"/parts\\KAGU\\"_s), folder.path() + u"/Parts/Kagu"_s);
    EXPECT_EQ(findFile(below + u"new.q3d"_s), QString());
    // This file appears after a search for it has failed, so a remembered folder listing must not
    // hide it.
    QFile(below + u"NEW.q3d"_s).open(QFile::WriteOnly);
    EXPECT_EQ(findFile(below + u"new.q3d"_s), below + u"NEW.q3d"_s);
}

TEST(IniFile, ReadsWhatIsMeantAndKeepsTheRest)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"a.ini"_s);
    replaceFile(path,
                "; comment\r\n[Light0]\r\n Name = \" \x8C\xF5 \" \r\nswitch=1x\r\nEmpty=\r\n\r\n[QLT]\r\nnumber=-2");
    IniFile file(path);
    EXPECT_EQ(file.sections().join(u','), u"Light0,QLT");
    EXPECT_EQ(file.keys(u"light0"_s).join(u','), u"Name,switch,Empty");
    EXPECT_EQ(file.text(u"LIGHT0"_s, u"name"_s), u" 光 ");
    // An empty value counts as text and keeps the default away; read as a number, it gives the
    // default.
    EXPECT_EQ(file.text(u"Light0"_s, u"Empty"_s, u"default"_s), u"");
    EXPECT_EQ(file.text(u"Light0"_s, u"number"_s, u"default"_s), u"default");
    EXPECT_EQ(file.number(u"Light0"_s, u"Switch"_s), 1);
    EXPECT_EQ(file.number(u"Light0"_s, u"Empty"_s, 5), 5);
    EXPECT_EQ(file.number(u"QLT"_s, u"Number"_s), -2);

    file.set(u"light0"_s, u"SWITCH"_s, u"0"_s);
    file.set(u"Light0"_s, u"New"_s, u" 灯 "_s);
    file.set(u"Background"_s, u"Color"_s, u"1,1,1"_s);
    file.remove(u"QLT"_s, u"number"_s);
    ASSERT_EQ(file.save(path), WriteResult::Done);
    // The changed line takes the caller's spelling, the new key goes before the blank line that
    // ends its section, and quotes keep the outer spaces of its value.
    EXPECT_EQ(contentOf(path),
              "; comment\r\n[Light0]\r\n Name = \" \x8C\xF5 \" \r\nSWITCH=0\r\nEmpty=\r\nNew=\" \x93\x94 \"\r\n\r\n"
              "[QLT]\r\n[Background]\r\nColor=1,1,1\r\n");

    file.set(u"Light0"_s, u"New"_s, u"💡"_s);
    file.save(path);
    // Code page 932 has no bulb, so the whole file becomes UTF-8 with a byte order mark.
    EXPECT_TRUE(contentOf(path).startsWith("\xEF\xBB\xBF"));
    EXPECT_EQ(IniFile(path).text(u"Light0"_s, u"New"_s), u"💡");
}
