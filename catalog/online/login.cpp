#include "catalog/online/login.h"

#include "catalog/settings.h"
#include "catalog/windows/progressdialog.h"
#include "platform/secrets.h"
#include "platform/usersettings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;
using namespace catalogue;

namespace
{
constexpr qint64 OneDay = 86400;

QHash<QString, QString> &unstoredPasswords()
{
    static QHash<QString, QString> byKey;
    return byKey;
}

bool isRecent(const QString &key)
{
    const qint64 age = QDateTime::currentSecsSinceEpoch() - UnscrambleText(text(key, u"LoginTime"_s)).toLongLong();
    return age >= 0 && age < OneDay;
}

void tellMembershipOver(QWidget *owner)
{
    QDialog dialog(owner);
    dialog.setWindowTitle(u"エラー"_s);
    auto *close = new QPushButton(u"閉じる"_s);
    QObject::connect(close, &QPushButton::clicked, &dialog, &QDialog::accept);
    auto *layout = new QVBoxLayout(&dialog);
    layout->addWidget(
        new QLabel(u"「３Ｄドミバデザイナー データセンター」のご利用期間が過ぎています。\n"
                   "ご継続してご利用していただく場合は、下記の登録ページから、継続手続きを行ってください。"_s));
    layout->addWidget(
        new CButtonEx(u"データセンターに登録する"_s, serviceUrl(Service::WebSite, u"/cgi-bin/register/index.pl"_s)), 0,
        Qt::AlignLeft);
    layout->addWidget(close, 0, Qt::AlignRight);
    dialog.exec();
}

void tellDataCentreFailure(QWidget *owner, LoginError error)
{
    if (error == LoginError::MembershipOver || error == LoginError::MembershipEnded)
        return tellMembershipOver(owner);
    QMessageBox::warning(owner, u"エラー"_s,
                         error == LoginError::NoConnection
                             ? u"データセンターに接続できませんでした。"_s
                             : u"ログインに失敗しました。メールアドレス、パスワードに誤りがないか、\n"
                               "データセンターのご利用期間が残っているか確認してください。"_s);
}
} // namespace

bool OpenUrlInBrowser(const QUrl &url, QWidget *owner)
{
    if (isWebAddress(url) && QDesktopServices::openUrl(url))
        return true;
    QMessageBox::warning(owner, productSetting().Name,
                         isWebAddress(url) ? u"Webブラウザが見つからないため、\nページを表示できません。"_s
                                           : u"ページを表示できません。"_s);
    return false;
}

CButtonEx::CButtonEx(const QString &text, const QUrl &page) : QPushButton(text)
{
    setAutoDefault(false);
    setAttribute(Qt::WA_Hover);
    setCursor(Qt::PointingHandCursor);
    setEnabled(!page.isEmpty());
    connect(this, &QPushButton::clicked, this, [this, page] { OpenUrlInBrowser(page, window()); });
}

QSize CButtonEx::sizeHint() const { return fontMetrics().size(0, text()) + QSize(2, 4); }

void CButtonEx::paintEvent(QPaintEvent *)
{
    const bool highlighted = isEnabled() && (underMouse() || isDown());
    QFont marked = font();
    marked.setUnderline(highlighted || hasFocus());
    QPainter painter(this);
    painter.setFont(marked);
    painter.setPen(highlighted ? QColor(Qt::red)
                               : palette().color(isEnabled() ? QPalette::Link : QPalette::WindowText));
    painter.drawText(rect(), Qt::AlignCenter, text());
}

Account Account::stored(const QString &key)
{
    const bool remember = number(key, u"Save"_s) != 0;
    return {text(key, u"User"_s), remember ? UnscrambleText(text(key, u"Password"_s)) : unstoredPasswords().value(key),
            remember};
}

void Account::store(const QString &key) const
{
    unstoredPasswords()[key] = password;
    const SettingsTogether together;
    setSetting(key, "User", mail);
    setSetting(key, "Save", remember);
    setSetting(key, "Password", remember ? ScrambleText(password) : QString());
    setSetting(key, "LoginTime", ScrambleText(QString::number(QDateTime::currentSecsSinceEpoch())));
}

