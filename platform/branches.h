#pragma once
// Reading one branch of the settings without leaving a trace: no key is made, and a missing value is empty or 0.

#include <QString>

enum class Branch { Machine, User };

QString branchText(Branch branch, const QString &key, const QString &name);
int branchNumber(Branch branch, const QString &key, const QString &name);

/// What the installation says, else what the user has set.
QString installedText(const QString &key, const QString &name);
