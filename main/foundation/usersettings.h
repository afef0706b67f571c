#pragma once
// Settings by the name of their key. A value that is missing is written with its default, so the file shows all.

#include <QString>
#include <optional>

int settingNumber(const char *key, const char *name, int missing);
QString settingText(const char *key, const char *name, const QString &missing = {});
void setSetting(const char *key, const char *name, int value);
void setSetting(const char *key, const char *name, const QString &value);
/// For the few values that are not written when they are missing.
std::optional<int> storedNumber(const char *key, const char *name);