qdLoginDialog::qdLoginDialog(QWidget *owner, const LoginService &service)
    : QDialog(owner), m_service(service), m_form(new QFormLayout), m_mail(new QLineEdit), m_password(new QLineEdit),
      m_remember(new QCheckBox(u"パスワードを覚えておく"_s))
{
    setWindowTitle(service.title);
    const Account account = Account::stored(service.key);
    m_mail->setText(account.mail);
    m_mail->setInputMethodHints(Qt::ImhEmailCharactersOnly);
    m_mail->setMinimumWidth(300);
    m_password->setEchoMode(QLineEdit::Password);
    m_password->setText(account.remember ? account.password : QString());
    m_remember->setChecked(account.remember);
    m_form->addRow(u"メールアドレス(&M)："_s, m_mail);
    m_form->addRow(u"パスワード(&P)："_s, m_password);
    m_form->addRow(QString(), m_remember);

    auto *notice = new QLabel(service.notice);
    notice->setWordWrap(true);
    auto *buttons = new QDialogButtonBox;
    QPushButton *logIn = buttons->addButton(u"ログイン"_s, QDialogButtonBox::AcceptRole);
    buttons->addButton(u"キャンセル"_s, QDialogButtonBox::RejectRole);
    connect(buttons, &QDialogButtonBox::accepted, this, &qdLoginDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto *layout = new QVBoxLayout(this);
    layout->addLayout(m_form);
    layout->addWidget(notice);
    layout->addWidget(new CButtonEx(service.signUpText, service.signUpPage), 0, Qt::AlignLeft);
    layout->addWidget(new CButtonEx(u"パスワードを忘れた"_s, service.passwordPage), 0, Qt::AlignLeft);
    layout->addWidget(buttons);
    logIn->setDefault(true);
    if (account.remember)
        logIn->setFocus();
    else
        (account.mail.isEmpty() ? m_mail : m_password)->setFocus();
}

Account qdLoginDialog::entered() const
{
    return {m_mail->text().trimmed(), m_password->text(), m_remember->isChecked()};
}

std::optional<LoginError> qdLoginDialog::attempt(const Account &account, QWidget *owner) const
{
    qdProgressDialog window(owner, u"ログインしています…"_s);
    const LoginError error = m_service.logIn(account, window.watchingTransfer());
    return window.progress.cancelled ? std::nullopt : std::optional(error);
}

void qdLoginDialog::accept()
{
    const std::optional<LoginError> error = attempt(entered(), this);
    if (error == LoginError::None) {
        entered().store(m_service.key);
        QDialog::accept();
    } else if (error) {
        m_service.tellFailure(this, *error);
        m_password->selectAll();
        m_password->setFocus();
    }
}

std::optional<Account> qdLoginDialog::logIn()
{
    if (const Account account = Account::stored(m_service.key);
        isRecent(m_service.key) && !account.password.isEmpty()) {
        const std::optional<LoginError> error = attempt(account, parentWidget());
        if (error == LoginError::None)
            return account;
        if (error)
            m_service.tellFailure(parentWidget(), *error);
        if (!error || error == LoginError::NoConnection)
            return {};
        setSetting(m_service.key, u"LoginTime"_s, QString()); // so that the refused password is not sent again
    }
    return exec() == Accepted ? std::optional(entered()) : std::nullopt;
}

bool logInToDataCentre(qdDCAccess &client, QWidget *owner)
{
    const LoginService service{
        u"DCInfo"_s,
        u"３Ｄドミバデザイナー データセンターへログイン"_s,
        u"この機能をご利用いただくには、「３Ｄドミバデザイナー データセンター」への正会員登録が必要です。"_s,
        u"データセンターに登録する"_s,
        QUrl(productSetting().LinkDcAddress),
        serviceUrl(Service::WebSite, u"/datacenter/key_id.html"_s),
        [&client](const Account &account, const HttpProgress &goOn) {
            client.Login(account.mail, account.password, goOn);
            return client.LastError();
        },
        tellDataCentreFailure};
    return qdLoginDialog(owner, service).logIn().has_value();
}
