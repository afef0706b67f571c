/*
 * Drives the 3D text plug-in through its real window and checks the files that come out of it. A
 * fixture hands each test its own temporary folder with a script path and a parameter path, both
 * containing a space. The answers are set up before the program starts, because InitInstance stays
 * inside the modal dialog until one of them closes it. Two tests leave the program out and look at
 * the dialog alone.
 */
#include "controls/style.h"
#include "engine/script/scenescript.h"
#include "platform/filecontent.h"
#include "platform/files.h"
#include "tests/harness/answers.h"
#include "tests/harness/dialogkeys.h"
#include "text3d/textdialog.h"
#include "text3d/textprogram.h"

using namespace Qt::StringLiterals;

namespace
{
class TextProgram : public testing::Test
{
protected:
    // Sets the text as if typed, so the dialog's change signals run. The name must belong to a
    // list in the dialog, because the found pointer is used unchecked.
    static void type(QWidget &dialog, const char *field, const QString &text)
    {
        dialog.findChild<QComboBox *>(QLatin1String(field))->setEditText(text);
    }
    // The two switches are dropped and the third path is ignored, so script and parameters must
    // still arrive as first and second.
    int run()
    {
        return CQw3DCharApp::InitInstance(CMyCommandLineInfo({u"/s"_s, script, u"-x"_s, parameters, u"/tmp/third"_s}));
    }

    QTemporaryDir folder;
    QString script = folder.filePath(u"a b.rxs"_s), parameters = folder.filePath(u"a b.rxp"_s);
    // Bold on, italic off, then the default height and thickness, in the order SaveSettings writes
    // them.
    const QByteArray numbers = QByteArray::fromHex("01000000 00000000 0000000000407f40 0000000000005940");
};
} // namespace

TEST_F(TextProgram, ParameterFileHasItsExactBytes)
{
    const TextSettings settings{.text = u"回"_s, .faceName = u"F"_s, .bold = true};
    ASSERT_TRUE(SaveSettings(parameters, settings));
    // Lengths count bytes: one character gives 2, followed by a two-byte zero. The colour is the
    // plain one, so nothing follows the character set.
    EXPECT_EQ(contentOf(parameters), QByteArray("Qw3DChr\0"
                                                "1002\0\0\0\0",
                                                16) +
                                         numbers +
                                         QByteArray::fromHex("02000000 4600 0000 02000000 de56 0000 80000000"));

    // The older version holds code page 932 strings with a one-byte zero, yet must load as the
    // same settings.
    replaceFile(parameters, QByteArray("Qw3DChr\0"
                                       "1001\0\0\0\0",
                                       16) +
                                numbers + QByteArray::fromHex("01000000 46 00 02000000 89f1 00 80000000"));
    EXPECT_EQ(LoadSettings(parameters), settings);
}

TEST_F(TextProgram, LongestTextComesBackAndDamagedFilesDoNot)
{
    const TextSettings longest{
        .text = u"あ\r\n"_s.repeated(500), .italic = true, .thickness = 2.5, .color = qRgb(200, 0, 0)};
    SaveSettings(parameters, longest);
    EXPECT_EQ(LoadSettings(parameters), longest);

    // The face name's length stands at 40, after 16 bytes of header, 8 of flags and 16 of
    // measures. The last two cases make it far too large and negative; the cuts at 30 and 100 fall
    // inside the height and the text.
    const QByteArray sound = contentOf(parameters);
    for (const QByteArray &damaged :
         {QByteArray(), sound.first(30), sound.first(100), QByteArray(sound).replace(0, 1, "q"),
          QByteArray(sound).replace(40, 4, "\xff\xff\xff\x7f"), QByteArray(sound).replace(43, 1, "\x80")}) {
        replaceFile(parameters, damaged);
        EXPECT_FALSE(LoadSettings(parameters));
    }
}

