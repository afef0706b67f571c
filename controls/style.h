#pragma once
// The look that all programs of the suite share.

class QApplication;

/// Sets the font, the colours and the style of all windows. Call it once, before the first window.
void applyStyle(QApplication &application);
