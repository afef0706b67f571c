#pragma once
#include "platform/usersettings.h"

/// A setting together with its default, so that several files may read it without saying that again.
struct NumberSetting {
    const char *name;
    int missing;
    const char *key = "Environment";

    int value() const { return settingNumber(key, name, missing); }
    /// A missing value stays so.
    int peek() const { return storedNumber(key, name).value_or(missing); }
    void set(int value) const { setSetting(key, name, value); }
};
struct TextSetting {
    const char *name, *missing;
    const char *key = "Environment";

    QString value() const { return settingText(key, name, QString::fromLatin1(missing)); }
    void set(const QString &value) const { setSetting(key, name, value); }
};
