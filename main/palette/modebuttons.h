#pragma once
// The buttons of the palette that enter and leave a main mode.

#include "main/foundation/modes.h"

class QAbstractButton;

/// The button is down as long as the mode lasts, and grey while another one does not allow it.
void followMode(QAbstractButton &button, MainMode mode);
