/*
 * Holds one JSON settings file in memory and merges the changes of this process with those of
 * others. Reading compares the file's stamp first and parses it again when it differs. A change is
 * applied to the content and also queued as a step; each new parse does the queued steps again,
 * and a successful write empties the queue. Writing goes on under a lock file, and a save that
 * finds it taken is tried again by a timer or at the end of the process. The mutex is recursive,
 * since the public methods call each other while they hold it.
 */
#include "platform/settingsfile.h"

#include "platform/filelock.h"
#include "platform/files.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QFileInfo>
#include <QStringList>
#include <QTimer>
#include <cstdlib>
#include <sys/stat.h>

using namespace Qt::StringLiterals;

namespace
{
using Json = nlohmann::ordered_json;
constexpr int NextTry = 200, LongestWait = 5000; // milliseconds

/// The member of an object with this name, letter case aside.
template <typename Object> auto find(Object &object, QStringView name)
{
    // Nearly always it is spelled the same way.
    auto member = object.find(name.toUtf8().toStdString());
    // The exact spelling wins when two names differ in letter case only.
    if (member != object.end())
        return member;
    member = object.begin();
    while (member != object.end() &&
           QAnyStringView::compare(QUtf8StringView(member.key()), name, Qt::CaseInsensitive) != 0)
        ++member;
    return member;
}

// The pointer leads into the object and holds only until entries are added or removed there, or
// the content is read anew.
template <typename Object> auto *member(Object &object, QStringView name)
{
    const auto found = find(object, name);
    return found != object.end() && found->is_object() ? &*found : nullptr;
}

std::optional<SettingsValue> valueOf(const Json &json)
{
    if (json.is_string())
        return QString::fromStdString(json.get_ref<const std::string &>());
    // The comparison finds numbers that don't fit an int: 3000000000 would become -1294967296,
    // which differs, so it counts as missing.
    if (json.is_number_integer() && json == json.get<int>())
        return json.get<int>();
    return {};
}

Json jsonOf(const SettingsValue &value)
{
    const QString *const text = std::get_if<QString>(&value);
    return text ? Json(text->toStdString()) : Json(std::get<int>(value));
}

std::optional<SettingsValue> valueIn(const Json &all, const QString &key, const QString &name)
{
    const Json *const values = member(all, key);
    if (!values)
        return {};
    const auto found = find(*values, name);
    return found == values->end() ? std::nullopt : valueOf(*found);
}

void setValueIn(Json &all, const QString &key, const QString &name, const std::optional<SettingsValue> &value)
{
    Json *values = member(all, key);
    // A missing key is created first, even when the step only deletes a value.
    if (!values)
        values = &(all[key.toStdString()] = Json::object());
    const auto found = find(*values, name);
    if (value && found != values->end())
        *found = jsonOf(*value);
    else if (value)
        (*values)[name.toStdString()] = jsonOf(*value);
    else if (found != values->end())
        values->erase(found);
}

/// The first name behind `key` in a longer key, or an empty text when that is no part of it.
QString nameBelow(const QString &key, const std::string &longer)
{
    const QString path = QString::fromStdString(longer);
    const bool below = key.isEmpty() || path.startsWith(key + u'\\', Qt::CaseInsensitive);
    // For the key "WIZARD", the longer "WIZARD\\plan\\a" gives "plan", while "WIZARDS\\a" and
    // "WIZARD" itself give nothing. For the empty key it gives "WIZARD".
    return below ? path.mid(key.isEmpty() ? 0 : key.size() + 1).section(u'\\', 0, 0) : QString();
}
} // namespace

bool SettingsFile::hasKey(const QString &key)
{
    const QMutexLocker lock(&m_mutex);
    const Json &all = current();
    // A key also exists when there are only longer ones: "WIZARD\\plan" is enough for "WIZARD".
    return member(all, key) || !subKeys(key).isEmpty();
}

bool SettingsFile::addKey(const QString &key)
{
    if (m_access == Access::ReadOnly)
        return false;
    // The step looks for the key again, because it may be repeated on a file where another program
    // has added it. `m_changed` stays as it is, so a new key alone causes no save.
    change([key](Json &all) {
        if (!member(all, key))
            all[key.toStdString()] = Json::object();
    });
    return true;
}

QStringList SettingsFile::subKeys(const QString &key)
{
    const QMutexLocker lock(&m_mutex);
    QStringList names;
    for (const auto &entry : current().items())
        if (const QString name = nameBelow(key, entry.key());
            !name.isEmpty() && !names.contains(name, Qt::CaseInsensitive))
            names += name;
    return names;
}

std::optional<SettingsValue> SettingsFile::value(const QString &key, const QString &name)
{
    const QMutexLocker lock(&m_mutex);
    return valueIn(current(), key, name);
}

SettingsValue SettingsFile::valueOr(const QString &key, const QString &name, const SettingsValue &missing)
{
    const QMutexLocker lock(&m_mutex);
    if (const std::optional<SettingsValue> found = value(key, name))
        return *found;
    // Looks again at each repetition, so that a value written meanwhile by another program wins
    // over the default.
    change([key, name, missing](Json &all) {
        if (!valueIn(all, key, name))
            setValueIn(all, key, name, missing);
    });
    return missing;
}

QList<std::pair<QString, QString>> SettingsFile::texts(const QString &key)
{
    const QMutexLocker lock(&m_mutex);
    QList<std::pair<QString, QString>> found;
    if (const Json *const values = member(current(), key))
        for (const auto &entry : values->items())
            if (entry.value().is_string())
                found.emplace_back(QString::fromStdString(entry.key()), QString::fromStdString(entry.value()));
    return found;
}

