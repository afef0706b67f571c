/*
 * Tells the user by a tooltip at the field when text was left out. limitText() trims the text
 * itself after a change, while FullFields listens for input that a QLineEdit has already refused.
 */
#include "controls/fullfields.h"

#include <QLineEdit>
#include <QPlainTextEdit>
#include <QToolTip>

using namespace Qt::StringLiterals;

static void tellFull(QWidget *field, QPoint at, int most)
{
    constexpr int Shown = 5000; // ms
    QToolTip::showText(field->mapToGlobal(at), u"ここに入力できるのは%1文字までです"_s.arg(most), field, {}, Shown);
}

void limitText(QPlainTextEdit *field, int mostCharacters)
{
    // Text that came too long sets its own limit until it shrinks: with a limit of 100 and 120
    // characters present, 120 may stay, but once cut to 110, no more than 110 are taken.
    const auto cut = [=, taken = field->toPlainText().size()]() mutable {
        const QString text = field->toPlainText();
        const int excess = int(text.size() - std::max<qsizetype>(mostCharacters, taken));
        if (excess <= 0)
            taken = text.size();
        if (excess <= 0 || field->document()->isRedoAvailable()) // undo passes through the longer text
            return;
        QTextCursor cursor = field->textCursor(); // behind what was typed or pasted
        const int from = std::max(cursor.position() - excess, 0);
        // Starting at the second half of a surrogate pair would leave half a character, so the cut
        // begins one earlier.
        cursor.setPosition(from > 0 && text[from].isLowSurrogate() ? from - 1 : from, QTextCursor::KeepAnchor);
        cursor.removeSelectedText();
        tellFull(field, field->cursorRect().bottomLeft(), mostCharacters);
    };
    QObject::connect(field, &QPlainTextEdit::textChanged, field, cut);
}

void FullFields::follow(QWidget *widget)
{
    if (auto *field = qobject_cast<QLineEdit *>(widget))
        connect(field, &QLineEdit::inputRejected, this, &FullFields::lineRejected, Qt::UniqueConnection);
}

void FullFields::lineRejected()
{
    auto *field = qobject_cast<QLineEdit *>(sender());
    if (field && field->text().size() >= field->maxLength()) // else a validator refused it
        tellFull(field, {0, field->height() / 2}, field->maxLength());
}
