/*
 * Reads and writes single settings by type, on top of `SettingsFile`. One kind of read hands its
 * default to the file as well; the other gives an optional, so the caller can tell that nothing
 * was stored. Writes go to the user's file alone, through `set()`. `SettingsTogether` holds back
 * that same file, so it covers the writes made here while it lives.
 */
#include "platform/usersettings.h"

#include "platform/settingsfile.h"

namespace
{
template <typename T> T setting(QAnyStringView key, QAnyStringView name, const T &missing)
{
    const SettingsValue value = userSettings().valueOr(key.toString(), name.toString(), missing);
    // A value stored as another kind, say a text where a number is asked for, counts as missing.
    const T *const sameKind = std::get_if<T>(&value);
    return sameKind ? *sameKind : missing;
}

template <typename T> std::optional<T> stored(QAnyStringView key, QAnyStringView name, Branch branch)
{
    SettingsFile &file = branch == Branch::User ? userSettings() : machineSettings();
    const std::optional<SettingsValue> value = file.value(key.toString(), name.toString());
    const T *const sameKind = value ? std::get_if<T>(&*value) : nullptr;
    return sameKind ? std::optional(*sameKind) : std::nullopt;
}

void set(QAnyStringView key, QAnyStringView name, const SettingsValue &value)
{
    userSettings().setValue(key.toString(), name.toString(), value);
    userSettings().saveChanges();
}
} // namespace

int settingNumber(QAnyStringView key, QAnyStringView name, int missing) { return setting(key, name, missing); }

QString settingText(QAnyStringView key, QAnyStringView name, const QString &missing)
{
    return setting(key, name, missing);
}

void setSetting(QAnyStringView key, QAnyStringView name, int value) { set(key, name, value); }

void setSetting(QAnyStringView key, QAnyStringView name, const QString &value) { set(key, name, value); }

std::optional<int> storedNumber(QAnyStringView key, QAnyStringView name, Branch branch)
{
    return stored<int>(key, name, branch);
}

QString storedText(QAnyStringView key, QAnyStringView name, Branch branch)
{
    return stored<QString>(key, name, branch).value_or(QString());
}

QString installedText(QAnyStringView key, QAnyStringView name)
{
    const QString text = storedText(key, name, Branch::Machine);
    // An empty text from the installation counts as none, so it cannot hide what the user has set.
    return text.isEmpty() ? storedText(key, name) : text;
}

SettingsTogether::SettingsTogether() { userSettings().holdBack(); }
SettingsTogether::~SettingsTogether() { userSettings().letGo(); }

void saveSettings() { userSettings().save(); }
