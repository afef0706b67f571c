#pragma once
// A text field that holds only so many characters says so as soon as it leaves some out, in all programs. Lines get
// their limit as usual, by `QLineEdit::setMaxLength`.

#include <QObject>

class QPlainTextEdit;

/// For several lines of text. One that came with more can be shortened.
void limitText(QPlainTextEdit *field, int mostCharacters);

class FullFields : public QObject
{
public:
    /// For every widget, before it is shown.
    void follow(QWidget *widget);

private:
    void lineRejected();
};
