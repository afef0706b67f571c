#pragma once
// Lengths as the user reads and types them. Everything else in the program counts in millimetres.

#include <QString>

/// The unit's sign as it stands behind a number: mm, cm, m, inch.
QString unitName(int unit);
