#pragma once
// The settings store that all programs and libraries of the suite share. Two branches, the user's own and
// a machine-wide one that is only read; keys nest ("WIZARD\\name"), names ignore letter case.

#include <QString>
#include <memory>

/// An open key; closes when destroyed. False when it could not be opened.
class RegKey
{
public:
    RegKey();
    ~RegKey();
    RegKey(RegKey &&) noexcept;
    RegKey &operator=(RegKey &&) noexcept;
    explicit operator bool() const { return m_data != nullptr; }

    struct Data;
    Data *data() const { return m_data.get(); }
    explicit RegKey(std::unique_ptr<Data> data);

private:
    std::unique_ptr<Data> m_data;
};

void Qmi_RegSetDefaultRoot(int root); // 1 user (start value), 0 machine-wide
bool Qmi_RegCheckKey(const QString &name);
RegKey Qmi_RegOpenKey(const QString &name);
void Qmi_RegCloseKey(RegKey &key);
bool Qmi_RegCheckValue(const RegKey &key, const QString &name);
bool Qmi_RegGetValueLong(const RegKey &key, const QString &name, int &value);
bool Qmi_RegGetValueString(const RegKey &key, const QString &name, QString &value);
bool Qmi_RegSetValueLong(const RegKey &key, const QString &name, int value);
bool Qmi_RegSetValueString(const RegKey &key, const QString &name, const QString &value);
bool Qmi_RegDeleteValue(const RegKey &key, const QString &name);
bool Qmi_RegEnumKeyString(const RegKey &key, int index, QString &name);
bool Qmi_RegEnumValueString(const RegKey &key, int index, QString &name, QString &value);
