// A user who looks around at random between his edits: he changes nothing by it, and undo brings back every edit.

#include "controls/tabstrip.h"
#include "engine/files.h"
#include "main/commands/document.h"
#include "main/core/changes.h"
#include "main/core/viewgesture.h"
#include "main/navigation/navigation.h"
#include "main/navigation/steps.h"
#include "main/tests/looking.h"
#include "platform/library.h"

#include <random>

namespace
{

class LookingAround : public Looking
{
protected:
    void SetUp() override
    {
        Looking::SetUp();
        for (int storey = 0; storey < 2; ++storey)
            Qmi_SetPartsLayerDispSW(addBox({0, 0, 3000.0 * storey}), true);
        emit events().documentReplaced();
        g_UndoInfo.Clear();
        markDocumentSaved();
    }
    int upTo(int most) { return int(random() % unsigned(most + 1)); }
    QPoint anywhereIn(int in) { return {upTo(pane(in)->width() - 1), upTo(pane(in)->height() - 1)}; }

    QString look()
    {
        static constexpr const char *Commands[] = {
            "AllViewMenu(0)",         "AllViewMenu(1)",         "AllViewMenu(2)",  "FixedViewMenu(2)",
            "FixedViewMenu(3)",       "FixedViewMenu(8)",       "SplitAMenu(0)",   "SplitAMenu(1)",
            "SplitAMenu(2)",          "SplitAMenu(3)",          "SplitAMenu(1)",   "WallDispModeSubMenu(1)",
            "WallDispModeSubMenu(0)", "PartsDispModeSelect(0)", "ShadingModeMenu", "GridModeMenu",
            "PartsDispModeSelect(2)", "SplitBMenu(1)",
        };
        int in = upTo(3);
        while (!pane(in)->isVisible())
            in = upTo(3);
        switch (const int what = upTo(9)) {
        case 0:
        case 1:
        case 2:
        case 3: {
            const QPoint at = anywhereIn(in);
            turnWheel(in, at, what % 2 ? 1 : -1);
            if (upTo(1))
                turnWheel(in, at, what % 2 ? -1 : 1);
            break;
        }
        case 4:
        case 5:
            drag(in, anywhereIn(in), anywhereIn(in), what == 4 ? Qt::RightButton : Qt::MiddleButton);
            break;
        case 6:
            if (const int tabs = window->floorTab().TabCount(); tabs > 0)
                QTest::mouseClick(&window->floorTab(), Qt::LeftButton, {},
                                  window->floorTab().tabRect(upTo(tabs - 1)).center());
            break;
        default:
            if (const char *command = Commands[upTo(std::size(Commands) - 1)];
                window->actions()[command]->isEnabled()) {
                window->actions().run(command);
                return QString::fromLatin1(command);
            }
        }
        if (upTo(2))
            viewGesture().finish(); // a pause
        return u"gesture in pane %1"_s.arg(in);
    }
    void edit(int number)
    {
        UndoRecord record(QME_UNDO_MOVE, u"移動"_s);
        if (number % 3)
            Qmi_SetPartsOffset(box, {.position = {100.0 * number, 0, 0}});
        else
            addBox({0, 5000.0 + number, 0});
        record.keep();
    }

    std::mt19937 random{1};
};

TEST_F(LookingAround, ChangesNothingAndCostsNoStepOfWork)
{
    constexpr int Edits = 20, Looks = 15;
    std::vector<std::shared_ptr<const SceneData>> states{Qmi_Snapshot()};
    for (int number = 1; number <= Edits; ++number) {
        edit(number);
        states.push_back(Qmi_Snapshot());
        for (int i = 0; i < Looks; ++i) {
            const QString done = look();
            ASSERT_TRUE(sameDesign(*states.back(), *Qmi_Snapshot())) << done.toStdString() << " after " << number;
        }
        ASSERT_TRUE(isDocumentModified());
    }
    viewGesture().finish();
    const auto travel = [&](bool (*step)(int), int way) {
        int now = way < 0 ? Edits : 0;
        for (int press = 0; press < 2 * Edits; ++press)
            if (step(1) && !sameDesign(*states[size_t(now)], *Qmi_Snapshot())) {
                ASSERT_TRUE(sameDesign(*states[size_t(now += way)], *Qmi_Snapshot())) << now;
            }
        EXPECT_EQ(now, way < 0 ? 0 : Edits);
    };
    travel(undoSteps, -1);
    EXPECT_FALSE(isDocumentModified());
    look();
    travel(redoSteps, 1);
}

TEST_F(LookingAround, DraggingAcrossTheHouseMovesNothingInAnyStep)
{
    const auto lookInAllSteps = [&](const char *house) {
        for (const NaviGroup &group : naviGroups())
            for (const NaviStep &step : group.steps) {
                if (step.command || !canSelect(step))
                    continue;
                Mai_SelectNavi(step.code);
                for (const int in : {int(PaneTop), int(PanePerspective)})
                    for (int place = 1; place < 16 && pane(in)->isVisible(); place += 2) {
                        const QPoint from(pane(in)->width() * (1 + place % 4) / 5,
                                          pane(in)->height() * (1 + place / 4) / 5);
                        drag(in, from, from + QPoint(40, 25));
                    }
                viewGesture().finish();
                ASSERT_FALSE(isDocumentModified()) << house << ' ' << qPrintable(step.code);
            }
    };
    RX_UICTL::ChangeMode(ModeView);
    lookInAllSteps("boxes");
    for (const QFileInfo &sample : QDir(samplesFolder()).entryInfoList({u"*.q3d"_s})) {
        markDocumentSaved(); // so that a failure asks nothing here
        ASSERT_TRUE(OpenHandedOverFile(sample.filePath()));
        lookInAllSteps(qPrintable(sample.baseName()));
    }
}

} // namespace
