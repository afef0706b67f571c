#pragma once
// The property dialog of a shape, and the lock of shapes.
//
// The dialog is modeless. From its opening to OK or cancel the main mode is ModeShapeDialog and one undo record is
// open; whoever moves the shape meanwhile does so inside that record and tells `events().placementChanged`.

class QDialog;

/// For the selected shape; nothing happens without one. A dialog that is open already comes to the front.
void openShapeDialog();
/// Null while none is open.
QDialog *shapeDialog();

namespace MDL_MAIN
{
/// Locked: the shape has no handles at all.
bool IsShapeHandleAllOffFor(int model, int shape);
// These two mean the selected shape.
bool IsShapeHandleAllOff();
void SetShapeHandleSwitch(bool lock);
} // namespace MDL_MAIN
