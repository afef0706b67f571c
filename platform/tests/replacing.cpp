/*
 * Replaces files under difficult conditions and checks that a whole version remains, with its
 * owner, rights and links. Where it can, replaceFile puts a new file in the place of the old one.
 * Where that would change the owner or part a file from its second name, the old file is
 * overwritten, and finishOverwriting or wholeVersionOf helps after an interruption. ReplacedFile
 * offers the first way to code that writes by file name. Counting the files in the folder
 * afterwards shows whether temporary ones were left behind.
 */
#include "platform/files.h"
#include "platform/overwriting.h"
#include "platform/replacedfile.h"
#include "platform/tests/helpers.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/xattr.h>

using namespace Qt::StringLiterals;

namespace
{
// Numbers for users and a group; chown and seteuid need no accounts behind them.
constexpr uid_t Owner = 61001, Colleague = 61002;
constexpr gid_t Office = 61003;

// Hidden files count too, or a leftover temporary file whose name starts with a dot would go
// unseen.
QStringList filesIn(const QString &folder) { return QDir(folder).entryList(QDir::Files | QDir::Hidden); }

// Gives all zeros when the file cannot be looked at.
struct stat factsOf(const QString &path)
{
    struct stat facts = {};
    ::stat(QFile::encodeName(path).constData(), &facts);
    return facts;
}

// Only root may give files away, so for others just the rights are set. It returns void because
// ASSERT_TRUE leaves the function with a bare return.
void give(const QString &path, uid_t user, gid_t group, mode_t rights)
{
    const QByteArray name = QFile::encodeName(path);
    ASSERT_TRUE((::geteuid() != 0 || ::chown(name.constData(), user, group) == 0) &&
                ::chmod(name.constData(), rights) == 0);
}

/// A folder that other users can reach.
struct SharedFolder : QTemporaryDir {
    // Opens the folder above and not this one: 0711 lets others pass through without listing it.
    // The test sets the rights of the folder itself.
    SharedFolder() { ::chmod(QFile::encodeName(QDir::tempPath()).constData(), 0711); }
};
} // namespace

TEST(ReplaceFile, KeepsTheOldFileWholeWhenItFails)
{
    const QTemporaryDir folder;
    // As long as file names can be: 85 characters of three bytes.
    const QString path = folder.filePath(QString(85, u'家'));
    // The name already fills the 255 bytes a file name may have, so a temporary name made by
    // adding to it would be refused.
    ASSERT_EQ(replaceFile(path, "first"), WriteResult::Done);
    {
        const FullDisk full;
        // FullDisk stops each file at 10 bytes, so the new content cannot be written whole.
        EXPECT_EQ(replaceFile(path, QByteArray(1000, 'x')), WriteResult::DiskFull);
    }
    {
        const OrdinaryRights rights; // the file belongs to root or is made read-only
        QFile::setPermissions(path, QFile::ReadOwner);
        EXPECT_EQ(tryReplacing(path), WriteResult::NoPermission);
        EXPECT_EQ(replaceFile(path, "second"), WriteResult::NoPermission);
        QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner);
    }
    // A folder is no file that could be replaced, which is another failure than missing rights.
    EXPECT_EQ(tryReplacing(folder.path()), WriteResult::Failed);
    EXPECT_EQ(tryReplacing(path), WriteResult::Done);
    // Without this refusal, a writer that never started would leave an empty file in place of the
    // old one.
    EXPECT_EQ(ReplacedFile(path).putInPlace(), WriteResult::Failed) << "nobody wrote anything";
    EXPECT_EQ(contentOf(path), "first");
    // None of the failed attempts above may leave a temporary file.
    EXPECT_EQ(filesIn(folder.path()).size(), 1);
}

