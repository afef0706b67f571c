#pragma once
// The interior-design product Lumadecor, which takes designs over through a converter. No menu offers it.

#include <QColor>
#include <QStringList>
#include <array>

class QWidget;

class Export3DLMInfo
{
public:
    /// Looks for the product's versions in the machine-wide settings, and for the converter.
    void Update();
    void Clear() { *this = {}; }

    int InstalledCount() const { return int(m_versions.size()); }
    QString Versions(int index) const { return m_versions.value(index); }
    QString ConvertModulePath() const { return m_converter; }
    bool ExportEnabled() const { return !m_versions.isEmpty() && !m_converter.isEmpty(); }
    /// Without a converter nothing happens.
    void Export(const QStringList &arguments, bool wait) const;

    static bool IsVersionKeyName(const QString &name);
    static inline const QString Converter = QStringLiteral("wizard/kv2lm/kv2lm");

private:
    QStringList m_versions;
    QString m_converter;
};

/// Settings of a part that only Lumadecor interprets.
struct LumadecorParameters {
    std::array<bool, 6> switches{};
    bool hasLight = false, lineLight = false, spot = false;
    QString lightName;
    QColor color = Qt::white;
    int length = 0, brightness = 100, spotAngle = 0, cutAngle = 0; // mm, cd, degrees
};

namespace Prt_3DLMParamSetForm
{
/// Changes them only on OK.
bool Execute(QWidget *owner, LumadecorParameters &parameters);
} // namespace Prt_3DLMParamSetForm
