#include "companions/archives.h"

#include "platform/files.h"

#include <QRandomGenerator>
#include <archive.h>
#include <archive_entry.h>
#include <bit>

using namespace Qt::StringLiterals;

namespace
{
struct Archives : testing::Test {
    QTemporaryDir work;
    const QString out = work.filePath(u"out"_s), packed = work.filePath(u"packed"_s);
    Archives() { QDir().mkdir(out); }

    QString file(const QString &name, const QByteArray &content)
    {
        replaceFile(work.filePath(name), content);
        return work.filePath(name);
    }
    QByteArray unpacked(const QString &name)
    {
        QFile file(out + u'/' + name);
        return file.open(QFile::ReadOnly) ? file.readAll() : "missing";
    }
    QStringList unpackedNames() { return QDir(out).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot); }

    /// Entries of zeros; those of the size -1 are links.
    void zip(std::initializer_list<std::pair<const char *, int>> entries)
    {
        archive *zip = archive_write_new();
        archive_write_set_format_zip(zip);
        archive_write_open_filename(zip, qPrintable(packed));
        for (const auto &[name, size] : entries) {
            archive_entry *entry = archive_entry_new();
            archive_entry_set_pathname(entry, name);
            archive_entry_set_mode(entry, (size < 0 ? AE_IFLNK : AE_IFREG) | 0644);
            if (size < 0)
                archive_entry_set_symlink(entry, "/etc/passwd");
            archive_write_header(zip, entry);
            const QByteArray zeros(std::max(size, 0), '\0');
            archive_write_data(zip, zeros.constData(), zeros.size());
            archive_entry_free(entry);
        }
        archive_write_free(zip);
    }
};
} // namespace

TEST_F(Archives, whatIsPackedComesBack)
{
    ASSERT_EQ(UnlhaPack(packed, file(u"ソファ表.q3d"_s, "a sofa")), 0);
    EXPECT_TRUE(UnlhaCheckArchive(packed));
    EXPECT_FALSE(UnlhaCheckArchive(work.filePath(u"ソファ表.q3d"_s)));
    QStringList files;
    ASSERT_EQ(UnlhaExtract(packed, out, &files), 0);
    EXPECT_EQ(files, QStringList{out + u"/ソファ表.q3d"_s});
    EXPECT_EQ(unpacked(u"ソファ表.q3d"_s), "a sofa");

    QFile::resize(packed, QFileInfo(packed).size() - 4);
    EXPECT_LT(UnlhaExtract(packed, out), 0);
    EXPECT_EQ(unpacked(u"ソファ表.q3d"_s), "a sofa");
}

TEST_F(Archives, packingShrinksWhatItCan)
{
    QRandomGenerator dice(1);
    QByteArray noise, uneven, everyByte;
    for (int i = 0; i < 100000; ++i) {
        noise += char(dice.generate());
        uneven += char(std::countr_zero(dice.generate()) * 20); // long codes, and gaps between them
        everyByte += char(i);
    }
    const std::pair<QByteArray, int> cases[] = {
        {"", 0},         {noise, 100000},   {QByteArray(500000, 'a'), 2000},
        {uneven, 40000}, {everyByte, 2000}, {noise.left(8191).repeated(9), 10000}};
    for (const auto &[content, mostBytes] : cases) {
        ASSERT_EQ(UnlhaPack(packed, file(u"a"_s, content)), 0);
        EXPECT_LT(QFileInfo(packed).size(), mostBytes + 50);
        EXPECT_EQ(UnlhaExtract(packed, out), 0) << mostBytes;
        EXPECT_TRUE(unpacked(u"a"_s) == content) << mostBytes;
    }
}

TEST_F(Archives, aZipGrows)
{
    EXPECT_EQ(ZipAdd(packed, file(u"run.log"_s, "old")), 0);
    EXPECT_EQ(ZipAdd(packed, file(u"報告.txt"_s, "report")), 0);
    EXPECT_EQ(ZipAdd(packed, file(u"run.log"_s, "new")), 0);
    ASSERT_EQ(UnlhaExtract(packed, out), 0);
    EXPECT_EQ(unpacked(u"run.log"_s), "new");
    EXPECT_EQ(unpacked(u"報告.txt"_s), "report");
}

TEST_F(Archives, filesOfOneNameInSeveralFoldersAllArrive)
{
    zip({{"living/sofa.q3d", 1}, {"sofa_1.q3d", 2}, {"den/sofa.q3d", 3}});
    QStringList files;
    EXPECT_EQ(UnlhaExtract(packed, out, &files), 0);
    ASSERT_EQ(files.size(), 3);
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(QFileInfo(files[i]).size(), i + 1);
}

TEST_F(Archives, hostileOnesTouchNothingOutsideTheFolder)
{
    zip({{"first", 1}, {"bomb", 257 << 20}});
    EXPECT_LT(UnlhaExtract(packed, out), 0);
    EXPECT_EQ(unpackedNames(), QStringList());

    zip({{"../up", 1}, {"/tmp/root", 1}, {"a\\..\\..\\back", 1}, {"link", -1}, {"..", 1}});
    EXPECT_EQ(UnlhaExtract(packed, out), 0);
    EXPECT_EQ(unpackedNames(), (QStringList{u"back"_s, u"root"_s, u"up"_s}));
}
