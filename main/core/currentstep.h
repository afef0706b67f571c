#pragma once
// The step of work that is current in the navigation panel, for those whose behaviour depends on it.
// Steps have codes such as "PRTS_FLOR"; the panel alone changes what stands here.

#include <QStringList>

enum class NaviPlaceKind { Anywhere = 0, Floor = 1, Ceiling = 2 };

struct NaviStepEffects {
    NaviPlaceKind placeKind = NaviPlaceKind::Anywhere; // where dragged parts go
    bool range = false;                                // a dropped texture may cover all walls or roofs
    bool preview = false;                              // a dragged material shows before it is dropped
    bool floorsLocked = false;                         // the floor tabs are grey
};
/// Range and lock rest while the panel is folded.
NaviStepEffects naviStepEffects();
void setNaviStepEffects(const NaviStepEffects &effects);

/// Empty when there is none.
QString Mai_GetCurrentNavi();
/// The place of the current step among the codes, from 1; 0 when it is none of them.
int Mai_IsCurrentNavi(const QStringList &codes);
bool IsPartsNaviCurrent();
