#pragma once
// Waits for another program. The window is painted but takes no input; a wait that lasts shows a notice.

#include <QEventLoop>

class QDialog;
class QWidget;

class WaitForm
{
public:
    explicit WaitForm(QWidget &owner) : m_owner(owner) {}

    /// True when `end` was called; false when the time is up or the user has pressed Esc. With a time limit
    /// (above 0) nothing is shown.
    bool WaitForEvent(int milliseconds);
    void end();
    bool isOver() const { return m_over; }

private:
    void waitUnseen(int milliseconds);

    QWidget &m_owner;
    QEventLoop m_loop;
    QDialog *m_notice = nullptr;
    bool m_over = false;
};
