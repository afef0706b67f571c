/*
 * Reads values by pointing the shared default root at one branch, opening the key there only if it
 * exists, and setting the root back before the value is read.
 */
#include "platform/branches.h"

#include "platform/settings.h"

namespace
{
RegKey existingKey(Branch branch, const QString &name)
{
    Qmi_RegSetDefaultRoot(branch == Branch::User);
    RegKey key = Qmi_RegCheckKey(name) ? Qmi_RegOpenKey(name) : RegKey();
    // Back to the user's branch, whichever was asked for.
    Qmi_RegSetDefaultRoot(1);
    return key;
}
} // namespace

QString branchText(Branch branch, const QString &key, const QString &name)
{
    QString text;
    Qmi_RegGetValueString(existingKey(branch, key), name, text);
    return text;
}

int branchNumber(Branch branch, const QString &key, const QString &name)
{
    int number = 0;
    Qmi_RegGetValueLong(existingKey(branch, key), name, number);
    return number;
}

QString installedText(const QString &key, const QString &name)
{
    const QString text = branchText(Branch::Machine, key, name);
    // An empty text of the machine counts as missing.
    return text.isEmpty() ? branchText(Branch::User, key, name) : text;
}
