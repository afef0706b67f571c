#pragma once
// Settings of an engine that outlive its scenes.

struct SessionState {
};
