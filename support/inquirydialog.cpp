/*
 * Asks for name and message, then builds the inquiry and opens it in the mail program. The
 * constructor lays out the fields, and accept() runs the sending: check the input, take the
 * picture, make a folder, open the mail. The dialog closes only when the mail program has opened;
 * on any other outcome the input stays for another try. Names, message and the caller's report
 * travel together in one Inquiry.
 */
#include "support/inquirydialog.h"

#include "controls/fullfields.h"
#include "platform/folders.h"
#include "support/inquiry.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
constexpr int LongestName = 30, LongestMessage = 1000; // characters
const QString MessageTitle = u"メール送信"_s;

// Without a stored address the mail opens with no recipient, so the hint then asks the user to
// fill it in.
QString whatComesNext()
{
    return u"【メールソフト起動】ボタンをクリックすると、Outlookなどのメールソフトが起動しますので、"_s +
           (supportAddress().isEmpty()
                ? u"宛先を入力してから【送信】ボタンをクリックしてください。\n"
                  "※サポートセンターのメールアドレスは登録されていません。宛先は、ご購入元にお問い合わせください。"_s
                : u"そのまま【送信】ボタンをクリックしてください。"_s);
}
} // namespace

// The fields are created without a parent. They get one when they join a layout that belongs to a
// box or to the dialog, so each must be added to one to be shown and deleted with it.
CPersonalInfoDialog::CPersonalInfoDialog(const QString &report, bool withLogs, QWidget *parent)
    : QDialog(parent), m_report(report), m_familyName(new QLineEdit), m_givenName(new QLineEdit),
      m_message(new QPlainTextEdit), m_withLogs(new QCheckBox(u"ログも送る(&L)"_s)),
      m_withCapture(new QCheckBox(u"画面キャプチャも送る(&C)"_s))
{
    setWindowTitle(u"問い合わせ内容"_s);
    m_withLogs->setChecked(withLogs);
    const QMimeData *copied = QGuiApplication::clipboard()->mimeData();
    // Ticked beforehand only if a picture has been copied, since otherwise the whole screen would
    // be sent; that is left for the user to choose. The clipboard may hand out no data at all,
    // hence the test for null.
    m_withCapture->setChecked(copied && copied->hasImage());
    m_withCapture->setToolTip(u"クリップボードに画像があればその画像を、なければ画面全体を送ります。"_s);
    // Tab moves on to the next field instead of being typed into the message.
    m_message->setTabChangesFocus(true);
    limitText(m_message, LongestMessage);

    auto *name = new QGroupBox(u"お名前（※必ず記入してください）"_s);
    auto *names = new QHBoxLayout(name);
    for (const auto &[caption, field] : {std::pair{u"姓:"_s, m_familyName}, {u"名:"_s, m_givenName}}) {
        field->setMaxLength(LongestName);
        field->setAccessibleName(caption);
        names->addWidget(new QLabel(caption));
        names->addWidget(field);
    }
    auto *message = new QGroupBox(u"通信欄（※必ず記入してください）"_s);
    (new QVBoxLayout(message))->addWidget(m_message);
    auto *hint = new QLabel(whatComesNext());
    hint->setWordWrap(true);

    auto *showLogs = new QPushButton(u"ログの場所を開く"_s);
    // Push buttons in a dialog are auto-default, so without this the Enter key could open the
    // folder instead of starting the mail program.
    showLogs->setAutoDefault(false);
    connect(showLogs, &QPushButton::clicked, [] { QDesktopServices::openUrl(QUrl::fromLocalFile(userDataFolder())); });
    auto *choices = new QHBoxLayout;
    choices->addWidget(m_withLogs);
    choices->addWidget(showLogs);
    choices->addStretch();
    choices->addWidget(m_withCapture);

    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    buttons->button(QDialogButtonBox::Ok)->setText(u"メールソフト起動(&M)..."_s);
    connect(buttons, &QDialogButtonBox::accepted, this, &CPersonalInfoDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto *layout = new QVBoxLayout(this);
    layout->addWidget(new QLabel(u"お客様のコンピュータの設定情報をサポートセンターに送信します。"_s));
    layout->addWidget(name);
    // The stretch of 1 gives the message field the extra height when the dialog grows.
    layout->addWidget(message, 1);
    layout->addWidget(hint);
    layout->addLayout(choices);
    layout->addWidget(buttons);
    resize(520, 440);
}

// Text of nothing but spaces counts as missing. The user is warned and put into the field
// concerned; the text itself isn't changed.
bool CPersonalInfoDialog::check(QWidget *field, const QString &text)
{
    if (!text.trimmed().isEmpty())
        return true;
    QMessageBox::warning(this, MessageTitle, u"必ず入力してください。"_s);
    field->setFocus();
    return false;
}

void CPersonalInfoDialog::accept()
{
    Inquiry inquiry{
        m_familyName->text(), m_givenName->text(), m_message->toPlainText(), m_report, m_withLogs->isChecked(), {}};
    // The checks stop at the first empty field, so the user sees one warning at a time, in the
    // order of the form.
    if (!check(m_familyName, inquiry.familyName) || !check(m_givenName, inquiry.givenName) ||
        !check(m_message, inquiry.message))
        return;
    // The picture is taken only if ticked, and while this dialog is still open. A null picture
    // ends the attempt before a folder has been made, so there is nothing to clean up.
    if (m_withCapture->isChecked() && (inquiry.capture = capturePicture()).isNull()) {
        QMessageBox::warning(this, MessageTitle,
                             u"このデスクトップでは、画面を取り込めません。\n"
                             "PrintScreen キーなどで画面をクリップボードにコピーしてから、もう一度押してください。"_s);
        return;
    }
    const QString folder = newMailFolder();
    // Captures nothing and looks up the active window when it runs, so it doesn't depend on this
    // dialog, which may be closed by then.
    const auto failedLater = [] {
        QMessageBox::warning(QApplication::activeWindow(), MessageTitle, u"メールの送信に失敗しました。"_s);
    };
    QGuiApplication::setOverrideCursor(Qt::WaitCursor); // a mail program can take seconds to start
    // Without a folder there is nowhere to put the attachments, so the mail isn't tried and counts
    // as failed.
    const MailResult result = folder.isEmpty()
                                  ? MailResult::Failed
                                  : openMail(inquiryMail(inquiry, folder, QDateTime::currentDateTime()), failedLater);
    // Restored before any message box appears, so the user doesn't answer it under a waiting
    // cursor.
    QGuiApplication::restoreOverrideCursor();
    // The folder is kept here, because the mail program may still have to read the attachments. It
    // is removed only when no mail was opened.
    if (result == MailResult::Opened)
        return QDialog::accept();
    if (!folder.isEmpty())
        QDir(folder).removeRecursively();
    QMessageBox::warning(this, MessageTitle,
                         result == MailResult::NoMailProgram ? u"メール システム サポートを読み込めません。"_s
                                                             : u"メールの送信に失敗しました。"_s);
}
