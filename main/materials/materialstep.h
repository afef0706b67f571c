#pragma once
// What surrounds a material dialog: its main mode, its step of undo, and fresh pictures at the end.

#include "main/core/undoinfo.h"
#include "main/foundation/modes.h"

class QDialog;

class MaterialStep
{
public:
    MaterialStep(UndoType type, const QString &caption);
    ~MaterialStep();

    /// Shows the dialog beside the perspective; true after OK.
    bool run(QDialog &dialog);
    void keep();

private:
    const MainMode m_former = g_MainMode;
    UndoRecord m_record;
};
