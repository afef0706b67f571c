#pragma once
// Settings by the names of their key and value; all code of the suite reads and writes them here. What enumerates or
// deletes values, and other programs, use `platform/settings.h`.

#include <QString>
#include <optional>

/// A value that is missing gets its default, so the file shows all.
int settingNumber(QAnyStringView key, QAnyStringView name, int missing);
QString settingText(QAnyStringView key, QAnyStringView name, const QString &missing = {});
void setSetting(QAnyStringView key, QAnyStringView name, int value);
void setSetting(QAnyStringView key, QAnyStringView name, const QString &value);

/// Machine: what the installation sets for all users; only read.
enum class Branch { Machine, User };

/// For values that are not written when they are missing.
std::optional<int> storedNumber(QAnyStringView key, QAnyStringView name, Branch branch = Branch::User);
/// Null when it is missing, empty when it was stored so.
QString storedText(QAnyStringView key, QAnyStringView name, Branch branch = Branch::User);
/// What the installation says, else what the user has set.
QString installedText(QAnyStringView key, QAnyStringView name);

/// Every change is written to the file at once, which waits for the disk but never for another program. While one of
/// these lives, changes are only seen by this program, and its end writes them together. Not for a scope that asks the
/// user or starts a program.
class SettingsTogether
{
public:
    SettingsTogether();
    ~SettingsTogether();
    SettingsTogether(const SettingsTogether &) = delete;
    SettingsTogether &operator=(const SettingsTogether &) = delete;
};

/// Writes also what a `SettingsTogether` holds back.
void saveSettings();
