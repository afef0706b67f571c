#include "main/mainwindow/drawareas.h"

#include "engine/files.h"
#include "main/tests/designer.h"
#include "platform/usersettings.h"

TEST_F(Designer, PanesDrawInTheQualityOfTheSettings)
{
    EXPECT_EQ(g_PaneDrawSetup[PaneTop], (DrawLibraryConfig{2, 0x2}));
    EXPECT_EQ(g_PaneDrawSetup[PanePerspective], (DrawLibraryConfig{3, 0x733022}));
    EXPECT_EQ(Qmi_GetDrawOption(ByPixels), 2);

    const std::tuple<const char *, int, DrawLibraryConfig> changes[] = {
        {"ShadingMethod", 0, {3, 0x33022}},
        {"ShadowMapResolutionLv", 0, {2, 0x22}},
        {"PerspectiveViewAntialiasLv", 2, {2, 0x30222}},
        {"GraphicLibrary", 0, {1, 0x2}},
    };
    for (const auto &[name, value, config] : changes) {
        setSetting("Environment", name, value);
        emit events().settingsChanged();
        EXPECT_EQ(g_PaneDrawSetup[PanePerspective], config) << name;
        EXPECT_EQ(Qmi_GetDrawOption(ByPixels), 0);
    }
}

TEST_F(Designer, ADesignFromAFileIsDrawnInTheQualityOfThisMachine)
{
    const QTemporaryDir folder;
    {
        Engine other;
        const EngineScope inOther(other);
        ASSERT_GE(Qmi_SaveFile(0, folder.filePath(u"a.q3d"_s), {}), 0);
    }
    ASSERT_GE(Qmi_LoadFile(-1, folder.filePath(u"a.q3d"_s)), 0);
    EXPECT_EQ(Qmi_GetDrawOption(ByPixels), 2);
}
