#pragma once
// Draw areas and everything that is kept for drawing and picking.

struct DrawState {
};
