#pragma once
#include "catalog/progress.h"
#include "controls/progressbox.h"
#include "platform/http.h"

/// Shows what the catalogue's work tells `progress`, and tells it of Cancel.
class qdProgressDialog : public ProgressBox
{
public:
    qdProgressDialog(QWidget *owner, const QString &text, int percent = 0);

    Progress progress;

    /// Does the work on another thread and waits for it; what it throws is thrown here.
    void run(const std::function<void()> &work);
    /// Appears now, and gives the function by which a transfer learns of Cancel.
    HttpProgress watchingTransfer();
    /// For work on the window's thread, between its steps; false after Cancel.
    bool goOn();

protected:
    bool m_detailed = false;

private:
    void showState();
};

/// With a second line, which tells where the work is.
class qdProgressDialog2 : public qdProgressDialog
{
public:
    qdProgressDialog2(QWidget *owner, const QString &text, int percent = 0);
};
