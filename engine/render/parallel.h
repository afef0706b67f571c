#pragma once
// Loops over all processor cores.

// Qt's word `emit` is a function's name there.
#pragma push_macro("emit")
#undef emit
#include <tbb/blocked_range2d.h>
#include <tbb/parallel_for.h>
#pragma pop_macro("emit")
