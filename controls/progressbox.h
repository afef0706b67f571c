#pragma once
// The window of long work: a text, a bar and a cancel button. It appears only when the work is not done at once; until
// then input waits.
//
//     ProgressBox box(owner, title, text);
//     box.run([&] { … }, [&] { box.setPercent(done); });

#include <QElapsedTimer>
#include <QWidget>
#include <functional>

class QLabel;
class QProgressBar;
class QPushButton;

class ProgressBox : public QWidget
{
public:
    ProgressBox(QWidget *owner, const QString &title, const QString &text);

    void setText(const QString &text);
    /// A second line, which tells where the work is; it is there from the first call on.
    void setDetail(const QString &detail);
    /// Negative: unknown.
    void setPercent(int percent);
    /// Never appears.
    void setSilent(bool silent) { m_silent = silent; }
    bool isSilent() const { return m_silent; }

    /// By the button, Esc or the close box. The window then says so, and stays until the work has ended.
    bool isCancelled() const { return m_cancelled; }
    std::function<void()> onCancel;

    void appear();
    /// For work on the window's thread, between its steps: keeps the windows alive. False after Cancel.
    bool goOn();
    /// Does the work on another thread and waits for it; what it throws is thrown here. `look` is called meanwhile,
    /// on the window's thread.
    void run(const std::function<void()> &work, const std::function<void()> &look);

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    void cancel();

    QLabel *m_text, *m_detail;
    QProgressBar *m_bar;
    QPushButton *m_cancel;
    QElapsedTimer m_age;
    bool m_silent = false, m_cancelled = false;
};
