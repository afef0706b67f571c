#include "main/foundation/usersettings.h"

#include "platform/settings.h"

int settingNumber(const char *key, const char *name, int missing)
{
    const RegKey open = Qmi_RegOpenKey(QString::fromUtf8(key));
    int value = missing;
    if (!Qmi_RegCheckValue(open, QString::fromUtf8(name)))
        Qmi_RegSetValueLong(open, QString::fromUtf8(name), missing);
    return Qmi_RegGetValueLong(open, QString::fromUtf8(name), value) ? value : missing;
}

QString settingText(const char *key, const char *name, const QString &missing)
{
    const RegKey open = Qmi_RegOpenKey(QString::fromUtf8(key));
    QString value;
    if (!Qmi_RegCheckValue(open, QString::fromUtf8(name)))
        Qmi_RegSetValueString(open, QString::fromUtf8(name), missing);
    return Qmi_RegGetValueString(open, QString::fromUtf8(name), value) ? value : missing;
}

void setSetting(const char *key, const char *name, int value)
{
    Qmi_RegSetValueLong(Qmi_RegOpenKey(QString::fromUtf8(key)), QString::fromUtf8(name), value);
}

void setSetting(const char *key, const char *name, const QString &value)
{
    Qmi_RegSetValueString(Qmi_RegOpenKey(QString::fromUtf8(key)), QString::fromUtf8(name), value);
}

std::optional<int> storedNumber(const char *key, const char *name)
{
    int value = 0;
    const bool found = Qmi_RegGetValueLong(Qmi_RegOpenKey(QString::fromUtf8(key)), QString::fromUtf8(name), value);
    return found ? std::optional(value) : std::nullopt;
}