bool SettingsFile::setValue(const QString &key, const QString &name, const std::optional<SettingsValue> &newValue)
{
    const QMutexLocker lock(&m_mutex);
    if (m_access == Access::ReadOnly)
        return false;
    // An equal value needs no new step. If a default of 5 was only queued, setting 5 marks the
    // queue for saving. Deleting what isn't there also ends here and returns false.
    if (value(key, name) == newValue) {
        m_changed |= !m_unsaved.empty(); // so far it may be a default only, which another program does not see
        return newValue.has_value();
    }
    change([key, name, newValue](Json &all) { setValueIn(all, key, name, newValue); });
    m_changed = true;
    return true;
}

void SettingsFile::change(const Change &change)
{
    const QMutexLocker lock(&m_mutex);
    // Brings the content up to date before the step is queued. Otherwise a new parse would do the
    // step from the queue, and the call below would do it a second time.
    current();
    change(m_content);
    // The step outlives this call, so it must hold copies of what it uses and allow being
    // repeated.
    m_unsaved.push_back(change);
}

bool SettingsFile::save()
{
    const QMutexLocker lock(&m_mutex);
    if (m_unsaved.empty())
        return true;
    const FileLock fileLock(m_path + u".lock"_s);
    // Another program is writing: nothing is lost, as the steps stay queued for the timer.
    if (fileLock.isTaken())
        saveLater();
    return !fileLock.isTaken() && write();
}

void SettingsFile::saveLater()
{
    [[maybe_unused]] static const int atTheEnd = std::atexit([] { userSettings().finish(); });
    // `m_waits` allows one timer at a time. Without an application object there is no timer, and
    // the changes wait for the next save or the exit handler.
    if (QCoreApplication::instance() && !std::exchange(m_waits, true))
        QTimer::singleShot(NextTry, QCoreApplication::instance(), [this] {
            const QMutexLocker lock(&m_mutex);
            // Reset before saving, so that a lock still taken can start the next timer.
            m_waits = false;
            saveChanges();
        });
}

void SettingsFile::finish()
{
    const QMutexLocker lock(&m_mutex);
    // Holders are not asked here, since no later `letGo` can be counted on when the process ends.
    if (!m_changed)
        return;
    const FileLock fileLock(m_path + u".lock"_s,
                            LongestWait); // without it, too: a program that hangs must not cost the changes
    write();
}

bool SettingsFile::write()
{
    // Reads what others have written and repeats the queued steps on it, so that this write
    // doesn't undo their changes.
    read();
    // With `replace`, invalid UTF-8 in a text becomes a replacement character; the default handler
    // would throw.
    const std::string text = m_content.dump(2, ' ', false, Json::error_handler_t::replace) + '\n';
    const WriteResult result = replaceFile(m_path, QByteArray::fromStdString(text));
    if (result != WriteResult::Done) {
        qWarning("Settings are not saved: %s cannot be written (%d)", qUtf8Printable(m_path), int(result));
        return false;
    }
    // Only after success: a failed write keeps the steps and `m_changed` for the next attempt.
    m_unsaved.clear();
    m_changed = false;
    // The new stamp keeps `current` from parsing what was just written here.
    m_stamp = stamp();
    return true;
}

void SettingsFile::saveChanges()
{
    const QMutexLocker lock(&m_mutex);
    // Holders are counted, so with two of them the first `letGo` saves nothing and the second one
    // does.
    if (m_changed && m_holders == 0)
        save();
}

void SettingsFile::holdBack()
{
    const QMutexLocker lock(&m_mutex);
    ++m_holders;
}

void SettingsFile::letGo()
{
    const QMutexLocker lock(&m_mutex);
    --m_holders;
    saveChanges();
}

/// What the file holds now with the changes of this process.
const SettingsFile::Json &SettingsFile::current()
{
    // No stamp is stored before the first call, so that one always reads.
    if (stamp() != m_stamp)
        read();
    return m_content;
}

void SettingsFile::read()
{
    // Taken before the file is opened: if it is replaced in between, the stamps differ at the next
    // access and it is read again. Taken afterwards, the stamp could belong to content that was
    // never read.
    m_stamp = stamp();
    QFile file(m_path);
    const QByteArray text = file.open(QFile::ReadOnly) ? file.readAll() : QByteArray("{}");
    // Without exceptions, broken text gives a discarded value, which is no object and so is
    // handled below. A missing file was read as "{}" and doesn't count as damaged.
    m_content = Json::parse(text.begin(), text.end(), nullptr, false);
    if (!m_content.is_object()) {
        m_content = Json::object();
        setAside(text);
    }
    // In the order they were made, so that the last change to a value holds.
    for (const Change &change : m_unsaved)
        change(m_content);
}

/// Keeps a damaged file under another name, by its time the same one for all who read it; the next save begins anew.
void SettingsFile::setAside(const QByteArray &text)
{
    const QString copy = m_path + QFileInfo(m_path).lastModified().toString(u"'.damaged-'yyyyMMdd-HHmmss"_s);
    const bool kept = m_access == Access::ReadWrite && replaceFile(copy, text) == WriteResult::Done;
    qWarning("Settings are damaged, defaults hold: %s", qUtf8Printable(kept ? copy : m_path));
}

/// Tells one written file from the next: inode, size and time.
QByteArray SettingsFile::stamp() const
{
    struct stat file;
    // A stamp of its own, so that a file which appears or vanishes is noticed too.
    if (::stat(QFile::encodeName(m_path).constData(), &file) != 0)
        return "missing";
    return QByteArray::number(quint64(file.st_ino)) + ' ' + QByteArray::number(qint64(file.st_size)) + ' ' +
           QByteArray::number(qint64(file.st_mtim.tv_sec)) + ' ' + QByteArray::number(qint64(file.st_mtim.tv_nsec));
}
