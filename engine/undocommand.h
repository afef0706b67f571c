#pragma once
// For the user's commands 元に戻す and やり直し, and for nothing else. Code that wants its own work back cancels its
// open record; a step that is closed belongs to the user.

/// Both give the number of steps done; an open record is ended first.
int Qmi_Undo(int steps);
int Qmi_Redo(int steps);
