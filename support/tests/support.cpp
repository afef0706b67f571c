/*
 * Checks the support tool from the report's text up to its windows. The tests work on real
 * surroundings, that is settings, files in the user's folder, the search path and the desktop's
 * associations, and then look at what the code made of them. Where a command opens a modal box, an
 * Answers object must exist beforehand to press its button, or the call would never return.
 */
#include "companions/archives.h"
#include "controls/style.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/settings.h"
#include "platform/tests/helpers.h"
#include "platform/usersettings.h"
#include "support/association.h"
#include "support/inquiry.h"
#include "support/inquirydialog.h"
#include "support/report.h"
#include "support/supportdialog.h"
#include "tests/harness/answers.h"
#include "tests/harness/dialogkeys.h"

using namespace Qt::StringLiterals;
using testing::HasSubstr;

TEST(Report, TellsOfTheMachineAndOfNoPassword)
{
    Qmi_RegSetValueString(Qmi_RegOpenKey(u"DCInfo"_s), u"User"_s, u"a@b.test"_s);
    // The address beside it must show up in the report, which proves that this key was read and
    // the password left out on purpose.
    Qmi_RegSetValueString(Qmi_RegOpenKey(u"DCInfo"_s), u"Password"_s, u"himitsu"_s);
    const std::string report = FormatSystemReport().toStdString();
    EXPECT_THAT(report, testing::ContainsRegex("搭載メモリ： [1-9][0-9]+ MB"));
    EXPECT_THAT(report, HasSubstr("登録メールアドレス : a@b.test"));
    EXPECT_THAT(report, testing::Not(HasSubstr("himitsu")));
}

TEST(Report, FolderTestsLeaveAllAsItWas)
{
    const QTemporaryDir folder;
    // A file of this name is there beforehand, so a test file written over it or removed
    // afterwards would show in the last two checks.
    replaceFile(folder.filePath(u"dummy.txt"_s), "mine");
    EXPECT_TRUE(folderTest(folder.path()).endsWith(u"の書き込み可"));
    EXPECT_TRUE(folderTest(folder.filePath(u"new"_s)).endsWith(u"の作成可"));
    // A path beneath a plain file can be made by nobody, whatever the user's rights.
    EXPECT_TRUE(folderTest(folder.filePath(u"dummy.txt/new"_s)).endsWith(u"の作成不可!"));
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::AllEntries | QDir::NoDotAndDotDot), QStringList{u"dummy.txt"_s});
    EXPECT_EQ(contentOf(folder.filePath(u"dummy.txt"_s)), "mine");
}

TEST(Inquiry, HoldsReportLogsAndPicture)
{
    for (const QString &name : u"diruva00000001 proppane00000002 proppane00000010 3dkv 3dkvInfo_3 3dkvInfo_4 "
                               "3dkvInfo_12 3dkv_1 3dkv_2"_s.split(u' '))
        replaceFile(userDataFolder() + u'/' + name + u".log"_s, "log");
    QImage red(64, 48, QImage::Format_RGB32);
    red.fill(Qt::red);
    // Month, day, hour and minute have one digit each, so the subject must pad all four with a
    // zero.
    const QDateTime now({2026, 4, 1}, {9, 5});
    // The typed %1 must come through as it is; filling the text by one arg() after another would
    // replace it.
    const Mail mail = inquiryMail({u"山田"_s, u"花子"_s, u"%1です"_s, u"報告"_s, true, red}, newMailFolder(), now);

    EXPECT_TRUE(mail.subject.endsWith(u"[260401-0905]"));
    EXPECT_TRUE(mail.text.endsWith(u"お名前： 山田 花子\n報告\n通信欄： %1です"));
    QStringList names;
    for (const QString &path : mail.attachments)
        names += QFileInfo(path).fileName();
    // Of the three 3dkvInfo logs, 12 and 4 are expected, in this order, while an order by text
    // would put 4 and 3 before 12. The two 3dkv_ logs travel together in the archive.
    ASSERT_EQ(names.join(u' ').toStdString(),
              "$stVE4.jpg proppane00000010.log 3dkv.log 3dkvInfo_12.log 3dkvInfo_4.log 3dkv_.glog.zip");
    // JPEG loses a little, so the red need not be exactly 255.
    EXPECT_GT(QImage(mail.attachments.first()).pixelColor(30, 20).red(), 240);
    QStringList packed;
    UnlhaExtract(mail.attachments.last(), QTemporaryDir().path(), &packed);
    EXPECT_EQ(packed.size(), 2);
    // An empty inquiry attaches nothing, though logs were written above.
    EXPECT_TRUE(inquiryMail({}, newMailFolder(), now).attachments.isEmpty());
}

