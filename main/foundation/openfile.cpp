#include "main/foundation/openfile.h"

#include "main/foundation/product.h"
#include "main/foundation/state.h"
#include "office/programs.h"
#include "platform/files.h"
#include "platform/library.h"
#include "platform/usersettings.h"

#include <QFileInfo>
#include <QMessageBox>
#include <QMimeDatabase>

using namespace Qt::StringLiterals;

static bool open(const QString &path)
{
    if (path.endsWith(u".desktop"_s))
        return office::openWith(office::commandOfEntry(path));
    const QString chosen = storedText("RunObject", u'.' + QFileInfo(path).suffix()).trimmed();
    if (const QString program = chosen.isEmpty() ? office::programFor(path) : chosen; !program.isEmpty())
        return office::openWith(program, path);
    return QFileInfo(path).isFile() && QFileInfo(path).isExecutable() && office::openWith(path);
}

/// A relative path counts from the design's folder; parts of the library bring links that count from the library. What
/// isn't there any more may have come along with the design from another folder or computer.
static QString placeOfLink(const QString &link)
{
    const QString path = QString(link).replace(u'\\', u'/'), folder = QFileInfo(g_DocumentPath).path();
    const bool isAbsolute = QFileInfo(path).isAbsolute();
    QStringList places = isAbsolute ? QStringList{path} : QStringList{libraryFolder() + u'/' + path};
    if (!g_DocumentPath.isEmpty()) {
        if (!isAbsolute)
            places.prepend(folder + u'/' + path);
        for (QString end = path.section(u'/', 1); !end.isEmpty(); end = end.section(u'/', 1)) {
            places += folder + u'/' + end;
            if (end.contains(u'/'))
                places += QFileInfo(folder).path() + u'/' + end;
        }
    }
    for (const QString &place : std::as_const(places))
        if (const QString found = findFile(place); !found.isEmpty())
            return found;
    return {};
}

void RX_MAIN::OpenWithAssociatedApp(const QString &path)
{
    if (!open(path))
        QMessageBox::warning(
            nullptr, u"3D Domiva Designer"_s,
            u"関連付けられたアプリケーションが起動できません。\n環境設定のアプリケーションとの関連付けを確認してください。"_s);
}

void openLinkedFile(const QString &link, QWidget *owner)
{
    const QString path = placeOfLink(link);
    if (path.isEmpty()) {
        QMessageBox box(QMessageBox::Warning, ProductTitle, u"リンクファイルが見つかりません。\n"_s + link,
                        QMessageBox::Ok, owner);
        box.setTextFormat(Qt::PlainText);
        box.exec();
        return;
    }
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
