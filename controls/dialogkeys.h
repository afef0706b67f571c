#pragma once
// What the keys do in every dialog, the same on all desktops.

#include <QObject>

/// Enter presses the default button, also where the desktop would tick a check box or open a list that has the focus.
/// Tab comes to all fields, and among several options to the chosen one. A notice, which has no fields, begins at its
/// button. A click beside a dialog that blocks what lies there leaves it the keys.
class DialogKeys : public QObject
{
public:
    DialogKeys();

    /// For every widget, before it is shown.
    void follow(QWidget *widget);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
};
