#pragma once
// Lines that lie on each other or continue each other become one, as a draughtsman would have drawn them.

#include "HostUtil/wire/hiddenline/hiddenline.h"
#include "HostUtil/wire/hiddenline/work.h"

namespace hle
{

/// `slack` is the distance in the drawing that counts as none.
std::vector<HleLine> joined(const std::vector<HleLine> &lines, double slack, const Work &work);

} // namespace hle
