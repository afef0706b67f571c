#pragma once
// What happens in the program as a whole. An area tells it here and needs no knowledge of who listens; an area that
// listens connects once, with its commands:
//
//     QObject::connect(&events(), &ProgramEvents::documentReplaced, &window, [] { … });

#include "main/foundation/modes.h"

#include <QObject>
#include <QPointF>

class ProgramEvents : public QObject
{
    Q_OBJECT
signals:
    /// The end of `Mai_Initialize`: the scene is empty and the settings are in force; a file may be loaded next.
    void sceneInitialized();
    /// Another design, new or opened, has taken the place of the former one; no index of that one counts any more.
    void documentReplaced();
    /// The design is about to be written: what an area keeps beside the scene goes into it now.
    void documentSaving();
    /// Parts came, went or were renamed, or undo and redo put back anything at all: lists are filled anew.
    void sceneChanged();
    /// A pasted or imported part has come into the scene; the record of that step is still open.
    void partAdded(int part);
    /// A step was recorded, undone or redone, or the history was emptied.
    void historyChanged();
    /// `EditSelection` has changed.
    void selectionChanged();
    /// The selected object was moved, turned or sized in a pane: its open dialog shows the new values.
    void placementChanged();
    /// The end of `RX_UICTL::ChangeMode`, also when the mode stays the same.
    void modeChanged(MainMode former);
    /// The camera has moved, or centre or scale of the orthographic panes have changed.
    void viewChanged();
    /// Values of the settings dialog have changed: whoever keeps one reads it again.
    void settingsChanged();
    /// The current level or the placement layer is another one.
    void layerChanged();
    /// The elevations have other names: `g_DirectionMode` or the north direction has changed.
    void namingChanged();
    /// The size of the current texture can be chosen now, or no longer.
    void tileModeChanged(bool on);
    /// The program ends: whoever keeps settings stores them now.
    void ending();

    /// Every open tool window closes as by its cancel button; with `editorsOnly` those without a mode of their own
    /// stay.
    void closeToolWindows(bool editorsOnly);
    /// Inputs that take several clicks in a pane end: two-point viewpoint, section, measuring, drawing a shape.
    void cancelViewInputModes();
    /// A right click in a pane that no tool took and that moved no view; the position is in pane pixels.
    void contextMenuAsked(int pane, QPointF position);
    /// The properties of the selected shape are wanted.
    void shapePropertiesAsked();
    /// The panes whose bits are set show the scene as it is now.
    void redraw(int panes);
};

ProgramEvents &events();

namespace RX_MAIN
{
// A redraw only asks for a picture: any number of them before the next paint cost one drawing.
void RedrawAllPanes();
void RedrawPanesNoPers();
void RedrawPane(int pane);
void CloseAllToolWindows();
} // namespace RX_MAIN
