#pragma once
// The look that all programs of the suite share: light and calm, with one accent colour.

class QApplication;
class QFont;

/// Sets font, colours, style and icons of all windows, and Japanese for Qt's own texts.
/// Call it once, before the first window.
void applyStyle(QApplication &application);

/// For lists whose columns line up. It has the Japanese letters itself: with borrowed ones, blanks differ from line to
/// line.
QFont fixedPitchFont();
