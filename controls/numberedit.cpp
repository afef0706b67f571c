/*
 * Turns typed text into a checked number and shows it in the field's unit. A field keeps its value
 * in base units; typed text counts only once check() has read it, on leaving the field, on Enter,
 * on the arrow keys or through checkNumbers(). take() then stores it, shows it anew and reports a
 * change.
 */
#include "controls/numberedit.h"

#include "controls/lengths.h"
#include "controls/typedtext.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLocale>
#include <QMessageBox>
#include <QPainter>
#include <QTabWidget>
#include <QTimer>
#include <cmath>

using namespace Qt::StringLiterals;

CheckedNumber checkedNumber(const QString &text, double present, double minimum, double maximum)
{
    QString plain = text.normalized(QString::NormalizationForm_KC).simplified();
    // Normalizing has already made full-width digits and signs plain; what is left are marks a
    // Japanese keyboard gives for minus, comma and point. Commas go as thousands separators, so
    // "１，２３４" becomes 1234.
    plain.replace(QChar(0x2212), u'-').replace(u'ー', u'-').replace(u'、', u',').replace(u'。', u'.').remove(u',');
    bool isNumber = false;
    const double number = QLocale::c().toDouble(plain, &isNumber);
    // The parser also accepts "inf" and "nan". More than 10 characters before the point, the sign
    // included, count as no number.
    if (!isNumber || !std::isfinite(number) || plain.section(u'.', 0, 0).size() > 10)
        return {present, CheckedNumber::NoNumber};
    if (number < minimum)
        return {minimum, CheckedNumber::TooSmall};
    if (number > maximum)
        return {maximum, CheckedNumber::TooLarge};
    return {number, CheckedNumber::Fits};
}

QString numberText(double value, int decimals)
{
    QString text = QString::number(value, 'f', decimals);
    // Rounding can leave a bare minus: -0.04 with one decimal would read "-0.0".
    if (text.startsWith(u'-') && text.toDouble() == 0)
        text.remove(0, 1);
    return text;
}

void showRangeWarning(QWidget *owner, double minimum, double maximum, const QString &name)
{
    const auto bound = [](double value) {
        // Seven decimals without the zeros at the end: 30000 stays "30000" and 12.5 stays "12.5".
        QString text = QString::number(value, 'f', 7);
        while (text.endsWith(u'0'))
            text.chop(1);
        return text.endsWith(u'.') ? text.chopped(1) : text;
    };
    const QString text = name.isEmpty() ? u"入力値は %1～%2 の範囲で指定してください"_s
                                        : name + u"の値は %1から%2 の間で指定してください"_s;
    QMessageBox::warning(owner, u"入力値範囲オーバー"_s, text.arg(bound(minimum), bound(maximum)));
}

namespace
{

// Climbs through all the tab widgets around the field, nested ones too, so that a warning never
// concerns a field on a hidden page.
void showPageOf(const QWidget &field)
{
    for (QWidget *outer = field.parentWidget(); outer; outer = outer->parentWidget())
        if (auto *pages = qobject_cast<QTabWidget *>(outer))
            for (int page = 0; page < pages->count(); ++page)
                if (pages->widget(page)->isAncestorOf(&field))
                    pages->setCurrentIndex(page);
}

} // namespace

NumberEdit::NumberEdit(QWidget *parent) : QLineEdit(parent)
{
    new TypedText(*this, [this] { return check(); });
    setAlignment(Qt::AlignRight);
    setInputMethodHints(Qt::ImhFormattedNumbersOnly);
    setMinimumWidth(90);
    showValue();
}

void NumberEdit::setValue(double value)
{
    m_value = value;
    showValue();
}

// Doesn't touch the present value; the range applies to what is typed or stepped afterwards.
void NumberEdit::setRange(double minimum, double maximum)
{
    m_minimum = minimum;
    m_maximum = maximum;
}

void NumberEdit::setDecimals(int decimals)
{
    m_decimals = decimals;
    showValue();
}

void NumberEdit::setUnitText(const QString &text)
{
    m_unitText = text;
    makeRoom();
}

void NumberEdit::makeRoom()
{
    // Reserves the right margin where paintEvent() draws the unit, so that the number doesn't run
    // under it.
    const int room = m_unitText.isEmpty() ? 0 : fontMetrics().horizontalAdvance(m_unitText) + 5;
    setTextMargins(0, 0, room, 0);
    update();
}

void NumberEdit::changeEvent(QEvent *event)
{
    QLineEdit::changeEvent(event);
    if (event->type() == QEvent::FontChange)
        makeRoom();
}

void NumberEdit::showValue()
{
    // A field that Tab has just selected stays so when a neighbour's value changes it: the next key replaces the text.
    const bool selected = hasSelectedText() && selectedText() == text();
    if (const QString shown = numberText(m_value / perUnit(), m_decimals); shown != text()) {
        setText(shown);
        if (selected)
            selectAll();
    }
    // Needed even when the text was already right, since only setText() clears the mark by itself.
    setModified(false);
}

