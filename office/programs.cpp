/*
 * Asks GIO for the installed applications and their MIME types, and Qt's MIME database for the
 * type of a file or an ending. Every command handed out has passed commandOf, which empties those
 * that can't run here. programOf uses it to pick one program for a type, and programFor and
 * associations build on that choice. openWith goes the other way: it takes such a command, or a
 * plain path, and starts it detached.
 */
#include "office/programs.h"

#include <QFileInfo>
#include <QMimeDatabase>
#include <QProcess>
#include <QStandardPaths>
#undef signals // a member's name in GIO
#include <gio/gdesktopappinfo.h>

namespace office
{

using namespace Qt::StringLiterals;

/// Empty for a program that is missing or needs a terminal.
static QString commandOf(GAppInfo *program)
{
    // A bare name is searched for in PATH, an absolute path is checked as it stands.
    const bool starts =
        !QStandardPaths::findExecutable(QString::fromLocal8Bit(g_app_info_get_executable(program))).isEmpty();
    const bool needsTerminal =
        G_IS_DESKTOP_APP_INFO(program) && g_desktop_app_info_get_boolean(G_DESKTOP_APP_INFO(program), "Terminal");
    return starts && !needsTerminal ? QString::fromLocal8Bit(g_app_info_get_commandline(program)) : QString();
}

static QString programOf(const QMimeType &type)
{
    const QByteArray name = type.name().toUtf8();
    GList *all = g_app_info_get_all_for_type(name.constData());
    // The user's default goes in front, so it wins if it can be started; otherwise the loop falls
    // through to the next candidate. It may then stand in the list twice, but each mention holds
    // its own reference, which g_list_free_full gives back.
    if (GAppInfo *chosen = g_app_info_get_default_for_type(name.constData(), false))
        all = g_list_prepend(all, chosen);
    QString command;
    for (const GList *entry = all; entry && command.isEmpty(); entry = entry->next)
        command = commandOf(static_cast<GAppInfo *>(entry->data));
    g_list_free_full(all, g_object_unref);
    return command;
}

QList<Program> installedPrograms()
{
    QList<Program> programs;
    GList *all = g_app_info_get_all();
    for (const GList *entry = all; entry; entry = entry->next) {
        auto *program = static_cast<GAppInfo *>(entry->data);
        // An entry that takes neither files nor URIs couldn't be handed a document.
        if ((g_app_info_supports_files(program) || g_app_info_supports_uris(program)) && !commandOf(program).isEmpty())
            programs.append({QString::fromUtf8(g_app_info_get_display_name(program)), commandOf(program)});
    }
    g_list_free_full(all, g_object_unref);
    std::ranges::sort(programs, {}, &Program::description);
    return programs;
}

QString programFor(const QString &file) { return programOf(QMimeDatabase().mimeTypeForFile(file)); }

QMap<QString, QString> associations()
{
    QMap<QString, QString> table;
    // A type without a usable program adds nothing. Where two types share an ending, the later one
    // overwrites the earlier.
    for (const QMimeType &type : QMimeDatabase().allMimeTypes())
        if (const QString program = programOf(type); !program.isEmpty())
            for (const QString &ending : type.suffixes())
                if (!ending.contains(u'[')) // a pattern, as for manual pages
                    table[u'.' + ending.toLower()] = program;
    return table;
}

QString commandOfEntry(const QString &file)
{
    GDesktopAppInfo *entry = g_desktop_app_info_new_from_filename(QFile::encodeName(file).constData());
    const QString command = entry ? commandOf(G_APP_INFO(entry)) : QString();
    g_clear_object(&entry);
    return command;
}

bool openWith(const QString &command, const QString &file)
{
    const QStringList files = file.isEmpty() ? QStringList() : QStringList(file);
    if (QFileInfo(command).isFile()) // its path may have blanks
        return QProcess::startDetached(command, files);
    gchar **words = nullptr;
    // Splits by the quoting rules of a shell but expands no variables. Unbalanced quotes or an
    // empty command fail here.
    if (!g_shell_parse_argv(command.toLocal8Bit().constData(), nullptr, &words, nullptr))
        return false;
    QStringList arguments;
    bool named = false;
    // "soffice --calc %U" with "/a b.ods" becomes three words, the path staying whole. Without a
    // file the "%U" vanishes.
    for (gchar **word = words; *word; ++word) {
        const QString text = QString::fromLocal8Bit(*word);
        const bool isFile = QStringList{u"%f"_s, u"%F"_s, u"%u"_s, u"%U"_s}.contains(text);
        named |= isFile;
        if (isFile)
            arguments += files;
        else if (text.size() != 2 || text[0] != u'%') // icon and name of the entry
            arguments += text;
    }
    g_strfreev(words);
    // A command without a place for the file gets it at the end.
    if (!named)
        arguments += files;
    const QString program = arguments.takeFirst();
    return QProcess::startDetached(program, arguments);
}

} // namespace office
