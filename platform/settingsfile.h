#pragma once
// One branch of the settings: a JSON file that several programs may write at the same time.
//   { "Environment": { "Unit": 0, "GridInterval": "1000" }, "WIZARD\\plan": { "WizardID": 3 } }

#include <QMutex>
#include <QStringList>
#include <functional>
#include <nlohmann/json.hpp>
#include <optional>
#include <variant>
#include <vector>

using SettingsValue = std::variant<int, QString>;

/// Changes are seen at once by all readers of this process and reach the file with `save`. Until then they are
/// kept as steps, which are done again on whatever another program has written meanwhile. New keys and defaults come
/// from mere reading: they are no reason to save, and never replace what another program has written.
class SettingsFile
{
public:
    enum class Access { ReadOnly, ReadWrite };
    SettingsFile(const QString &path, Access access) : m_path(path), m_access(access) {}

    bool hasKey(const QString &key);
    bool addKey(const QString &key);
    QStringList subKeys(const QString &key);

    std::optional<SettingsValue> value(const QString &key, const QString &name);
    QList<std::pair<QString, QString>> texts(const QString &key);
    /// A missing value is there from now on, as this default.
    SettingsValue valueOr(const QString &key, const QString &name, const SettingsValue &missing);
    /// Without a value it is deleted; false when there was none.
    bool setValue(const QString &key, const QString &name, const std::optional<SettingsValue> &value);

    /// False when the file cannot be written now; the changes are kept and tried again with the next save. Never waits
    /// for another program: the changes follow as soon as that lets go of the file, at the latest at the end.
    bool save();
    /// Saves when there is a reason, and nobody holds it back.
    void saveChanges();
    void holdBack();
    void letGo();
    /// For the end of the process: waits for another program, but not for good.
    void finish();

private:
    using Json = nlohmann::ordered_json; // keeps the order in which keys and values were first written
    using Change = std::function<void(Json &)>;

    const Json &current();
    bool write();
    void saveLater();
    void read();
    void setAside(const QByteArray &text);
    void change(const Change &change);
    QByteArray stamp() const;

    const QString m_path;
    const Access m_access;
    QRecursiveMutex m_mutex;
    Json m_content = Json::object();
    QByteArray m_stamp;
    std::vector<Change> m_unsaved;
    bool m_changed = false; // by more than defaults
    bool m_waits = false;   // for another program
    int m_holders = 0;
};

SettingsFile &userSettings();
SettingsFile &machineSettings(); // only read
