#include "controls/thumbnailgrid.h"
#include "dialogs/designfiles.h"
#include "dialogs/kvzdlg.h"
#include "engine/files.h"
#include "engine/session.h"
#include "platform/filecontent.h"
#include "platform/files.h"
#include "tests/harness/answers.h"

using namespace Qt::StringLiterals;

namespace
{
class FileDialogs : public testing::Test
{
protected:
    QString design(const QString &name, const QString &comment = {})
    {
        EXPECT_EQ(Qmi_SaveFile(0, folder.filePath(name), {.comment = comment, .thumbnail = {}}), 0);
        return folder.filePath(name);
    }

    static QStringList names(const ThumbnailGrid &grid)
    {
        QStringList names;
        for (const ThumbnailGrid::Item &item : grid.items())
            names += QDir(item.path).dirName();
        return names;
    }
    /// The grid, once it shows these names.
    static ThumbnailGrid &showing(QWidget &dialog, const QStringList &expected)
    {
        auto &grid = *dialog.findChild<ThumbnailGrid *>();
        EXPECT_TRUE(QTest::qWaitFor([&] { return names(grid) == expected; }, 30000))
            << qPrintable(names(grid).join(u' '));
        return grid;
    }
    static void select(ThumbnailGrid &grid, int item)
    {
        QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, grid.visualRect(grid.model()->index(item, 0)).center());
    }
    static Answers::Answer typeAndPress(const QString &text, const QString &button, const char *field = nullptr)
    {
        return [=](QWidget &dialog) {
            dialog.findChild<QLineEdit *>(QString::fromLatin1(field))->setText(text);
            clickButton(dialog, button);
        };
    }
    bool open() { return DomivaOpenDialogEx(chosen, folder.path(), DesignerRegKey); }

    Engine engine;
    QTemporaryDir folder;
    QString chosen;
};
} // namespace

TEST_F(FileDialogs, FoldersComeFirstThenModelsThenFloorPlansAndTheSelectedFileShowsItsComment)
{
    QDir(folder.path()).mkdir(u"z"_s);
    design(u"B.Q3D"_s);
    const QString wanted = design(u"a 家🏠.rxm"_s, u"南向き\n二階建て"_s);
    for (const QString &name : {u"0.qwd"_s, u"no picture.q3d"_s, u"notes.txt"_s, u"plan.dxf"_s})
        replaceFile(folder.filePath(name), "text");
    const Answers user{[&](QWidget &dialog) {
        ThumbnailGrid &grid = showing(dialog, {u"z"_s, u"a 家🏠.rxm"_s, u"B.Q3D"_s, u"0.qwd"_s});
        const auto *comment = dialog.findChild<QPlainTextEdit *>(u"comment"_s);
        select(grid, 1);
        EXPECT_EQ(comment->toPlainText(), u"南向き\n二階建て"_s);
        select(grid, 2);
        EXPECT_EQ(comment->toPlainText(), QString());
        select(grid, 1);
        QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, grid.viewport()->rect().bottomRight() - QPoint(5, 5));
        clickButton(dialog, u"開く");
    }};
    EXPECT_TRUE(open());
    EXPECT_EQ(chosen, wanted);
}

TEST_F(FileDialogs, OpeningAFolderEntersItAndThePictureSizeIsRemembered)
{
    QDir(folder.path()).mkdir(u"inner"_s);
    design(u"inner/house.q3d"_s);
    const Answers user{[](QWidget &dialog) {
                           showing(dialog, {u"inner"_s});
                           clickButton(dialog, u"開く");
                           showing(dialog, {u"house.q3d"_s});
                           clickButton(dialog, u"中");
                           clickButton(dialog, u"キャンセル");
                       },
                       [](QWidget &dialog) {
                           EXPECT_TRUE(dialog.findChildren<QRadioButton *>()[1]->isChecked());
                           clickButton(dialog, u"キャンセル");
                       }};
    chosen = u"former"_s;
    EXPECT_FALSE(open());
    EXPECT_EQ(chosen, u"former"_s);
    EXPECT_FALSE(DomivaOpenTDialogEx(chosen, folder.path(), {}, DesignerRegKey));
    EXPECT_EQ(chosen, QString());
}