TEST(Inquiry, KeepsWhatWasTypedUntilAMailProgramTakesIt)
{
    const QByteArray path = qgetenv("PATH");
    const QTemporaryDir programs;
    // With only an empty folder to search, no mail program can be found until the test puts one
    // there.
    qputenv("PATH", programs.path().toLocal8Bit());
    CPersonalInfoDialog dialog(u"報告"_s, false);
    const auto refuses = [&dialog](QStringView saying) {
        // The answers must be in place before accept() blocks in the box. When they go out of
        // scope they also fail the test if the box did not come.
        const Answers user{press(QMessageBox::Ok, saying)};
        dialog.accept();
        EXPECT_EQ(dialog.result(), QDialog::Rejected);
    };
    const QList<QLineEdit *> names = dialog.findChildren<QLineEdit *>();
    refuses(u"必ず入力してください。");
    names[0]->setText(u"山田"_s);
    names[1]->setText(u"花子"_s);
    dialog.findChild<QPlainTextEdit *>()->setPlainText(u"困っています"_s);
    refuses(u"メール システム サポート");

    const QString mailer = programs.filePath(u"xdg-email"_s);
    // The script writes its arguments to a file beside itself. It calls nothing but the shell's
    // own echo, so the shortened PATH does not hinder it.
    replaceFile(mailer, "#!/bin/sh\necho \"$@\" > \"$0.got\"\n");
    // The shell must be able to read the script, and the system to execute it.
    QFile::setPermissions(mailer, QFile::ReadOwner | QFile::ExeOwner);
    dialog.accept();
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
    // The mail program runs as a process of its own and may write its file only after accept() has
    // returned.
    EXPECT_TRUE(
        QTest::qWaitFor([&] { return contentOf(mailer + u".got"_s).contains("報告\n通信欄： 困っています"); }, 30000));
    qputenv("PATH", path);
}

TEST(Inquiry, AsksForTheAddressWhereNoneIsSet)
{
    for (const QString &address : {u"help@a.test"_s, u" "_s, QString()}) {
        Qmi_RegSetValueString(Qmi_RegOpenKey(u"Support"_s), u"MailAddress"_s, address);
        const CPersonalInfoDialog dialog({}, false);
        const bool asks = std::ranges::any_of(
            dialog.findChildren<QLabel *>(), [](const QLabel *label) { return label->text().contains(u"宛先を入力"); });
        // A blank and a null address both make the dialog ask, and both end as an empty recipient.
        EXPECT_EQ(asks, !address.contains(u'@'));
        EXPECT_EQ(inquiryMail({}, {}, {}).to, address.trimmed());
    }
}

TEST(Association, MakesTheDesktopOpenDesignsWithTheProgramBesideIt)
{
    EXPECT_EQ(associateDesigns(), QString());
    EXPECT_TRUE(designsAreAssociated());
    const QString entry = QStandardPaths::locate(QStandardPaths::ApplicationsLocation, AssociatedProgram(DesignType));
    // The quotes keep a program path with spaces together as one argument.
    EXPECT_THAT(contentOf(entry).toStdString(),
                HasSubstr("Exec=\"" + findProgram(u"3dkvVE4"_s).toStdString() + "\" %f"));
}

TEST(SupportDesk, OnlyTheCloseButtonKeepsTheChoiceOfLogging)
{
    CSupportDeskDlg dialog;
    clickButton(dialog, u"ログ取得");
    // Rejecting leaves the tick in the dialog itself, so the close button below can still store
    // it. The first check needs a stored value that is absent or 0 at the start.
    dialog.reject();
    EXPECT_EQ(storedNumber("Environment", "Logging").value_or(0), 0);
    clickButton(dialog, u"閉じる");
    EXPECT_EQ(storedNumber("Environment", "Logging").value_or(0), 1);
}

TEST(SupportDesk, IsWorkedByKeysAndFitsALaptop)
{
    // Comes before the windows, as their sizes and fonts depend on the style.
    applyStyle(*qApp);
    CSupportDeskDlg desk;
    desk.show();
    // Only visible widgets are checked, hence show() first. Comparing the joined text with an
    // empty one prints every complaint on failure.
    EXPECT_EQ(amissInDialog(desk).join(QLatin1Char('\n')).toStdString(), "");
    CPersonalInfoDialog inquiry({}, false, nullptr);
    inquiry.show();
    EXPECT_EQ(amissInDialog(inquiry).join(QLatin1Char('\n')).toStdString(), "");
}
