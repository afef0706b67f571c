#pragma once
// A page of the settings dialog, made of rows that each show one stored value and know how to store it again.

#include "platform/setting.h"

#include <QWidget>
#include <functional>

class NumberEdit;
class QCheckBox;
class QComboBox;
class QFormLayout;
class QVBoxLayout;

/// A row that the user leaves alone stores nothing, so a value
/// that it cannot show stays as it is. Each row's widget has the name of its value.
class SettingsPage : public QWidget
{
public:
    SettingsPage();

    /// The following rows stand in a frame with this title.
    void group(const QString &title);

    /// `on` and `off` are the stored numbers.
    QCheckBox *check(const NumberSetting &setting, const QString &caption, int on = 1, int off = 0);
    QComboBox *choice(const NumberSetting &setting, const QString &caption,
                      const QList<std::pair<int, QString>> &values);
    NumberEdit *number(const NumberSetting &setting, const QString &caption, int least, int most, const QString &unit);
    /// A length or an angle, stored as text.
    NumberEdit *decimal(const TextSetting &setting, const QString &caption, NumberEdit *field, double present,
                        double least, double most);
    QWidget *slider(const NumberSetting &setting, const QString &caption, int most);
    void folders(const QString &name, const QStringList &present, int most,
                 std::function<void(const QStringList &)> store);

    /// For what is not one stored number. Without a caption the widget takes the whole row.
    void row(const QString &caption, QWidget *field, std::function<void()> store);
    void note(const QString &text);
    /// The rows are grey while the box is off.
    void dependOn(QCheckBox *box, const QList<QWidget *> &fields);

    /// The fields of all frames begin in one column.
    void alignFields();

    /// Runs after the rows above it have stored their values.
    void whenStored(std::function<void()> work) { m_stores.push_back(std::move(work)); }
    void store() const;

private:
    void bind(const auto &setting, const QString &caption, QWidget *field, auto value);

    QVBoxLayout *m_column;
    QFormLayout *m_form = nullptr;
    std::vector<std::function<void()>> m_stores;
};
