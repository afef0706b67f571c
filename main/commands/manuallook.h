#pragma once
// How a manual is set: air, headings, keys, menu names, tables and pictures, all in measures of the text's own font.
//
// In the Markdown files
// - `Esc` in backquotes is a key,
// - ［ファイル］ is what stands on a menu or button,
// - ![caption](pictures/floor.png) alone in its paragraph is a picture of the program, with twice as many pixels as
//   it takes in the text,
// - ![name](button:edit/select) is a button's picture within a line, by the name that `Pictures` knows.

#include <QTextDocument>

/// For a document that was just read from Markdown.
void setManual(QTextDocument &text, const QPalette &colours);

/// The width of one Japanese letter.
double letterWidth(const QFont &font);
