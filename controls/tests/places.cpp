#include "controls/places.h"

#include "controls/foldertree.h"
#include "platform/files.h"

#include <QTest>

using namespace Qt::StringLiterals;

TEST(Places, DrivesAndSharesAreFoundWhereSystemAndDesktopMountThem)
{
    const QTemporaryDir root;
    const QString stick = root.filePath(u"media/taro/USB"_s), office = root.filePath(u"media/事務所 共有"_s),
                  plans = root.filePath(u"gvfs/smb-share:server=nas,share=%E5%9B%B3%E9%9D%A2"_s);
    for (const QString &folder : {stick, office, plans})
        QDir().mkpath(folder);
    replaceFile(root.filePath(u"mounts"_s),
                "/dev/sda1 / ext4 rw 0 0\n//nas/all " + office.toUtf8().replace(' ', "\\040") + " cifs rw 0 0\n");
    const Mounts mounts = findMounts({root.filePath(u"mounts"_s),
                                      {root.filePath(u"media/taro"_s), root.filePath(u"media"_s)},
                                      root.filePath(u"gvfs"_s)});
    EXPECT_EQ(mounts.drives, (QList<Place>{{u"USB"_s, stick}}));
    EXPECT_EQ(mounts.shares, (QList<Place>{{u"事務所 共有"_s, office}, {u"図面 (nas)"_s, plans}}));
}

TEST(Places, TheTreeFindsADocumentFolderBelowTheDocumentsAndReadsItsNeighbours)
{
    const QDir documents(QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation));
    for (const QString &folder : {u"a"_s, u"B"_s, u"c"_s, u".hidden"_s})
        documents.mkpath(folder);
    dir3dkv tree;
    tree.setFolder(documents.filePath(u"B"_s));
    const QTreeWidgetItem *top = tree.topLevelItem(0);
    EXPECT_EQ(top->text(0), u"ドキュメント"_s);
    ASSERT_TRUE(QTest::qWaitFor([&] { return top->childCount() == 3; }, 30000));
    EXPECT_EQ(tree.currentItem(), top->child(1));
}
