#include "engine/render/shownscene.h"

#include "engine/state.h"
#include "engine/views/panes.h"

std::shared_ptr<const RayScene> currentRays()
{
    Engine::State &s = state();
    ScenePose pose;
    pose.root = s.selection.currentPart;
    pose.depth = s.view.drawDepth;
    pose.poses = currentPoses();
    if (s.view.drawTypesOn)
        pose.drawTypes = s.view.drawTypes;
    return s.draw.rays = makeRayScene(s.scene, pose, s.draw.rays);
}

quint32 paneMask(int pane)
{
    const quint32 groups = quint32(Qmi_GetDrawOption(GroupsOfPane0 + pane)) >> 24 | NoGroup;
    return groups | ShownParts | (state().selection.hiddenLevels != 2 ? quint32(HiddenLevels) : 0);
}
