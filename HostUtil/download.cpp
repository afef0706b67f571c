/*
 * Downloads one file in a modal dialog and stores it in a given folder. DownloadProgressDoModal
 * picks the file name and runs CDownloadDialog, which starts an HttpTransfer on OK or at once. The
 * reply arrives in ended, which asks for a login and starts again, saves the file and closes, or
 * shows what went wrong.
 */
#include "HostUtil/download.h"

#include "platform/files.h"
#include "platform/http.h"

#include <QCheckBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QProgressBar>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace
{
constexpr qint64 LongestFile = 256 << 20;
constexpr int Unauthorized = 401;

QString failureText(const HttpReply &reply)
{
    switch (reply.error) {
    case HttpReply::Error::None:
        // This branch is for replies that arrived in full but with a status that is no success. A
        // 3xx status ends up here when it wasn't followed to another address.
        return reply.status == Unauthorized ? u"パスワードが違います。アクセスが拒否されました"_s
               : reply.status == 404        ? u"ファイル未検出"_s
               : reply.status / 100 == 3    ? u"リダイレクト先が存在しません"_s
                                            : u"HTTPエラー %1"_s.arg(reply.status);
    case HttpReply::Error::Redirections:
        return u"リダイレクト先を参照できません"_s;
    case HttpReply::Error::BadAddress:
    case HttpReply::Error::NoConnection:
        return u"ダウンロード元を参照できません"_s;
    case HttpReply::Error::TooLong:
        return u"ファイルが大きすぎるため、ダウンロードを中止しました"_s;
    default:
        return u"通信が途切れたため、ダウンロードを中止しました"_s;
    }
}

QDialogButtonBox *okAndCancel() { return new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel); }

/// They go into the address of this one transfer, and are kept nowhere.
bool askForLogin(QWidget *parent, QUrl &url)
{
    QDialog dialog(parent);
    dialog.setWindowTitle(url.host());
    auto *name = new QLineEdit(url.userName()), *password = new QLineEdit;
    password->setEchoMode(QLineEdit::Password);
    auto *form = new QFormLayout(&dialog);
    form->addRow(u"ユーザー名(&U)："_s, name);
    form->addRow(u"パスワード(&P)："_s, password);
    QDialogButtonBox *buttons = okAndCancel();
    form->addRow(buttons);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    if (dialog.exec() != QDialog::Accepted)
        return false;
    // DecodedMode takes the input literally, so a % in a password isn't read as the start of an
    // escape.
    url.setUserName(name->text(), QUrl::DecodedMode);
    url.setPassword(password->text(), QUrl::DecodedMode);
    return true;
}

class CDownloadDialog : public QDialog
{
public:
    CDownloadDialog(QWidget *parent, const QUrl &url, const QString &target, bool atOnce)
        : QDialog(parent), m_url(url), m_target(target)
    {
        // The login and the query are left out, as they may hold secrets that don't belong on the
        // screen.
        auto *source = new QLabel(fontMetrics().elidedText(
            url.toDisplayString(QUrl::RemoveUserInfo | QUrl::RemoveQuery), Qt::ElideMiddle, 380));
        // Otherwise QLabel might take an address with tags in it for rich text.
        source->setTextFormat(Qt::PlainText);
        source->setEnabled(false);
        m_bar->setMinimumWidth(380);
        m_bar->setValue(0);
        m_bar->setTextVisible(false);
        m_atOnce->setChecked(atOnce);
        auto *column = new QVBoxLayout(this);
        for (QWidget *widget : QList<QWidget *>{m_status, source, m_bar, m_atOnce, m_buttons})
            column->addWidget(widget);
        connect(m_buttons, &QDialogButtonBox::accepted, this, &CDownloadDialog::OnStartDownload);
        connect(m_buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        // Comes last, because the transfer reports to widgets and connections that must be in
        // place by then.
        if (atOnce)
            OnStartDownload();
    }
    bool startsAtOnce() const { return m_atOnce->isChecked(); }

private:
    void OnStartDownload()
    {
        m_buttons->button(QDialogButtonBox::Ok)->setEnabled(false);
        m_status->setText(u"インターネットに接続中..."_s);
        // The dialog is the parent, so a transfer still under way is deleted along with it.
        auto *transfer = new HttpTransfer({.url = m_url, .longest = LongestFile, .connectTime = 15000}, this);
        connect(transfer, &HttpTransfer::progress, this, [this](qint64 received, qint64 total) {
            // The total may be unknown or too small. Taking at least the received bytes keeps the
            // bar within 100, and the 1 prevents a division by zero: 300 received of -1 shows as
            // 300 of 300.
            total = std::max({total, received, qint64(1)});
            m_bar->setValue(int(received * 100 / total));
            m_status->setText(u"ダウンロード中... %1 Bytes / %2 Bytes"_s.arg(received).arg(total));
        });
        // Queued, so that ended runs from the event loop. A transfer that failed at once inside
        // the constructor would otherwise find the dialog not yet visible, and its message would
        // be lost.
        connect(transfer, &HttpTransfer::finished, this, &CDownloadDialog::ended, Qt::QueuedConnection);
    }
    void ended(const HttpReply &reply)
    {
        // The reply may still be waiting in the queue when the user cancels. It is then dropped,
        // so nothing is written after a cancel.
        if (!isVisible())
            return;
        // A wrong password brings the question up again. Cancelling it falls through to the
        // failure text.
        if (reply.status == Unauthorized && askForLogin(this, m_url))
            return OnStartDownload();
        // The target is touched only after a complete and successful reply, so a failed transfer
        // leaves an earlier file as it was.
        if (reply.ok() && replaceFile(m_target, reply.body) == WriteResult::Done)
            return accept();
        m_bar->setValue(0);
        m_status->setText(reply.ok() ? u"ファイルを保存できませんでした"_s : failureText(reply));
    }

    QUrl m_url;
    const QString m_target;
    QLabel *m_status = new QLabel(u"ダウンロードしますか？"_s);
    QProgressBar *m_bar = new QProgressBar;
    QCheckBox *m_atOnce = new QCheckBox(u"次回から自動的にダウンロードを開始する"_s);
    QDialogButtonBox *m_buttons = okAndCancel();
};
} // namespace

bool DownloadProgressDoModal(QWidget *parent, const QString &caption, const QUrl &url, const QString &folder,
                             QString &fileName, bool &autoDownload)
{
    QString name = plainFileName(url.path());
    // An address without a file name, such as one that ends in a slash, gets this fixed name.
    name = name.isEmpty() ? u"~temp.q3d"_s : name;
    CDownloadDialog dialog(parent, url, folder + u'/' + name, autoDownload);
    dialog.setWindowTitle(caption);
    if (dialog.exec() != QDialog::Accepted)
        return false;
    // Both are set only on success; after a cancel the caller's values are unchanged, even if the
    // box was ticked.
    fileName = name;
    autoDownload = dialog.startsAtOnce();
    return true;
}