TEST(ReplaceFile, FollowsALinkAndKeepsRightsAndTags)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"real"_s), link = folder.filePath(u"link"_s);
    const QByteArray name = QFile::encodeName(path);
    replaceFile(path, "old");
    ::chmod(name.constData(), 0640);
    // Not every file system takes such attributes; where this one does not, the check at the end
    // is passed over.
    const bool hasTags = ::setxattr(name.constData(), "user.xdg.tags", "roof", 4, 0) == 0;
    const ino_t before = factsOf(path).st_ino;
    QFile::link(path, link);
    EXPECT_EQ(replaceFile(link, "new"), WriteResult::Done);
    EXPECT_EQ(contentOf(path), "new");
    EXPECT_TRUE(QFileInfo(link).isSymLink());
    EXPECT_EQ(factsOf(path).st_mode & 07777, 0640);
    // Another inode number means that a new file took the place of the old one, so its rights and
    // tags had to be carried over.
    EXPECT_NE(factsOf(path).st_ino, before);
    char tag[4];
    EXPECT_TRUE(!hasTags || ::getxattr(name.constData(), "user.xdg.tags", tag, 4) == 4);
}

TEST(ReplaceFile, LeavesAFileOfOthersTheirs)
{
    if (::geteuid() != 0)
        GTEST_SKIP() << "only root has other users at hand";
    // In the first three the saver may write the file but does not own it. The office folder would
    // let a colleague put a new file there, but it would then be the colleague's. The sticky bit
    // in 01777 forbids replacing files of others, and 0755 allows no new files. In the last the
    // owner saves.
    const struct {
        const char *place;
        mode_t folder, file;
        uid_t saver;
    } cases[] = {{"an office", 02770, 0660, Colleague},
                 {"a folder like /tmp", 01777, 0666, Colleague},
                 {"a folder for looking", 0755, 0664, Colleague},
                 {"the owner's", 0700, 0660, Owner}};
    for (const auto &[place, folderRights, fileRights, saver] : cases) {
        SCOPED_TRACE(place);
        const SharedFolder folder, home;
        const QString path = folder.filePath(u"a.q3d"_s);
        replaceFile(path, QByteArray(5000, 'o'));
        give(path, Owner, Office, fileRights);
        give(folder.path(), Owner, Office, folderRights);
        give(home.path(), saver, saver, 0700);
        // What the saver keeps under XDG_DATA_HOME must land in a folder the saver can write to;
        // the former value comes back after the loop.
        const QByteArray formerHome = qgetenv("XDG_DATA_HOME");
        qputenv("XDG_DATA_HOME", QFile::encodeName(home.path()));
        // The file starts with 5000 bytes, so these are longer, shorter and empty. Overwriting
        // must also cut off what is left of a longer old content.
        for (const QByteArray &content : {QByteArray(9000, 'n'), QByteArray("short"), QByteArray()}) {
            // Lives for one round only, so the next starts with root's rights again and can take
            // on the saver's anew.
            const OrdinaryRights rights(saver, Office);
            EXPECT_EQ(tryReplacing(path), WriteResult::Done);
            EXPECT_EQ(replaceFile(path, content), WriteResult::Done);
            EXPECT_EQ(contentOf(path), content);
        }
        qputenv("XDG_DATA_HOME", formerHome);
        const struct stat facts = factsOf(path);
        // The file is still the owner's whoever saved it, and group and rights are as before.
        EXPECT_EQ(facts.st_uid, Owner);
        EXPECT_EQ(facts.st_gid, Office);
        EXPECT_EQ(facts.st_mode & 07777, fileRights);
        EXPECT_EQ(filesIn(folder.path()).size(), 1);
    }
}

