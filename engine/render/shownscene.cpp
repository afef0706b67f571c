#include "engine/render/shownscene.h"

#include "engine/state.h"

quint32 paneMask(int pane)
{
    const quint32 groups = groupMask(Qmi_GetDrawOption(17 + pane));
    return groups | ShownParts | (state().selection.hiddenLevels != 2 ? quint32(HiddenLevels) : 0);
}
