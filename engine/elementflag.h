#pragma once

/// In the flags of `Qmi_SetWorkPartsID`, with the id -1: the part is a piece of the ready room that it came with, like
/// its ceiling. Its sister `FittingFlag` marks doors and windows.
constexpr int ElementFlag = 16;