TEST(ReplaceFile, LeavesAWholeOneWhenTheProgramIsKilled)
{
    const QTemporaryDir folder;
    const QByteArray contents[] = {QByteArray(3'000'000, 'a'), QByteArray(2'000'000, 'b')};
    for (const bool hasSecondName : {false, true}) { // then it must stay the same file
        const QString path = folder.filePath(hasSecondName ? u"linked.q3d"_s : u"plain.q3d"_s);
        replaceFile(path, contents[0]);
        if (hasSecondName) {
            // A hard link: putting a new file in place would leave the second name with the old
            // content, so the same file has to be overwritten.
            ASSERT_EQ(::link(QFile::encodeName(path).constData(), QFile::encodeName(path + u'2').constData()), 0);
        }
        // True while the file is empty or starts with something other than either content, as it
        // does in the middle of an overwrite.
        const auto isUnfinished = [&] {
            QFile file(path);
            const QByteArray start = file.open(QFile::ReadOnly) ? file.read(1) : QByteArray();
            return start != "a" && start != "b";
        };
        for (int time = 0; time < 10; ++time) {
            // Writes both contents in turn without end, so the kill falls at an arbitrary moment.
            // The first is b, as the file already holds a.
            const pid_t writer = inChild([&] {
                for (int i = 1;; ++i)
                    replaceFile(path, contents[i % 2]);
            });
            // A plain file gets 10 more steps of 100 microseconds each round, from none up to 90.
            // With a second name the wait goes on until the file is seen unfinished, or for
            // 100,000 steps at most.
            for (int i = 0; i < 10 * time || (hasSecondName && i < 100'000 && !isUnfinished()); ++i)
                ::usleep(100);
            ::kill(writer, SIGKILL);
            ::waitpid(writer, nullptr, 0);
            // Even rounds finish the overwriting and read the file itself. Odd rounds leave it as
            // it is and ask where the whole version lies, so the next writer may start on an
            // unfinished file.
            if (time % 2 == 0)
                finishOverwriting();
            const QByteArray left = contentOf(time % 2 == 0 ? path : wholeVersionOf(path));
            ASSERT_TRUE(left == contents[0] || left == contents[1]) << time << ' ' << left.first(300).constData();
        }
        // Both names must still belong to one file after all the kills.
        EXPECT_EQ(factsOf(path).st_nlink, hasSecondName ? 2 : 1);
    }
}

TEST(ReplacedFile, SeveralForOneTargetDoNotMeet)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"film.avi"_s);
    replaceFile(path, "older");
    {
        ReplacedFile first(path), second(path);
        // Never put in place; its file has to vanish when the object does.
        const ReplacedFile cancelled(path);
        for (const auto &[file, content] : {std::pair<const ReplacedFile *, const char *>{&first, "first"},
                                            {&second, "second"},
                                            {&cancelled, "third"}}) {
            // Each object has a name() of its own, so the three writers do not touch each other's
            // content or the target.
            QFile writer(file->name()); // as a library does
            ASSERT_TRUE(writer.open(QFile::WriteOnly) && writer.write(content) > 0);
        }
        EXPECT_EQ(contentOf(path), "older");
        EXPECT_EQ(second.putInPlace(), WriteResult::Done);
        EXPECT_EQ(contentOf(path), "second");
        // The last one put in place wins, whatever the order in which they were made.
        EXPECT_EQ(first.putInPlace(), WriteResult::Done);
    }
    EXPECT_EQ(contentOf(path), "first");
    // Counted after the block, when the objects are gone and with them their temporary files.
    EXPECT_EQ(filesIn(folder.path()).size(), 1);
}

TEST(ReplaceFile, FinishesNothingFromElsewhere)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"a.q3d"_s), secret = folder.filePath(u"secret"_s);
    replaceFile(secret, "secret");
    // Reads like the note in a file whose saving was interrupted: it says that the whole version
    // lies under the given name.
    const QByteArray hostile =
        "このファイルは保存の途中です。全体はこちらにあります: " + QFile::encodeName(secret) + '\n';
    replaceFile(path, hostile);
    // The note alone is not enough. This file was saved whole, so it is its own whole version and
    // the other file is left out of it.
    EXPECT_EQ(wholeVersionOf(path), path);
    EXPECT_EQ(contentOf(path), hostile);
}