TEST_F(FileDialogs, RenamingNeitherLeavesTheFolderNorReplacesAFile)
{
    design(u"a.rxm"_s);
    design(u"b.q3d"_s, u"b"_s);
    const Answers user{[](QWidget &dialog) {
                           QTest::keyClick(&showing(dialog, {u"a.rxm"_s, u"b.q3d"_s}), Qt::Key_F2);
                           showing(dialog, {u"b.q3d"_s, u"c.q3d"_s});
                           clickButton(dialog, u"開く");
                       },
                       typeAndPress(u"../out"_s, u"OK"_s),
                       press(QMessageBox::Ok, u"使えません"),
                       typeAndPress(u"b"_s, u"OK"_s),
                       press(QMessageBox::Ok, u"すでにあります"),
                       typeAndPress(u"c"_s, u"OK"_s)};
    EXPECT_TRUE(open());
    EXPECT_EQ(chosen, folder.filePath(u"c.q3d"_s));
    EXPECT_EQ(designComment(folder.filePath(u"b.q3d"_s)), u"b"_s);
}

TEST_F(FileDialogs, DeletingAsksSparesReadOnlyFilesAndSelectsTheNeighbour)
{
    QFile::setPermissions(design(u"a.q3d"_s), QFile::ReadOwner);
    design(u"b.q3d"_s);
    const Answers user{[](QWidget &dialog) {
                           ThumbnailGrid &grid = showing(dialog, {u"a.q3d"_s, u"b.q3d"_s});
                           QTest::keyClick(&grid, Qt::Key_Delete);
                           select(grid, 1);
                           QTest::keyClick(&grid, Qt::Key_Delete);
                           EXPECT_EQ(showing(dialog, {u"a.q3d"_s}).currentItem(), 0);
                           clickButton(dialog, u"キャンセル");
                       },
                       press(QMessageBox::Ok, u"読み取り専用"), press(QMessageBox::Yes, u"ごみ箱")};
    open();
}

TEST_F(FileDialogs, SavingAddsTheEndingAndAsksBeforeItNamesAnExistingFile)
{
    design(u"plan v1.2.q3d"_s);
    SaveChoice choice{folder.path(), u"無題"_s, u"初案"_s};
    const Answers user{[](QDialog &dialog) {
                           for (const QString &name : {u" "_s, QString(90, u'長'), u"plan v1.2"_s, u"plan v1.3"_s})
                               typeAndPress(name, u"保存"_s, "name")(dialog);
                       },
                       press(QMessageBox::Ok, u"入力"), press(QMessageBox::Ok, u"長すぎ"),
                       press(QMessageBox::No, u"上書き")};
    EXPECT_TRUE(DomivaSaveDialog(choice, {}, {}));
    EXPECT_EQ(choice.path(), folder.filePath(u"plan v1.3.q3d"_s));
    EXPECT_EQ(choice.comment, u"初案"_s);
}

TEST_F(FileDialogs, PicturesFillTheirBoxInProportion)
{
    for (const auto &[size, fitted] :
         {std::pair{QSize(256, 128), QSize(128, 64)}, {{64, 64}, {128, 128}}, {{1, 900}, {1, 128}}}) {
        QImage picture(size, QImage::Format_RGB32);
        picture.fill(Qt::red);
        Qmi_SaveFile(0, folder.filePath(u"a.q3d"_s), {.comment = {}, .thumbnail = picture});
        EXPECT_EQ(designPicture(folder.filePath(u"a.q3d"_s), {128, 128}).size(), fitted);
    }
    replaceFile(folder.filePath(u"a.q3d"_s), contentOf(folder.filePath(u"a.q3d"_s)).left(2000));
    EXPECT_TRUE(designPicture(folder.filePath(u"a.q3d"_s), {128, 128}).isNull());
    replaceFile(folder.filePath(u"a.q3d"_s), "BM\xff\xff\xff\xff" + QByteArray(60, '\x7f'));
    EXPECT_TRUE(designPicture(folder.filePath(u"a.q3d"_s), {128, 128}).isNull());
}

TEST(AboutBox, NamesVersionAndLibraryAndRefusesAWrongProductCode)
{
    const Answers user{[](QWidget &dialog) {
        EXPECT_TRUE(textsOf(dialog).contains(QRegularExpression(u"\\d+\\.\\d+\\.\\d+\n.*\nOpenGL"_s)));
        clickButton(dialog, u"OK");
    }};
    EXPECT_FALSE(DomivaAboutDialogEx({}, DesignerRegKey, u"26"_s, {}));
    EXPECT_TRUE(DomivaAboutDialogEx(u"OpenGL"_s, DesignerRegKey, u"265"_s, u"製品"_s));
}
