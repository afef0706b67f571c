#pragma once
// Waiting. For another program: the window is painted but takes no input, and a wait that lasts shows a notice.
// For this program's own work: a notice stands from `show` on.

#include <QEventLoop>
#include <memory>

class QDialog;
class QWidget;

class WaitForm
{
public:
    explicit WaitForm(QWidget &owner);
    ~WaitForm();

    /// True when `end` was called; false when the time is up or the user has pressed Esc. With a time limit
    /// (above 0) nothing is shown.
    bool WaitForEvent(int milliseconds);
    void end();
    bool isOver() const { return m_over; }

    /// In the place of the text that says that a file is being read.
    void SetLabel(const QString &text) { m_label = text; }
    /// Returns when the notice is on the screen. It stays while the caller works, until `end` or the form's own end.
    void show();
    /// Shows it until `end` is called (true) or the time is up (false).
    bool Execute(int milliseconds);

private:
    void waitUnseen(int milliseconds);

    QWidget &m_owner;
    QEventLoop m_loop;
    QString m_label;
    std::unique_ptr<QDialog> m_notice;
    bool m_over = false;
};
