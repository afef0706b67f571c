#pragma once
// The look that all programs of the suite share: light and calm, with one accent colour.

class QApplication;

/// Sets font, colours, style and icons of all windows, and Japanese for Qt's own texts.
/// Call it once, before the first window.
void applyStyle(QApplication &application);
