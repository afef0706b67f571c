#pragma once
// The size of text that the user chose for the whole desktop.

/// How many times the usual size that is, for a font of so many points and GNOME's factor for text. Sizes that desktops
/// have by themselves give 1.
double textScale(double points, double factor = 1);

/// Draws all windows larger where the user asked for large text, also when that changes. Text and the windows that hold
/// it grow together, as they do by themselves on X11 where the desktop asks for it by its dots per inch; so a size in
/// pixels holds its text everywhere. Call it before the first window.
void followTextScale();

/// Draws all windows so many times their usual size. The screen then has fewer pixels for them.
void scaleWindows(double scale);
