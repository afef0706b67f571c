#include "main/core/currentstep.h"

#include "main/core/naviinfo.h"
#include "main/foundation/state.h"

static NaviStepEffects current;

NaviStepEffects naviStepEffects()
{
    NaviStepEffects effects = Mai_GetCurrentNavi().isEmpty() ? NaviStepEffects() : current;
    if (!g_NaviShown)
        effects.range = effects.floorsLocked = false;
    return effects;
}

void setNaviStepEffects(const NaviStepEffects &effects) { current = effects; }

QString Mai_GetCurrentNavi() { return g_NaviInfoClass.CurrentCommand(); }

int Mai_IsCurrentNavi(const QStringList &codes)
{
    for (int i = 0; i < codes.size() && !Mai_GetCurrentNavi().isEmpty(); ++i)
        if (codes[i].compare(Mai_GetCurrentNavi(), Qt::CaseInsensitive) == 0)
            return i + 1;
    return 0;
}

bool IsPartsNaviCurrent() { return Mai_GetCurrentNavi().startsWith(u"PRTS_"); }
