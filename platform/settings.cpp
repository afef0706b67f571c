/*
 * Gives access to two settings files through keys that are opened, read or changed, and closed. An
 * open key holds its file and path, so reading and changing go straight to that SettingsFile;
 * changes stay in memory there until a closing key asks for them to be saved. The current root
 * decides in which file a key is opened, and changing it leaves open keys as they are.
 */
#include "platform/settings.h"

#include "platform/folders.h"
#include "platform/settingsfile.h"

#include <atomic>

using namespace Qt::StringLiterals;

struct RegKey::Data {
    SettingsFile *file;
    QString path;
};

RegKey::RegKey() = default;
RegKey::RegKey(std::unique_ptr<Data> data) : m_data(std::move(data)) {}
RegKey::RegKey(RegKey &&) noexcept = default;

RegKey &RegKey::operator=(RegKey &&other) noexcept
{
    // The old key moves into a local whose destructor saves its changes on return. Assigning the
    // pointer alone would drop it without saving.
    const RegKey closed(std::move(*this));
    m_data = std::move(other.m_data);
    return *this;
}

RegKey::~RegKey()
{
    // A key that was moved from has no data, so it doesn't save a second time.
    if (m_data)
        m_data->file->saveChanges();
}

// Never destroyed: keys may still close while the process ends.
SettingsFile &userSettings()
{
    static auto *const user = new SettingsFile(configFolder() + u"/settings.json"_s, SettingsFile::Access::ReadWrite);
    return *user;
}

SettingsFile &machineSettings()
{
    static auto *const machine = new SettingsFile(dataFolder() + u"/settings.json"_s, SettingsFile::Access::ReadOnly);
    return *machine;
}

namespace
{
std::atomic<int> root = 1;

SettingsFile &currentBranch() { return root == 0 ? machineSettings() : userSettings(); }

template <typename T> bool read(const RegKey &key, const QString &name, T &value)
{
    if (!key)
        return false;
    const std::optional<SettingsValue> found = key.data()->file->value(key.data()->path, name);
    // Kinds are not converted: when "1000" is stored as a text, reading it as an int returns false
    // and leaves `value` as it was.
    const T *const sameKind = found ? std::get_if<T>(&*found) : nullptr;
    if (sameKind)
        value = *sameKind;
    return sameKind;
}

bool change(const RegKey &key, const QString &name, const std::optional<SettingsValue> &value)
{
    return key && key.data()->file->setValue(key.data()->path, name, value);
}
} // namespace

void Qmi_RegSetDefaultRoot(int newRoot) { root = newRoot; }

bool Qmi_RegCheckKey(const QString &name) { return currentBranch().hasKey(name); }

RegKey Qmi_RegOpenKey(const QString &name)
{
    SettingsFile &file = currentBranch();
    // A missing key is added, which the machine-wide file refuses; the caller then gets a key that
    // tests false.
    if (!file.hasKey(name) && !file.addKey(name))
        return {};
    return RegKey(std::make_unique<RegKey::Data>(RegKey::Data{&file, name}));
}

void Qmi_RegCloseKey(RegKey &key) { key = {}; }

bool Qmi_RegCheckValue(const RegKey &key, const QString &name)
{
    return key && key.data()->file->value(key.data()->path, name);
}

bool Qmi_RegGetValueLong(const RegKey &key, const QString &name, int &value) { return read(key, name, value); }

bool Qmi_RegGetValueString(const RegKey &key, const QString &name, QString &value) { return read(key, name, value); }

bool Qmi_RegSetValueLong(const RegKey &key, const QString &name, int value) { return change(key, name, value); }

bool Qmi_RegSetValueString(const RegKey &key, const QString &name, const QString &value)
{
    return change(key, name, value);
}

bool Qmi_RegDeleteValue(const RegKey &key, const QString &name) { return change(key, name, std::nullopt); }

bool Qmi_RegEnumKeyString(const RegKey &key, int index, QString &name)
{
    const QStringList names = key ? key.data()->file->subKeys(key.data()->path) : QStringList();
    if (index < 0 || index >= names.size())
        return false;
    name = names[index];
    return true;
}

bool Qmi_RegEnumValueString(const RegKey &key, int index, QString &name, QString &value)
{
    // The list is made anew at each call and holds texts, not numbers. Deleting a text while
    // counting up moves the next one to the index just used.
    const auto texts = key ? key.data()->file->texts(key.data()->path) : QList<std::pair<QString, QString>>();
    if (index < 0 || index >= texts.size())
        return false;
    std::tie(name, value) = texts[index];
    return true;
}
