// What is shown, which level the views show, and where new parts go.

#include "engine/core/state.h"
#include "engine/scene.h"

using namespace engine;

namespace
{
PartSwitches switchesOf(int part)
{
    // A part may have no record of switches; it then reads as the defaults, and the first setter
    // stores a full record.
    const PartSwitches *switches = scene().switches.get(part);
    return switches ? *switches : PartSwitches{};
}
} // namespace

int Qmi_GetPartsDisp(int part, int &display)
{
    if (!scene().parts.get(part))
        return -1;
    display = switchesOf(part).display;
    return 0;
}

int Qmi_SetPartsDisp(int part, int display)
{
    // The pair -1 and -1 names no part: it empties the list of what sensors have shown and leaves
    // the parts' own switches alone.
    if (part == -1 && display == -1) {
        state().motion.shownBySensors.clear();
        return 0;
    }
    if (!scene().parts.get(part) || display < 0 || display > 2)
        return -1;
    // The whole record is written back, so it has to start from the present one or the locks would
    // be lost.
    PartSwitches switches = switchesOf(part);
    switches.display = display;
    state().history.setSwitches(part, switches);
    return 0;
}

int Qmi_GetPartsDispMode() { return state().selection.hiddenLevels; }

int Qmi_SetPartsDispMode(int mode)
{
    if (mode < HiddenLevelsDrawn || mode > HiddenLevelsLeftOut)
        return -1;
    state().selection.hiddenLevels = mode;
    return 0;
}

void Qmi_SetPerspectiveWhole(bool whole) { state().selection.perspectiveWhole = whole; }
int Qmi_GetPartsDispModeIn(int pane) { return state().selection.hiddenLevelsIn(pane); }

int Qmi_SetCurrentDispMode(int mode)
{
    if (mode < HiddenLevelsDrawn || mode > HiddenLevelsLeftOut)
        return -1;
    // Kept apart from the mode that Qmi_SetPartsDispMode sets, so Qmi_GetPartsDispMode does not
    // report a change made here.
    state().selection.hiddenLevelsSeen = mode;
    return 0;
}

int Qmi_GetPartsVisibleGroup(int part)
{
    const PartData *value = scene().parts.get(part);
    return value ? value->visibleGroup : -1;
}

int Qmi_SetPartsVisibleGroup(int part, int group)
{
    return editPart(part, [&](PartData &value) { value.visibleGroup = group; });
}

bool Qmi_GetPartsLayerDispSW(int part)
{
    const PartData *value = scene().parts.get(part);
    return value && value->layer;
}

int Qmi_SetPartsLayerDispSW(int part, bool listed)
{
    return editPart(part, [&](PartData &value) { value.layer = listed; });
}

int Qmi_SetCurrentParts(int part)
{
    if (!scene().parts.get(part))
        return -2;
    // The exchange stores the new part and hands back the former one in a single step: 1 means it
    // was current already, 0 that the level changed, and -2 above that there is no such part.
    return std::exchange(state().selection.currentPart, part) == part ? 1 : 0;
}

int Qmi_SetAllocateLayer(int part)
{
    // -1 is let through without a lookup, so the setting can be put back to no part.
    if (part != -1 && !scene().parts.get(part))
        return -1;
    state().selection.placementLayer = part;
    return 0;
}

// --- Handle switches kept with a part

int Qmi_GetPartsHandleControlSW(int part, int &move, int &rotate, int &scale)
{
    // The three outputs are left untouched when the part does not exist.
    if (!scene().parts.get(part))
        return -1;
    const PartSwitches switches = switchesOf(part);
    move = switches.locks[0];
    rotate = switches.locks[1];
    scale = switches.locks[2];
    return 0;
}

int Qmi_SetPartsHandleControlSW(int part, int move, int rotate, int scale)
{
    if (!scene().parts.get(part))
        return -1;
    PartSwitches switches = switchesOf(part);
    // Only the lowest three bits of each lock are kept: 9 becomes 1, and -1 becomes 7. The display
    // value in the same record stays as it was.
    switches.locks[0] = move & 7;
    switches.locks[1] = rotate & 7;
    switches.locks[2] = scale & 7;
    state().history.setSwitches(part, switches);
    return 0;
}
