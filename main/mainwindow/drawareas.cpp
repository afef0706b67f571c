/*
 * Reads the drawing settings, turns them into a library and a set of flags for each pane, and
 * hands these to the engine. What a pane was given is kept in g_PaneDrawSetup, so a change of
 * settings restarts only the panes whose result differs. The main window must exist before a pane
 * can be set up.
 */
#include "main/mainwindow/drawareas.h"

#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "platform/log.h"
#include "platform/usersettings.h"

using namespace Qt::StringLiterals;

DrawLibraryConfig g_PaneDrawSetup[4];

namespace
{

enum : unsigned {
    NoAcceleration = 0x2,
    TrueColor = 0x4,
    QualityGiven = 0x20,
    FixedBuffer = 0x100000,
    PostEffect = 0x400000,
};

int number(const char *name, int missing) { return settingNumber("Environment", name, missing); }

// A value out of range counts as off and isn't clamped: level(7, 5) is 0, not 5.
unsigned level(int value, int highest) { return value >= 1 && value <= highest ? value : 0; }

void addQuality(DrawLibraryConfig &config)
{
    const unsigned shadows = level(number("ShadowMapResolutionLv", 3), 3);
    const bool byPixels = number("ShadingMethod", 1) == 1;
    // The post effect needs shading by pixels; without that its setting has no effect.
    const bool postEffect = number("UsePostEffect", 1) == 1 && byPixels;
    const int antialiasing = number("PerspectiveViewAntialiasLv", 0);
    const bool fixed = number("FixedBuffer", 0) == 1, fixedForEffects = number("FixedBufferEx", 1) == 1;
    if (config.library == OpenGL) {
        if (storedNumber("Environment", "ForceMipMapTexture").value_or(0) > 0)
            config.flags |= QualityGiven;
        return;
    }
    // A missing or zero setting becomes 3 as soon as shadows, pixel shading or antialiasing is on.
    // A negative one isn't replaced, and level() turns it into 0.
    int background = storedNumber("Environment", "ManageBgAsTexture").value_or(0);
    if (background == 0 && (shadows || byPixels || antialiasing > 0))
        background = 3;
    // Each level has its own bits. Shadows 3, antialiasing 0 and background 3 add 0x20 + 0x3000 +
    // 0x30000 = 0x33020.
    config.flags |= QualityGiven | level(antialiasing, 5) * 0x100 | shadows * 0x1000 | level(background, 3) * 0x10000;
    if (byPixels)
        config.flags |= PixelShading;
    if (postEffect)
        config.flags |= PostEffect;
    if (fixed || (fixedForEffects && postEffect))
        config.flags |= FixedBuffer;
    // Antialiasing alone doesn't need this library and stays with DirectX.
    if (shadows || byPixels)
        config.library = DirectX9c;
}

const AreaCommands commands([](Actions &, MainWindow &window) {
    QObject::connect(&events(), &ProgramEvents::settingsChanged, &window, [] {
        for (int pane = 0; pane < 4; ++pane)
            if (const DrawLibraryConfig config = Mai_LoadGraphicsSettings(pane); config != g_PaneDrawSetup[pane])
                Mai_InitDrawLibrary(pane, config);
    });
});

} // namespace

DrawLibraryConfig Mai_LoadGraphicsSettings(int pane)
{
    const int library = number("GraphicLibrary", 2);
    DrawLibraryConfig config{library == 0 || library == 1 ? OpenGL : DirectX, 0};
    // Reuse has to be asked for: without the setting, NoAcceleration is set.
    if (number("ReusePixelFormat", 0) == 0)
        config.flags |= NoAcceleration;
    if (number("ForceRGBColor", 0) != 0)
        config.flags |= TrueColor;
    // The other three panes get only the library and the two flags above, so their results are
    // equal.
    if (pane == PanePerspective)
        addQuality(config);
    return config;
}

int Mai_InitDrawLibrary(int pane, const DrawLibraryConfig &config)
{
    if (pane < 0 || pane > 3 || !MainWindow::instance())
        return -1;
    if (pane == PanePerspective) {
        const QString more =
            config.library == OpenGL ? u" (NoACCELERATE=%1)"_s.arg(config.flags & NoAcceleration) : QString();
        DBG_UTIL::PutLog(u"グラフィックライブラリ Type=%1"_s.arg(config.library) + more);
        // These options take no pane number, so only the perspective sets them.
        Qmi_SetDrawOption(ByPixels, config.flags & PixelShading ? 2 : 0);
        Qmi_SetDrawOption(PixelEffects, config.flags & PixelShading ? 1 : 0);
    }
    // The engine asks nothing of the graphics card, so it refuses no quality.
    PaneView *view = MainWindow::instance()->panes().pane(pane);
    Qmi_InitDrawEx(pane, view, config.flags, config.library);
    g_PaneDrawSetup[pane] = config;
    view->update();
    return 0;
}

// Without a main window each call returns -1 and nothing is set up.
void Mai_InitDrawAreas()
{
    for (int pane = 0; pane < 4; ++pane)
        Mai_InitDrawLibrary(pane, Mai_LoadGraphicsSettings(pane));
}
