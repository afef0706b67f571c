#include "main/foundation/events.h"

ProgramEvents &events()
{
    static ProgramEvents theEvents;
    return theEvents;
}

void RX_MAIN::RedrawAllPanes() { emit events().redraw(0b1111); }
void RX_MAIN::RedrawPanesNoPers() { emit events().redraw(0b0111); }
void RX_MAIN::RedrawPane(int pane) { emit events().redraw(1 << pane); }
void RX_MAIN::CloseAllToolWindows() { emit events().closeToolWindows(false); }
