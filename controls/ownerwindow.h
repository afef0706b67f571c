#pragma once
#include <memory>

class QDialog;
class QWindow;

/// Keeps a small program's dialog above the design program's window, which names itself in DOMIVA_OWNER_WINDOW; else it
/// would get lost behind it. Keep the result as long as the dialog.
std::unique_ptr<QWindow> stayAboveOwner(QDialog &dialog);
