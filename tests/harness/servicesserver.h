/*
 * Plays the online services for one test. The login page checks the posted form and answers with
 * addresses on this same server, from which the program then fetches the list, the texts and the
 * thumbnails. The constructor enters the host in the settings and the destructor empties it again,
 * while logIn fills in the dialog on the user's side.
 */
#pragma once
// The online services on loopback. While it lives, the settings name it as their host.

#include "catalog/settings.h"
#include "platform/codepage.h"
#include "platform/usersettings.h"
#include "tests/harness/answers.h"
#include "tests/harness/webserver.h"

class ServicesServer : public WebServer
{
public:
    // Read at each request, so a test can change it while the server runs and have the login
    // refused.
    QByteArray password = "se+cret%26"; // "se cret&" as a form holds it

    ServicesServer()
    {
        // The base class is already listening, so the port in the address is known.
        name(QString::fromLatin1(address()));
        on("/datacenter/ath10key.php", [this](const Request &request) {
            // Compared byte for byte: the order of the fields and their encoding count too.
            if (request.body != "version=40&email=a%40b.jp&password=" + password)
                return page("Version:40\nError[1]\nEOD\n");
            return page("Version:40\r\nNum:8\r\nServer:127.0.0.1:" + QByteArray::number(port()) +
                        "\r\nList:/list\r\nAttr:/attr\r\nThumbnail:" + address("/t/") +
                        "\r\nThumbnailExt:jpg\r\nData:" + address("/d/") + "\r\nDataExt:q3d \r\nTicket:T1 \r\nEOD\r\n");
        });
        // Nothing is served under /d/ here. A test that downloads a part adds its path, or the
        // program gets a 404.
        serve("/list",
              toCp932(QStringLiteral("Version:40\nNum:3\n1,A01L,x,y,9\n2,A01R,x,y,6\n3,../../椅子,x,y,9\nEOD\n")));
        serve("/attr", toCp932(QStringLiteral("Version:40\nNum:1\nすてきな椅子,,品名\n")));
        QImage picture(102, 64, QImage::Format_RGB32);
        picture.fill(Qt::red);
        QBuffer jpeg;
        picture.save(&jpeg, "JPEG");
        // The second entry of the list has no thumbnail, so /t/x/2.jpg gives a 404.
        serve("/t/x/1.jpg", jpeg.data());
        serve("/t/x/3.jpg", jpeg.data());
    }
    ~ServicesServer() { name({}); }

    /// The user at a login dialog.
    static Answers::Answer logIn(const QString &password = QStringLiteral("se cret&"), bool remember = false)
    {
        return [=](QWidget &dialog) {
            // The fields are told apart by their order alone: first the address, then the
            // password.
            const QList<QLineEdit *> fields = dialog.findChildren<QLineEdit *>();
            ASSERT_EQ(fields.size(), 2) << qPrintable(textsOf(dialog));
            fields[0]->setText(QStringLiteral("a@b.jp"));
            fields[1]->setText(password);
            dialog.findChild<QCheckBox *>()->setChecked(remember);
            clickButton(dialog, u"ログイン");
            dialog.close();
        };
    }

private:
    static void name(const QString &host)
    {
        using namespace Qt::StringLiterals;
        for (const QString &service : {u"DataCenterHost"_s, u"AlbumHost"_s, u"PopularityHost"_s})
            setSetting("Services", service, host);
        // The login times go whenever the host changes, so a login at one server isn't carried
        // over to the next.
        for (const QString &account : {u"DCInfo"_s, u"AlbumInfo"_s})
            setSetting(account, "LoginTime", QString());
        setSetting("Environment", "UploadConfirmation", 0);
        setSetting("Environment", "DownloadDateTime", QString());
    }
};
