#pragma once
// The window that shows how far a hidden-line computation is, and lets the user cancel it. It lives on the window's
// thread, where each report keeps it and all other windows alive; the work is done on other threads.

#include <memory>

class CProgressThreadDlg;
/// Closes when the last copy ends.
using ProgressWindow = std::shared_ptr<CProgressThreadDlg>;

/// Makes the window without showing it. False in a program without windows.
bool BeginProgressThreadVB(ProgressWindow &window);
/// It is modal.
bool ShowProgressThreadVB(const ProgressWindow &window);
void EndProgressThreadVB(ProgressWindow &window);
/// Shows the progress and handles the waiting events, of the user's only those for this window. False: stop.
bool QMWireCallBackVB(const ProgressWindow &window, int done, int total);
