/*
 * Delivers files from an installed library folder into the user's own and checks which of them are
 * added, renewed or left alone. Each test writes an installed version, delivers it, changes
 * something as a user would, and delivers again. What counts is the difference between the user's
 * file and what was delivered before, so the first delivery has to come ahead of the user's
 * changes. The last test covers the default folders in the settings.
 */
#include "platform/library.h"
#include "platform/files.h"
#include "platform/settings.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace
{
// Each test gets a new fixture, so both folders start out empty.
struct Delivery : testing::Test {
    QTemporaryDir installed, own;

    // Takes several names separated by spaces, makes their folders and gives them all the same
    // content.
    static void write(const QTemporaryDir &folder, const QString &names, const QByteArray &content)
    {
        for (const QString &name : names.split(u' ')) {
            QDir().mkpath(QFileInfo(folder.filePath(name)).path());
            replaceFile(folder.filePath(name), content);
        }
    }
    // Gives "missing" for a file that cannot be opened, so that several results can be joined and
    // compared as one text.
    QByteArray read(const char *name) const
    {
        QFile file(own.filePath(QString::fromUtf8(name)));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : "missing";
    }
    bool deliver() const { return deliverLibrary(installed.path(), listOfLibrary(installed.path()), own.path()); }
};
} // namespace

TEST_F(Delivery, ALaterVersionAddsAndRenewsButLeavesWhatTheUserDid)
{
    write(installed, u"a/kept a/changed a/deleted gone/old"_s, "first");
    ASSERT_TRUE(deliver());
    write(own, u"a/changed a/mine"_s, "user");
    QFile::remove(own.filePath(u"a/deleted"_s));
    QDir(own.filePath(u"gone"_s)).removeRecursively();

    write(installed, u"a/kept a/changed a/deleted a/mine gone/old gone/more/new 新しい/new"_s, "second");
    // The second round stands for a start with nothing new to deliver; it must change nothing.
    for (int start = 0; start < 2; ++start) {
        ASSERT_TRUE(deliver());
        EXPECT_EQ(read("a/kept") + read("新しい/new"), "secondsecond");
        // The user's own a/mine stays although the library now brings a file of that name, and the
        // deleted file does not return.
        EXPECT_EQ(read("a/changed") + read("a/mine") + read("a/deleted"), "userusermissing");
        // Even gone/more/new, which was never delivered, stays away because the user removed the
        // folder above it.
        EXPECT_FALSE(QFile::exists(own.filePath(u"gone"_s)));
    }
}

TEST_F(Delivery, ARenamedFileTakesItsPlaceAndIsFoundByItsFormerName)
{
    write(installed, u"a/old a/older a/changed a/deleted"_s, "first");
    ASSERT_TRUE(deliver());
    write(own, u"a/changed"_s, "user");
    QFile::remove(own.filePath(u"a/deleted"_s));

    QDir(installed.path()).removeRecursively();
    write(installed, u"a/new a/changed2 a/deleted2"_s, "second");
    // Each line holds a former and a present name, relative to the folder of this list. Two former
    // names may lead to the same file.
    write(installed, u"a/renamed.txt"_s, "old/new\nolder/new\nchanged/changed2\ndeleted/deleted2\n");
    for (int start = 0; start < 2; ++start) {
        ASSERT_TRUE(deliver());
        EXPECT_EQ(read("a/new") + read("a/old") + read("a/older"), "secondmissingmissing");
        // The changed file stays under its old name with the new one beside it, while a deleted
        // file stays deleted under its new name too.
        EXPECT_EQ(read("a/changed") + read("a/changed2") + read("a/deleted2"), "usersecondmissing");
        for (const QString &former : {u"A/Old"_s, u"a/older"_s})
            EXPECT_EQ(findFile(own.filePath(former)), own.filePath(u"a/new"_s));
        // A former name whose file still exists leads to that file and not to its successor.
        EXPECT_EQ(findFile(own.filePath(u"a/Changed"_s)), own.filePath(u"a/changed"_s));
    }
}

TEST_F(Delivery, WhatFailedComesAtTheNextStart)
{
    write(installed, u"a b"_s, "first");
    // The list is made while a still exists, so delivering a fails, yet b has to arrive all the
    // same.
    const QByteArray list = listOfLibrary(installed.path());
    QFile::remove(installed.filePath(u"a"_s));
    EXPECT_FALSE(deliverLibrary(installed.path(), list, own.path()));
    EXPECT_EQ(read("a") + read("b"), "missingfirst");
    write(installed, u"a"_s, "first");
    EXPECT_TRUE(deliver());
    // A failed file must not be remembered as delivered, or its absence would look like a deletion
    // by the user.
    EXPECT_EQ(read("a"), "first");
}

TEST_F(Delivery, AFileThatWasCutShortComesAgainAndAShorterOneOfTheUsersStays)
{
    write(installed, u"empty short mine"_s, "first");
    ASSERT_TRUE(deliver());
    // Nothing at all and "fir" are beginnings of "first" and so count as copies cut short. "fit"
    // is just as short but no beginning of it, so it is the user's.
    write(own, u"empty"_s, "");
    write(own, u"short"_s, "fir");
    write(own, u"mine"_s, "fit");
    ASSERT_TRUE(deliver());
    EXPECT_EQ(read("empty") + read("short") + read("mine"), "firstfirstfit");
}

TEST(LibraryFolders, DefaultToTheLibraryUnlessChosen)
{
    const RegKey key = Qmi_RegOpenKey(u"Directories"_s);
    Qmi_RegSetValueString(key, u"ColorLibDir0"_s, u"/mine"_s);
    setDefaultLibraryFolders();
    QString colours, parts;
    Qmi_RegGetValueString(key, u"ColorLibDir0"_s, colours);
    Qmi_RegGetValueString(key, u"PartsLibDir0"_s, parts);
    EXPECT_TRUE(colours == u"/mine" && parts == libraryFolder() + u"/PARTS"_s);
}
