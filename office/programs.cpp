#include "office/programs.h"

#include <QMimeDatabase>
#include <QStandardPaths>
#undef signals // a member's name in GIO
#include <gio/gio.h>

namespace office
{

static QString pathOf(GAppInfo *program)
{
    return QStandardPaths::findExecutable(QString::fromLocal8Bit(g_app_info_get_executable(program)));
}

static QString programOf(const QMimeType &type)
{
    GAppInfo *program = g_app_info_get_default_for_type(type.name().toUtf8().constData(), false);
    if (!program)
        return {};
    const QString path = pathOf(program);
    g_object_unref(program);
    return path;
}

QList<Program> installedPrograms()
{
    QList<Program> programs;
    GList *all = g_app_info_get_all();
    for (const GList *entry = all; entry; entry = entry->next) {
        auto *program = static_cast<GAppInfo *>(entry->data);
        if ((g_app_info_supports_files(program) || g_app_info_supports_uris(program)) && !pathOf(program).isEmpty())
            programs.append({QString::fromUtf8(g_app_info_get_display_name(program)), pathOf(program)});
    }
    g_list_free_full(all, g_object_unref);
    std::ranges::sort(programs, {}, &Program::description);
    return programs;
}

QString programFor(const QString &fileName)
{
    return programOf(QMimeDatabase().mimeTypeForFile(fileName, QMimeDatabase::MatchExtension));
}

QMap<QString, QString> associations()
{
    QMap<QString, QString> table;
    for (const QMimeType &type : QMimeDatabase().allMimeTypes())
        if (const QString program = programOf(type); !program.isEmpty())
            for (const QString &ending : type.suffixes())
                table[u'.' + ending.toLower()] = program;
    return table;
}

} // namespace office
