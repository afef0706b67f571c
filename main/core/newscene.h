#pragma once
// The empty scene with which every document begins.

/// An empty scene without name, history or selection, with all settings in force. Whoever makes a document of it
/// tells `documentReplaced` when that is complete.
void Mai_Initialize();
