#include "main/palette/customtabs.h"

#include "main/palette/libraryfolders.h"
#include "platform/folders.h"
#include "platform/inifile.h"

#include <QHash>

using namespace Qt::StringLiterals;

namespace
{

constexpr int MostEntries = 1000;

/// Calls `take` with a reader of each entry's values.
void forEachEntry(const IniFile &ini, const QString &section, auto take)
{
    for (int i = 0, count = std::min(ini.number(section, u"Count"_s), MostEntries); i < count; ++i)
        take([&](const QString &key) { return ini.text(section, key + QString::number(i)); });
}

QColor colorOf(const QString &text)
{
    int values[3];
    for (int i = 0; i < 3; ++i) {
        bool number = false;
        values[i] = text.section(u',', i, i).toInt(&number);
        if (!number || values[i] < 0 || values[i] > 255)
            return {};
    }
    return {values[0], values[1], values[2]};
}

} // namespace

CustomPaletteTabs Pal_Custom::LoadCustomTabs(const QString &file)
{
    const IniFile ini(file);
    CustomPaletteTabs tabs;
    forEachEntry(ini, u"RENAME"_s, [&](auto value) {
        tabs.Renames.append({value(u"Folder"_s).replace(u'\\', u'/'), value(u"Rename"_s)});
    });
    QHash<QString, QImage> images;
    forEachEntry(ini, u"BG_PNG"_s, [&](auto value) {
        const QString name = value(u"Background"_s).toLower();
        if (!images.contains(name))
            images[name] = QImage(findFile(dataFolder() + u"/pictures/"_s + name));
        tabs.Backgrounds.append(
            {value(u"Folder"_s).replace(u'\\', u'/'), images[name], colorOf(value(u"Backcolor"_s))});
    });
    return tabs;
}

QString Pal_Custom::GetTabNameForPath(const CustomPaletteTabs &tabs, const QString &path)
{
    const auto found = std::ranges::find_if(tabs.Renames, [&path](const CustomTabRename &entry) {
        return path.contains(entry.Folder, Qt::CaseInsensitive);
    });
    return found == tabs.Renames.end() || found->Rename.isEmpty() ? ObjForm::GetTabName(path) : found->Rename;
}

QString Pal_Custom::GetTabNameForFolder(const CustomPaletteTabs &tabs, const QString &caption)
{
    for (const CustomTabRename &entry : tabs.Renames)
        if (entry.Rename.compare(caption, Qt::CaseInsensitive) == 0)
            return ObjForm::GetTabName(entry.Folder);
    return caption;
}
