/*
 * Keeps the one unit in which lengths are shown and converts millimetres for display. Changing it
 * makes the existing length fields show their values anew, while the stored millimetres stay as
 * they are.
 */
#include "controls/lengths.h"

#include "controls/numberedit.h"

#include <QApplication>

namespace
{

struct Unit {
    const char *name;
    double millimetres;
    int decimals;
};
// Indexed by LengthUnit, so the order must match its numbers.
constexpr Unit units[] = {{"mm", 1, 1}, {"cm", 10, 2}, {"m", 1000, 4}, {"inch", 25.4, 2}};
LengthUnit present = LengthUnit::Millimetre;

const Unit &unit() { return units[int(present)]; }

} // namespace

LengthUnit lengthUnit() { return present; }

void setLengthUnit(LengthUnit unit)
{
    // A number outside the table is ignored.
    if (int(unit) < 0 || int(unit) >= int(std::size(units)) || unit == present)
        return;
    present = unit;
    for (QWidget *widget : QApplication::allWidgets())
        if (auto *edit = qobject_cast<LengthEdit *>(widget))
            edit->showUnit();
}

QString unitName() { return QString::fromLatin1(unit().name); }

double millimetresPerUnit() { return unit().millimetres; }

int unitDecimals() { return unit().decimals; }

QString lengthText(double millimetres) { return numberText(millimetres / unit().millimetres, unit().decimals); }
