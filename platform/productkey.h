#pragma once
// Where the products of the suite have their keys in the settings store. Those of this one stand at the top.

#include <QString>

inline const QString SuiteRegKey = QStringLiteral("Software\\QUILLMAR\\");
inline const QString DesignerRegKey = SuiteRegKey + QStringLiteral("3D Domiva Designer VE 4");

/// The name under which the store knows the key of this whole path.
inline QString storedKey(const QString &path)
{
    return path.startsWith(DesignerRegKey + u'\\', Qt::CaseInsensitive) ? path.mid(DesignerRegKey.size() + 1) : path;
}
