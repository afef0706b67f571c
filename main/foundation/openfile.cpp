#include "main/foundation/openfile.h"

#include "platform/settings.h"

#include <QDesktopServices>
#include <QFileInfo>
#include <QMessageBox>
#include <QProcess>
#include <QUrl>

using namespace Qt::StringLiterals;

static bool open(const QString &path)
{
    QString program;
    Qmi_RegGetValueString(Qmi_RegOpenKey(u"RunObject"_s), u'.' + QFileInfo(path).suffix(), program);
    program = program.trimmed();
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
