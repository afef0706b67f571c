#pragma once
// The selection and the three pointers into the tree, which are no part of the scene.

struct SelectionState {
};
