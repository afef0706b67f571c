#pragma once
#include "main/foundation/modes.h"

/// Whether the main mode is one of these.
template <class... Modes> bool inMode(Modes... modes) { return ((g_MainMode == modes) || ...); }
