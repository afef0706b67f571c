#pragma once
// What is being typed into a field is taken before anyone else in the program gets a press, a key or a shortcut. Not
// every press takes the focus away, and one that does may show another object in the fields before the program hears of
// it: so nobody who shows another object or page in the same fields need think of what was typed.
// Ctrl+Z takes back the typing until the text is taken, and then what that has done.

#include <QLineEdit>
#include <functional>

class TypedText : public QObject
{
public:
    /// `take` gives false after a warning; then nobody gets the press.
    TypedText(QLineEdit &field, std::function<bool()> take);
    /// The field ends its editing, as it does when it is left.
    explicit TypedText(QLineEdit &field);

    /// Somebody who cancels is not to be bothered.
    static bool isCancel(const QWidget *widget);

private:
    bool eventFilter(QObject *watched, QEvent *event) override;
    bool isLeftBy(const QWidget *target, bool press) const;

    QLineEdit &m_field;
    const std::function<bool()> m_take;
};
