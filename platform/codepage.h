#pragma once
// Code page 932, the 8-bit Japanese text of file formats and of streams between programs.

#include <QByteArray>
#include <QString>

/// Text in code page 932. Characters that it lacks become a near one or "?"; `complete` is true when there were none.
QByteArray toCp932(const QString &text, bool *complete = nullptr);
QString fromCp932(const QByteArray &bytes);

/// For addresses of Japanese web pages that expect it.
QByteArray toEucJp(const QString &text);

/// As files store texts: code page 932, or UTF-8 behind EF BB BF when the text holds characters that it lacks.
QByteArray toStoredText(const QString &text);
QString fromStoredText(const QByteArray &bytes);
