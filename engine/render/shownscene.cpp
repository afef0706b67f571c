/*
 * Makes the ray scenes that panes, walkers and whole levels need, and keeps the last ones in the
 * state of the engine to build on. raysOf() gives the scene of a level, and withoutParts() derives
 * from it a variant with the lists of a LeftOut. The setters store such a list and discard the
 * variant, which is built again at the next request.
 */
#include "engine/render/shownscene.h"

#include "engine/core/state.h"
#include "engine/motion.h"
#include "engine/panelook.h"
#include "engine/views/panes.h"

using namespace engine;

static std::function<ModelsAsBuilt()> ruleOfBuilding;

void Qmi_SetRuleOfBuilding(std::function<ModelsAsBuilt()> rule) { ruleOfBuilding = std::move(rule); }

ModelsAsBuilt engine::modelsAsBuilt() { return ruleOfBuilding ? ruleOfBuilding() : ModelsAsBuilt(); }

static std::shared_ptr<const RayScene> raysOf(int level)
{
    Engine::State &s = state();
    ScenePose pose;
    pose.root = level;
    pose.depth = s.view.drawDepth;
    pose.poses = currentPoses();
    if (s.view.drawTypesOn)
        pose.drawTypes = s.view.drawTypes;
    // The rule runs again when parts, switches or models have changed. If just poses or the depth
    // differ, its last answer is taken over.
    const std::shared_ptr<const RayScene> &last = s.draw.rays; // a pick takes less time than the rule
    const bool isSame = last && last->source.parts.isSame(s.scene.parts) &&
                        last->source.switches.isSame(s.scene.switches) && last->source.models.isSame(s.scene.models);
    pose.asBuilt = isSame ? last->pose.asBuilt : modelsAsBuilt();
    return s.draw.rays = makeRayScene(s.scene, pose, s.draw.rays);
}

static std::shared_ptr<const RayScene> withoutParts(const std::shared_ptr<const RayScene> &whole, LeftOut &leftOut,
                                                    bool lifted)
{
    if (leftOut.parts.empty() && leftOut.levels.empty() && leftOut.kept.empty())
        return whole;
    // Exchanged ahead of the condition below, where a change of `lifted` would skip it and leave
    // the old scene noted.
    const bool same = std::exchange(leftOut.whole, whole) == whole;
    if (std::exchange(leftOut.lifted, lifted) != lifted || !same) {
        ScenePose pose = whole->pose;
        pose.lifted = leftOut.levels;
        pose.kept = leftOut.kept;
        // The parts either join the lifted levels or are marked as not shown in this copy of the
        // pose; the pose of `whole` stays as it was.
        if (lifted)
            pose.lifted.insert(pose.lifted.end(), leftOut.parts.begin(), leftOut.parts.end());
        else
            for (const int part : leftOut.parts)
                pose.poses.shown[part] = false;
        leftOut.rest = makeRayScene(scene(), pose, whole);
    }
    return leftOut.rest;
}

std::shared_ptr<const RayScene> engine::currentRays() { return raysOf(state().selection.currentPart); }

std::shared_ptr<const RayScene> engine::paneRays(int pane)
{
    return paneRays(pane, state().selection.currentPart, state().selection.hiddenLevelsIn(pane));
}

std::shared_ptr<const RayScene> engine::paneRays(int pane, int level, int hiddenLevels)
{
    // What is taken off together with the roofs keeps its shadow as they do.
    return withoutParts(raysOf(level), state().draw.leftOut[pane],
                        pane == PanePerspective && hiddenLevels == HiddenLevelsLeftOut);
}

std::shared_ptr<const RayScene> engine::wholeRays(int level)
{
    const auto shown = raysOf(level);
    const ScenePose whole{.root = level, .poses = shown->pose.poses, .asBuilt = shown->pose.asBuilt};
    std::shared_ptr<const RayScene> &known = state().draw.wholeRays;
    // If the level is already shown whole, the second scene is let go and the shown one serves.
    // Otherwise the former whole scene is the base for the new one, or the shown one at first.
    known = shown->pose == whole ? nullptr : makeRayScene(scene(), whole, known ? known : shown);
    return known ? known : shown;
}

std::shared_ptr<const RayScene> engine::walkRays()
{
    return withoutParts(currentRays(), state().draw.walkedThrough, false);
}

void Qmi_SetPartsWalkedThrough(const std::vector<int> &parts)
{
    // The same list again keeps the scene that was built for it.
    if (LeftOut &through = state().draw.walkedThrough; through.parts != parts) {
        through = {};
        through.parts = parts;
    }
}

// `which` selects the list to replace, so that the three setters share the check of the pane and
// the discarding.
static void change(int pane, std::vector<int> LeftOut::*which, const std::vector<int> &parts)
{
    if (pane < 0 || pane > 3 || state().draw.leftOut[pane].*which == parts)
        return;
    LeftOut &leftOut = state().draw.leftOut[pane];
    leftOut.*which = parts;
    // With `whole` empty, withoutParts() finds a different scene at its next call and builds the
    // rest anew.
    leftOut.whole = leftOut.rest = {};
}

void Qmi_SetPartsLeftOut(int pane, const std::vector<int> &parts) { change(pane, &LeftOut::parts, parts); }

void Qmi_SetPartsKept(int pane, const std::vector<int> &parts) { change(pane, &LeftOut::kept, parts); }

void Qmi_SetPartsShownAsLevels(int pane, const std::vector<int> &parts) { change(pane, &LeftOut::levels, parts); }

bool Qmi_IsShownAsLevel(int pane, int part)
{
    return pane >= 0 && pane < 4 && std::ranges::count(state().draw.leftOut[pane].levels, part) > 0;
}

quint32 engine::paneMask(int pane) { return paneMask(pane, state().selection.hiddenLevelsIn(pane)); }

quint32 engine::paneMask(int pane, int hiddenLevels)
{
    // The groups are in the top byte: 0x05000000 gives 5. Without the conversion to unsigned, a
    // set highest bit would be copied down into the other bits.
    const quint32 groups = quint32(Qmi_GetDrawOption(GroupsOfPane0 + pane)) >> 24 | NoGroup;
    return groups | ShownParts | (hiddenLevels != HiddenLevelsLeftOut ? quint32(AllHidden) : 0);
}