TEST_F(TextProgram, WritesAfterOkAndBeginsThereNextTime)
{
    // The first OK is refused for "abc", so the second entry answers the warning while the first
    // is still at work. The last entry serves the second run.
    const Answers user{[](QWidget &dialog) {
                           dialog.findChild<QPlainTextEdit *>()->insertPlainText(u"山田\n家"_s);
                           type(dialog, "font", u"どこにもない書体"_s);
                           type(dialog, "thickness", u"0.5"_s);
                           type(dialog, "height", u"abc"_s);
                           clickButton(dialog, u"OK");
                           type(dialog, "height", u" １２０mm"_s);
                           clickButton(dialog, u"OK");
                       },
                       press(u"OK", u"数字を入力してください。"), press(u"OK")};
    const TextSettings typed{.text = u"山田\r\n家"_s, .faceName = u"どこにもない書体"_s, .height = 120, .thickness = 1};
    // The script is removed but the parameters stay, so the second run succeeds only if the dialog
    // starts from what the first one saved.
    for (int time = 0; time < 2; ++time) {
        QFile::remove(script);
        EXPECT_EQ(run(), 0);
        EXPECT_EQ(LoadSettings(parameters), typed);
        EXPECT_EQ(readScript(contentOf(script)).value().root->children.size(), 3u);
    }
}

TEST_F(TextProgram, WritesNothingAfterCancelOrWithoutText)
{
    // An emptied text is accepted by the dialog but yields no scene, so it ends like a cancel.
    const Answers user{press(QMessageBox::Cancel), [](QWidget &dialog) {
                           dialog.findChild<QPlainTextEdit *>()->clear();
                           clickButton(dialog, u"OK");
                       }};
    EXPECT_EQ(run(), 0);
    EXPECT_EQ(run(), 0);
    EXPECT_TRUE(QDir(folder.path()).isEmpty());
}

TEST_F(TextProgram, TellsWhenTheScriptCannotBeWritten)
{
    script = folder.filePath(u"missing/a.rxs"_s);
    const Answers user{press(u"OK"), press(u"OK", u"書き出せませんでした")};
    EXPECT_EQ(run(), 1);
}

TEST_F(TextProgram, WithoutArgumentsWritesIntoTheUsersFolder)
{
    const Answers user{press(u"OK")};
    EXPECT_EQ(CQw3DCharApp::InitInstance(CMyCommandLineInfo(QStringList())), 0);
    EXPECT_TRUE(isScript(contentOf(qEnvironmentVariable("XDG_DATA_HOME") + u"/Quillmar/3DKVVE4/qw3dchar.rxs"_s)));
}

TEST_F(TextProgram, DialogLimitsTheTextAndShowsTheSampleOfTheCharacterSet)
{
    CQw3DCharDlg dialog({.text = u"終"_s});
    dialog.show();
    auto *text = dialog.findChild<QPlainTextEdit *>();
    // Drops the selection made at the opening; otherwise the insertion would replace the last
    // character.
    text->moveCursor(QTextCursor::Start);
    text->insertPlainText(u"𠮷"_s.repeated(600));
    // Each of these characters takes two UTF-16 units. Beside the one already there 999 units are
    // free, so 499 fit and the odd unit stays unused rather than holding half a character.
    EXPECT_EQ(dialog.settings().text, u"𠮷"_s.repeated(499) + u"終"_s);

    EXPECT_TRUE(textsOf(dialog).contains(u"Aaあぁアァ亜宇"));
    auto *sets = dialog.findChild<QComboBox *>(u"characterSet"_s);
    sets->setCurrentIndex(sets->findData(204));
    EXPECT_TRUE(textsOf(dialog).contains(u"AaBbБбФф"));
}

TEST(TextDialog, IsWorkedByKeysAndFitsALaptop)
{
    applyStyle(*qApp);
    CQw3DCharDlg dialog({.text = QStringLiteral("字")});
    dialog.show();
    EXPECT_EQ(amissInDialog(dialog).join(QLatin1Char('\n')).toStdString(), "");
}
