#include "main/foundation/openfile.h"

#include "main/foundation/product.h"
#include "platform/usersettings.h"

#include <QDesktopServices>
#include <QFileInfo>
#include <QMessageBox>
#include <QMimeDatabase>
#include <QProcess>
#include <QUrl>

using namespace Qt::StringLiterals;

static bool open(const QString &path)
{
    const QString program = storedText("RunObject", u'.' + QFileInfo(path).suffix()).trimmed();
    return program.isEmpty() ? QDesktopServices::openUrl(QUrl::fromLocalFile(path))
                             : QProcess::startDetached(program, {path});
}

void RX_MAIN::OpenWithAssociatedApp(const QString &path)
{
    if (!open(path))
        QMessageBox::warning(
            nullptr, u"3D Domiva Designer"_s,
            u"関連付けられたアプリケーションが起動できません。\n環境設定のアプリケーションとの関連付けを確認してください。"_s);
}

void openLinkedFile(const QString &path, QWidget *owner)
{
    const QMimeType type = QMimeDatabase().mimeTypeForFile(path);
    const bool program = (QFileInfo(path).isFile() && QFileInfo(path).isExecutable()) ||
                         type.inherits(u"application/x-executable"_s) || type.inherits(u"application/x-desktop"_s) ||
                         type.inherits(u"application/x-ms-dos-executable"_s) ||
                         path.endsWith(u".exe", Qt::CaseInsensitive) || path.endsWith(u".jar", Qt::CaseInsensitive);
    if (program) {
        QMessageBox question(QMessageBox::Warning, ProductTitle,
                             u"このパーツはプログラムに関連付けられています。\n%1\n開きますか？"_s.arg(path),
                             QMessageBox::Yes | QMessageBox::No, owner);
        question.setTextFormat(Qt::PlainText);
        question.setDefaultButton(QMessageBox::No);
        if (question.exec() != QMessageBox::Yes)
            return;
    }
    RX_MAIN::OpenWithAssociatedApp(path);
}
