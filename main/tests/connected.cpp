#include "engine/materials.h"
#include "main/mainwindow/actiontable.h"
#include "main/tests/designer.h"

/// An area that forgets a command leaves a grey entry, and nothing else would tell.
TEST_F(Designer, OnlyCommandsThatNeedAnotherProgramOrHaveNoUseHereLackAHandler)
{
    using enum ActionRow::Kind;
    std::vector<std::string> unconnected;
    for (const ActionRow &row : actionRows())
        if (row.kind != Sub && row.kind != End && row.kind != Line && !window->actions().isConnected(row.name))
            unconnected.push_back(row.name);
    EXPECT_THAT(unconnected,
                testing::UnorderedElementsAre("ImportDataMenu(2)", // converters that we don't have
                                              "ExportDataMenu(5)",
                                              "EditAttributeSubMenu(5)", // hidden, with nothing behind them
                                              "OpenWebPageMenu(10)"));
}

TEST_F(Designer, TheUsersThumbnailDialogSizesThePerspectiveAndKeepsTheBackground)
{
    addBox({});
    const QColor background = Qmi_GetBackColor(PanePerspective);
    window->actions().show("SplitBMenu(6)", true);
    answerNextDialog([](QDialog &dialog) { dialog.accept(); });
    choose("SplitBMenu(6)");
    const QSize size = pane(PanePerspective)->size();
    EXPECT_EQ(size, QSize(100, 63) * (size.width() / 100));
    EXPECT_EQ(Qmi_GetBackColor(PanePerspective), background);
}

TEST_F(Designer, ToolsOfTheSuiteThatAreMissingAreGreyOrSaySo)
{
    for (const char *name : {"GazouKakouMenu(1)", "EnvMenu(1)"})
        window->actions().show(name, true);
    EXPECT_FALSE(window->actions()["GazouKakouMenu(1)"]->isEnabled());
    QString told;
    answerNextDialog([&](QDialog &dialog) {
        told = dialog.windowTitle();
        dialog.accept();
    });
    choose("EnvMenu(1)");
    EXPECT_EQ(told, u"グラフィックスライブラリ切替"_s);
    EXPECT_TRUE(window->isVisible());
}
