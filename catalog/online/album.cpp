#include "catalog/online/album.h"

#include "catalog/online/login.h"
#include "catalog/settings.h"
#include "platform/secrets.h"
#include "platform/usersettings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;
using namespace catalogue;

namespace
{
constexpr int ProfessionalAlbum = 3, DreamAlbum = 1;
const QString Key = u"AlbumInfo"_s;

/// The text after the tag, or on the line after it, up to the closing tag or the line's end.
QString elementOf(const QByteArray &answer, const QString &name)
{
    const QRegularExpression element(u"<%1>(?:\r?\n)?([^<\r\n]*)"_s.arg(name));
    return element.match(QString::fromLatin1(answer)).captured(1);
}

LoginError logIn(const Account &account, int album, QString &sessionId, const HttpProgress &goOn)
{
    if (account.mail.isEmpty() || account.password.isEmpty())
        return LoginError::MissingInput;
    const QByteArray form = "uid=" + formEncoded(account.mail) + "&pass=" + formEncoded(account.password) +
                            "&aid=" + QByteArray::number(album).rightJustified(2, '0');
    const HttpReply reply = fetch({.url = serviceUrl(Service::Album, u"/cgi-bin/3dalbum/app_auth.cgi"_s),
                                   .agent = "AlbumAccessAgent_10",
                                   .form = form},
                                  goOn);
    if (reply.error != HttpReply::Error::None)
        return LoginError::NoConnection;
    const std::optional<QString> session = albumSessionOf(reply.body);
    sessionId = session.value_or(QString());
    return session ? LoginError::None : LoginError::Refused;
}

void tellFailure(QWidget *owner, LoginError error)
{
    QMessageBox::warning(
        owner, u"エラー"_s,
        error == LoginError::NoConnection
            ? u"３Ｄドミバアルバムに接続できませんでした。"_s
            : u"ログインに失敗しました。メールアドレス、パスワードに誤りがないか、確認してください。"_s);
}
} // namespace

std::optional<QString> albumSessionOf(const QByteArray &answer)
{
    return elementOf(answer, u"result"_s).startsWith(u'1') ? std::optional(elementOf(answer, u"sessionid"_s))
                                                           : std::nullopt;
}

bool LoginAlbum(QWidget *owner)
{
    if (!hasService(Service::Album))
        return false;
    auto *professional = new QRadioButton(u"プロのお仕事(&J)"_s), *dream = new QRadioButton(u"夢のドミバ(&Y)"_s);
    const auto chosenAlbum = [=] { return professional->isChecked() ? ProfessionalAlbum : DreamAlbum; };
    QString sessionId;
    qdLoginDialog dialog(owner, {Key, u"３Ｄドミバアルバムへログイン"_s,
                                 u"この機能をご利用いただくには、「３Ｄドミバアルバム」への会員登録が必要です。"_s,
                                 u"３Ｄドミバアルバムに登録する"_s,
                                 serviceUrl(Service::WebSite, u"/3d/album/usr_new/reg_new.html"_s),
                                 serviceUrl(Service::Album, u"/3d/album/usr_login/pwd_select.html"_s),
                                 [&](const Account &account, const HttpProgress &goOn) {
                                     return logIn(account, chosenAlbum(), sessionId, goOn);
                                 },
                                 tellFailure});

    auto *albums = new QHBoxLayout;
    albums->addWidget(professional);
    albums->addWidget(dream);
    dialog.form().addRow(u"アルバム種類"_s, albums);
    (number(Key, u"AID"_s, productSetting().AlbumID) == ProfessionalAlbum ? professional : dream)->setChecked(true);
    QWidget::setTabOrder(dialog.findChild<QCheckBox *>(), professional);
    QWidget::setTabOrder(professional, dream);
    // Only tells how the password travels: that is the installation's matter, and no user is to give it up.
    auto *secure = new QCheckBox(u"&SSLによる暗号化通信"_s);
    secure->setChecked(serviceUrl(Service::Album).scheme() == "https"_L1);
    secure->setEnabled(false);
    dialog.form().addRow(QString(), secure);

    const std::optional<Account> account = dialog.logIn();
    if (!account)
        return false;
    if (dialog.result() == QDialog::Accepted) {
        const SettingsTogether together;
        setSetting(Key, u"SID"_s, ScrambleText(sessionId));
        setSetting(Key, u"SSL"_s, secure->isChecked());
        setSetting(Key, u"AID"_s, chosenAlbum());
    }
    QUrl page = serviceUrl(Service::Album, u"/cgi-bin/3dalbum/app_login.cgi"_s);
    page.setQuery(QString::fromLatin1("uid=" + QUrl::toPercentEncoding(account->mail) +
                                      "&sid=" + QUrl::toPercentEncoding(sessionId)));
    OpenUrlInBrowser(page, owner);
    return true;
}
