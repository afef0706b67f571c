/*
 * Checks how Actions ties menu entries to handlers: when an entry can be chosen, which number a
 * handler of an array gets, and how lists and submenus change while in use. gtest builds a new
 * fixture for each test, so no connection carries over.
 */
#include "main/mainwindow/mainwindow.h"

#include <QMenuBar>
#include <gtest/gtest.h>

class ActionsOfWindow : public testing::Test
{
protected:
    // Declared before `actions`, which is constructed from both and so is destroyed first.
    QMenuBar bar;
    QWidget window;
    Actions actions{bar, window};
};

TEST_F(ActionsOfWindow, CommandIsGreyUntilAnAreaConnectsIt)
{
    int runs = 0;
    actions.enable("OpenMenu", true);
    EXPECT_FALSE(actions["OpenMenu"]->isEnabled());
    actions.on("OpenMenu", [&] { ++runs; });
    EXPECT_TRUE(actions["OpenMenu"]->isEnabled());
    actions.run("OpenMenu");
    actions.enable("OpenMenu", false);
    // Does nothing on a disabled entry, so the count stays 1.
    actions.run("OpenMenu");
    EXPECT_EQ(runs, 1);
}

TEST_F(ActionsOfWindow, OneOfAnArrayIsMarkedAndRunsWithItsNumber)
{
    QList<int> chosen;
    actions.onEach("SplitAMenu", [&](int layout) { chosen.append(layout); });
    actions.run("SplitAMenu(2)");
    actions.run("SplitAMenu(1)");
    EXPECT_EQ(chosen, (QList<int>{2, 1}));
    EXPECT_FALSE(actions["SplitAMenu(2)"]->isChecked());
    actions.check({"SplitAMenu", 4});
    EXPECT_FALSE(actions["SplitAMenu(1)"]->isChecked());
    EXPECT_EQ(chosen.size(), 2) << "marking runs nothing";
}

TEST_F(ActionsOfWindow, ListCanBeFilledAgainFromItsOwnEntry)
{
    int chosen = -1;
    // The handler replaces the list that holds the entry being run.
    actions.onEach("ViewData", [&](int number) {
        chosen = number;
        actions.fill("ViewData", {QStringLiteral("玄関")});
    });
    actions.fill("ViewData", {QStringLiteral("居間"), QStringLiteral("台所")});
    actions.run("ViewData(2)");
    EXPECT_EQ(chosen, 2);
    EXPECT_EQ(actions["ViewData(1)"]->text(), QStringLiteral("玄関"));
}

TEST_F(ActionsOfWindow, SubmenuIsGreyWhileNothingInItCanBeChosen)
{
    QMenu *file = actions["FileMenu"]->menu();
    // Really opened, since the submenu is grey only while the File menu is shown.
    const auto offered = [&] {
        file->popup({0, 0});
        const bool enabled = actions["PrintMenu"]->isEnabled();
        file->hide();
        return enabled;
    };
    EXPECT_FALSE(offered());
    EXPECT_TRUE(actions["PrintMenu"]->isEnabled()) << "or Ctrl+P would stay dead";
    actions.on("PrintPersMenu", [] {});
    EXPECT_TRUE(offered());
}
