#pragma once
// The user's commands 元に戻す and やり直し. Nothing else may take back a step that is closed: what code does on trial,
// it does within an `UndoRecord`.

/// What is selected stays so while it is there. False when there is no such step.
bool undoSteps(int steps = 1);
bool redoSteps(int steps = 1);
