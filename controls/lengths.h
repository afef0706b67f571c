#pragma once
// Lengths as the user reads and types them. Everything else in the program counts in millimetres.

#include <QString>

/// The user's unit, the same for all windows. The numbers are those of the stored setting.
enum class LengthUnit { Millimetre = 0, Centimetre = 1, Metre = 2, Inch = 3 };

LengthUnit lengthUnit();
/// All length fields on the screen show their values anew.
void setLengthUnit(LengthUnit unit);

QString unitName();                     ///< mm, cm, m, inch
double millimetresPerUnit();            ///< 1, 10, 1000, 25.4
int unitDecimals();                     ///< 1, 2, 4, 2 decimals, so that 0.1 mm can be told apart
QString lengthText(double millimetres); ///< the number alone, without the unit's name
