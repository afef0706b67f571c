/*
 * Keeps the current step of work and answers whether going to another step may change the layout
 * or the viewpoint. connectNaviInfo prepares the one global object and ties it to the program's
 * events; SetCurrentNavi then sorts each code into a kind, and CheckIfViewChange weighs what that
 * left against the user's settings.
 */
#include "main/core/naviinfo.h"

#include "main/foundation/events.h"
#include "main/foundation/settings.h"
#include "main/mainwindow/mainwindow.h"

#include <QScreen>

using namespace Qt::StringLiterals;

NaviInfoClass g_NaviInfoClass;

void connectNaviInfo(MainWindow &window)
{
    // Must come before SetNaviType, which switches to the small panel but not back.
    g_NaviInfoClass = {};
    g_NaviInfoClass.LoadSettings();
    g_NaviInfoClass.SetNaviType(window.screen()->virtualSize().height());
    QObject::connect(&events(), &ProgramEvents::settingsChanged, &window, [] { g_NaviInfoClass.LoadSettings(); });
    QObject::connect(&events(), &ProgramEvents::sceneInitialized, &window,
                     [] { g_NaviInfoClass.looksInside = g_NaviInfoClass.NaviViewChanged = false; });
}

NaviInfoClass::NaviViewKind NaviInfoClass::kindOf(const QString &code)
{
    static const std::pair<NaviViewKind, QString> kinds[] = {
        {Exterior, u"CHCK_EXTR EXMT_ALLC EXMT_EXTR EXMT_ROOF EXTR_EXTR EXTR_GRDN EXTR_BASE IMAG_PERS DIAG_SLSH"_s},
        {Interior, u"CHCK_INTR INMT_ALLC INMT_WALL INMT_FLOR INMT_CEIL PRTS_FLOR PRTS_CEIL DIAG_INTR DIAG_SUNY"_s},
        {WalkThrough, u"WALK_WALK WALK_AUTO"_s},
    };
    for (const auto &[kind, codes] : kinds)
        if (codes.split(u' ').contains(code))
            return kind;
    return Other;
}

void NaviInfoClass::SetCurrentNavi(const QString &code)
{
    m_command = code;
    const NaviViewKind kind = kindOf(code);
    if (kind == Other)
        return;
    // From PRTS_FLOR to PRTS_CEIL the flag stays, as both are Interior. A step of a walk clears it
    // even after another one.
    if (kind == WalkThrough || kind != m_kind)
        NaviViewChanged = false;
    m_kind = kind;
    if (kind != WalkThrough)
        looksInside = kind == Interior;
}

bool NaviInfoClass::CheckIfViewChange(Change what) const
{
    if (NaviViewChangeMode != 0)
        return LinkWithNavi.at(what) == 1;
    // The layout follows each time, the viewpoint only until the user has moved it.
    return what == Layout || !NaviViewChanged;
}

void NaviInfoClass::LoadSettings()
{
    LinkWithNavi = {Settings::LinkWithNavi1.value(), Settings::LinkWithNavi2.value()};
    NaviViewChangeMode = Settings::NaviViewChangeMode.value();
}

int NaviInfoClass::SetNaviType(int screenHeight)
{
    if (storedNumber("Environment", "ForceNaviTypeNo") == 1 || screenHeight <= 700) {
        NaviTypeNo = 1;
        SwitchNaviHeight = ToDiruvaHeight = 26;
    }
    return NaviTypeNo;
}
