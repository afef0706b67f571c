#pragma once
#include "catalog/progress.h"
#include "platform/http.h"

#include <QElapsedTimer>
#include <QWidget>

class QLabel;
class QProgressBar;

/// The window of long work. It appears only when the work is not done at once; until then input waits. Cancel, Esc
/// and the close box only set `progress.cancelled`.
class qdProgressDialog : public QWidget
{
public:
    qdProgressDialog(QWidget *owner, const QString &text, int percent = 0);

    Progress progress;

    /// Never appears.
    void setSilent(bool silent) { m_silent = silent; }
    /// Does the work on another thread and waits for it; what it throws is thrown here.
    void run(const std::function<void()> &work);
    /// Appears now, and gives the function by which a transfer learns of Cancel.
    HttpProgress watchingTransfer();
    /// For work on the window's thread, between its steps; false after Cancel.
    bool goOn();

protected:
    void closeEvent(QCloseEvent *event) override;

    QLabel *m_detail;

private:
    void showState();

    QLabel *m_text;
    QProgressBar *m_bar;
    QElapsedTimer m_age;
    bool m_silent = false;
};

/// With a second line, which tells where the work is.
class qdProgressDialog2 : public qdProgressDialog
{
public:
    qdProgressDialog2(QWidget *owner, const QString &text, int percent = 0);
};
