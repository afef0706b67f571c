#pragma once
// Controls that are bound to plain values. What the user enters goes into its value, and then every control shows
// its value anew: a rule between two values is written once, in the setter, and needs no wiring.
//
//     addRow(grid, u"分割数"_s, fields.count(cylinder.divisions, 3, 80));

#include "controls/numberedit.h"

#include <functional>

class QCheckBox;
class QComboBox;
class QGridLayout;
class QGroupBox;
class QRadioButton;

/// The bound values and the set must live as long as the controls.
class FieldSet
{
public:
    static constexpr double LongestLength = 1e10;
    template <class T> using Get = std::function<T()>;
    template <class T> using Set = std::function<void(T)>;

    /// Runs with every showing: for ranges, enabling and pictures.
    void onShow(std::function<void()> show) { m_shows.push_back(std::move(show)); }
    /// A text that the user is still typing stays, unless `dropTyping` is set.
    void show(bool dropTyping = false);

    NumberEdit *number(NumberEdit *edit, Get<double> get, Set<double> set);
    NumberEdit *length(double &value, double minimum = -LongestLength, double maximum = LongestLength);
    NumberEdit *angle(Get<double> get, Set<double> set);
    NumberEdit *count(int &value, int minimum, int maximum);
    /// A fraction in percent, as a field with a slider.
    QWidget *percent(double &fraction);

    QCheckBox *check(const QString &caption, bool &value, std::function<void()> then = {});
    QComboBox *list(const QStringList &entries, Get<int> get, Set<int> set);
    QList<QRadioButton *> options(const QStringList &captions, Get<int> get, Set<int> set);
    /// Two options side by side.
    QWidget *either(const QString &no, const QString &yes, Get<bool> get, Set<bool> set);
    QWidget *either(const QString &no, const QString &yes, bool &value);

private:
    std::vector<std::function<void()>> m_shows;
    std::vector<NumberEdit *> m_numbers;
};

/// The smallest length above 0 that the user's unit shows.
double smallestLength();

/// A grid of captions and fields, and the titled frame around one.
QGridLayout *fieldGrid();
QGroupBox *framed(const QString &title, QLayout *content);
/// Below what the grid holds. The caption turns grey with its field.
void addRow(QGridLayout *grid, const QString &caption, QWidget *field);
/// The captions of all such rows in the window get these keys, one after another.
void giveAccessKeys(QWidget &window, QStringView keys);
