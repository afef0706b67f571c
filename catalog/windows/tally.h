#pragma once
// The tally of areas and parts. The floor-plan program has the data and writes the files; here the user chooses the
// folder and the encoding (setting "Sekisan" / "Code": 0 Shift-JIS, 1 UTF-8, 2 UTF-16), and waits.

class QWidget;

/// The message to the floor-plan program. Its content is the folder as stored text; an answer above 0 means done.
constexpr unsigned TallyRequest = 6024;

bool EstOut(QWidget *owner);
