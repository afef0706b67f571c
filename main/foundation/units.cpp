#include "main/foundation/units.h"

QString unitName(int unit)
{
    switch (unit) {
    case 1:
        return QStringLiteral("cm");
    case 2:
        return QStringLiteral("m");
    case 3:
        return QStringLiteral("inch");
    default:
        return QStringLiteral("mm");
    }
}
