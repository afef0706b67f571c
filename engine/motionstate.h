#pragma once
// What moves at the moment: clock, running motions, walker.

struct MotionState {
};
