#pragma once
// How the scene is shown: settings that no undo step touches.

struct ViewState {
};
