#pragma once
// Fields for numbers: plain ones, lengths in the user's unit and angles. Every dialog uses them.

#include <QLineEdit>

/// What a typed text means within a range.
struct CheckedNumber {
    enum Status { Fits = 0, TooSmall = -1, TooLarge = -2, NoNumber = -3 };
    double value = 0; ///< the number, the bound that it crossed, or the present value when there is no number
    Status status = Fits;
};
/// Full-width digits and separators of thousands are read too. Texts with more than ten characters before the
/// decimal point are no numbers.
CheckedNumber checkedNumber(const QString &text, double present, double minimum, double maximum);
QString numberText(double value, int decimals);
/// The warning "入力値範囲オーバー" with the two bounds, and the name of the value where there is one.
void showRangeWarning(QWidget *owner, double minimum, double maximum, const QString &name = {});

/// A number with a range and a fixed number of decimals. When the user leaves the field, turns to anything else in the
/// program or presses Enter, a wrong text brings the range warning and the nearest bound, or the former value where
/// there is no number.
/// A value that the user doesn't touch stays exactly as it was set, however many decimals are shown.
class NumberEdit : public QLineEdit
{
    Q_OBJECT
public:
    explicit NumberEdit(QWidget *parent = nullptr);

    double value() const { return m_value; }
    void setValue(double value); ///< raises no signal
    void setRange(double minimum, double maximum);
    double minimum() const { return m_minimum; }
    double maximum() const { return m_maximum; }
    void setDecimals(int decimals);
    void setStep(double step) { m_step = step; } ///< of the keys Up and Down; 0: they do nothing
    void setUnitText(const QString &text);       ///< stands behind the number
    void setNameInWarning(const QString &name) { m_nameInWarning = name; }
    void setQuiet() { m_quiet = true; } ///< a wrong text is corrected without a warning

    /// Takes the text as value. False after a warning: a dialog's OK then stops at this field.
    bool check();

signals:
    void valueEdited(double value); ///< the user changed the value

protected:
    virtual double perUnit() const { return 1; } ///< of one shown unit
    void showValue();
    void focusOutEvent(QFocusEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void changeEvent(QEvent *event) override;

private:
    void take(double value);
    void makeRoom();

    double m_value = 0, m_minimum = -1e10, m_maximum = 1e10, m_step = 1;
    int m_decimals = 0;
    QString m_unitText, m_nameInWarning;
    bool m_warning = false, m_quiet = false;
};

/// A length: value and range are millimetres, the text is in the user's unit.
class LengthEdit : public NumberEdit
{
    Q_OBJECT
public:
    explicit LengthEdit(QWidget *parent = nullptr);
    void showUnit(); ///< after the user's unit has changed

protected:
    double perUnit() const override;
};

/// An angle in degrees, from -360 to 360 unless told otherwise.
class AngleEdit : public NumberEdit
{
    Q_OBJECT
public:
    explicit AngleEdit(QWidget *parent = nullptr);
};

/// Checks all enabled number fields of a window in their order, also those on other pages. False when one of them gave
/// a warning; its page is shown then, and it has the focus.
bool checkNumbers(QWidget *window);
