#pragma once
// The steps of work that the navigation panel offers, as a table.

#include "main/core/currentstep.h"
#include "main/core/palettepages.h"
#include "main/foundation/modes.h"

#include <span>

struct NaviStep {
    enum class Floors { Keep, All, AllLocked, Storey, Site };
    enum class Panes { One, Two };
    enum class View {
        Keep,
        Outside, // level with the house
        High,    // the same from above
        Inside,  // from above, without roofs and near walls
        Ceiling, // the same through translucent roofs
    };
    enum class Needs { Nothing, House, HouseAndProgram, ZonedSite }; // of the floor plan
    enum class Drop { Plain, Range, Preview };                       // of materials

    QString code, caption;
    PaletteKind kind = PaletteKind::None;
    QStringList tabs = {}; // patterns of captions; the first that finds a tab counts
    Floors floors = Floors::Keep;
    Panes panes = Panes::One;
    View view = View::Keep;
    std::optional<MainMode> mode = {}; // else the user keeps the tool that he has in hand
    Needs needs = Needs::Nothing;
    Drop drop = Drop::Plain;
    NaviPlaceKind place = NaviPlaceKind::Anywhere;
    const char *command = nullptr; // runs at the end; the step is grey while it is
    const char *entry = nullptr;   // of the menus, which chooses this step
};

struct NaviGroup {
    QString caption, picture;
    std::vector<NaviStep> steps;
};

std::span<const NaviGroup> naviGroups();
/// Null for a code that no step has.
const NaviStep *findStep(const QString &code);
