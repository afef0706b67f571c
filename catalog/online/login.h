#pragma once
// What the logins of data centre and album share: the remembered account, the dialog, and the way through both.

#include "catalog/online/dcaccess.h"

#include <QDialog>
#include <QPushButton>

class QCheckBox;
class QFormLayout;
class QLineEdit;

/// Tells the user when no browser takes the address.
bool OpenUrlInBrowser(const QUrl &url, QWidget *owner);

/// A button that looks like a link and opens a page; grey without an address.
class CButtonEx : public QPushButton
{
public:
    CButtonEx(const QString &text, const QUrl &page);
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent *) override;
};

struct Account {
    QString mail, password;
    bool remember = false;

    /// As it was last stored under the settings key. A password that was not to be remembered is known only until
    /// the program ends.
    static Account stored(const QString &key);
    void store(const QString &key) const;
};

struct LoginService {
    QString key; // of the settings
    QString title, notice;
    QString signUpText;
    QUrl signUpPage, passwordPage;
    std::function<LoginError(const Account &, const HttpProgress &)> logIn;
    std::function<void(QWidget *owner, LoginError)> tellFailure;
};

class qdLoginDialog : public QDialog
{
public:
    qdLoginDialog(QWidget *owner, const LoginService &service);

    /// For a service's own fields.
    QFormLayout &form() { return *m_form; }
    /// Logs in without a word within a day of the last login through the dialog. Else, and when the service no longer
    /// takes that password, it shows the dialog. The account that is logged in, or nothing.
    std::optional<Account> logIn();

    void accept() override;

private:
    Account entered() const;
    /// Nothing when the user cancelled.
    std::optional<LoginError> attempt(const Account &account, QWidget *owner) const;

    const LoginService m_service;
    QFormLayout *m_form;
    QLineEdit *m_mail, *m_password;
    QCheckBox *m_remember;
};

/// Logs the client in to the data centre; false when that failed, which the user was told, or was cancelled.
bool logInToDataCentre(qdDCAccess &client, QWidget *owner);