void NumberEdit::take(double value)
{
    const bool changed = value != m_value;
    m_value = value;
    showValue();
    if (changed)
        emit valueEdited(value);
}

bool NumberEdit::check()
{
    // Unchanged text isn't read back, as it is rounded: 3640 mm reads 143.31 inch, which would
    // return as 3640.074. While the warning is open, further checks pass, so that it can't open
    // twice.
    if (!isModified() || m_warning)
        return true;
    const double unit = perUnit();
    // The bounds as they are shown: a user who types the very bound that the warning names must be right.
    const double low = m_minimum / unit, high = m_maximum / unit;
    // Half of the last decimal. A maximum of 100 mm is named as 3.9370079 inch, slightly too much;
    // with a slack of 0.005 it is accepted and then bounded to 100.
    const double slack = 0.5 * std::pow(10.0, -m_decimals);
    CheckedNumber number = checkedNumber(text(), m_value / unit, low - slack, high + slack);
    if (number.status != CheckedNumber::NoNumber)
        number.value = qBound(m_minimum, (m_decimals ? number.value : std::nearbyint(number.value)) * unit, m_maximum);
    else
        number.value = m_value;
    // A quiet field corrects the value without a warning and passes.
    if (m_quiet)
        number.status = CheckedNumber::Fits;
    if (number.status != CheckedNumber::Fits) {
        m_warning = true;
        showPageOf(*this);
        showRangeWarning(window(), low, high, m_nameInWarning);
        m_warning = false;
    }
    // Also after a warning: the field takes the nearest bound, or its old value if there was no
    // number.
    take(number.value);
    if (number.status != CheckedNumber::Fits) {
        setFocus();
        selectAll();
    }
    return number.status == CheckedNumber::Fits;
}

/// The check waits until it is known where the focus went.
void NumberEdit::focusOutEvent(QFocusEvent *event)
{
    QLineEdit::focusOutEvent(event);
    if (event->reason() == Qt::PopupFocusReason || event->reason() == Qt::ActiveWindowFocusReason)
        return;
    // If the field is destroyed first, the call is dropped. Going to a cancel button raises no
    // warning.
    QTimer::singleShot(0, this, [this] {
        if (window()->isVisible() && !hasFocus() && !TypedText::isCancel(window()->focusWidget()))
            check();
    });
}

void NumberEdit::keyPressEvent(QKeyEvent *event)
{
    const bool up = event->key() == Qt::Key_Up, down = event->key() == Qt::Key_Down;
    if ((up || down) && m_step > 0 && !isReadOnly()) {
        // Typed text is taken first and the step goes from there. A step counts in the shown unit:
        // 1 in centimetres adds 10 mm.
        if (check())
            take(qBound(m_minimum, m_value + (up ? m_step : -m_step) * perUnit(), m_maximum));
        selectAll();
        return;
    }
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) {
        if (!check()) // the dialog must not close
            return;
    }
    QLineEdit::keyPressEvent(event);
}

/// A word ends at the minus sign, which would stay in front of what the user types next.
void NumberEdit::mouseDoubleClickEvent(QMouseEvent *event)
{
    QLineEdit::mouseDoubleClickEvent(event);
    selectAll();
}

void NumberEdit::paintEvent(QPaintEvent *event)
{
    QLineEdit::paintEvent(event);
    if (m_unitText.isEmpty())
        return;
    QPainter painter(this);
    painter.setPen(palette().color(isEnabled() ? QPalette::Normal : QPalette::Disabled, QPalette::PlaceholderText));
    painter.drawText(rect().adjusted(0, 0, -7, 0), Qt::AlignRight | Qt::AlignVCenter, m_unitText);
}

// The base constructor can't reach this class's perUnit() yet, so the value is shown again here.
LengthEdit::LengthEdit(QWidget *parent) : NumberEdit(parent) { showUnit(); }

double LengthEdit::perUnit() const { return millimetresPerUnit(); }

void LengthEdit::showUnit()
{
    setDecimals(unitDecimals());
    setUnitText(unitName());
}

AngleEdit::AngleEdit(QWidget *parent) : NumberEdit(parent)
{
    setRange(-360, 360);
    setDecimals(1);
    setUnitText(u"°"_s);
}

bool checkNumbers(QWidget *window)
{
    // The focus chain is a ring that ends back at the window. The first field that fails stops the
    // search and has already taken the focus.
    for (QWidget *next = window->nextInFocusChain(); next && next != window; next = next->nextInFocusChain()) {
        auto *edit = qobject_cast<NumberEdit *>(next);
        if (edit && window->isAncestorOf(edit) && edit->isEnabled() && !edit->check())
            return false;
    }
    return true;
}
