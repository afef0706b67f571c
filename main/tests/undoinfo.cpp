#include "main/core/camera.h"
#include "main/core/placement.h"
#include "main/core/toolwindow.h"
#include "main/tests/designer.h"

TEST_F(Designer, WhoOpensAWindowOnlyToReadAndLookAroundCanStillRedo)
{
    const int part = addBox({0, 0, 0}), model = Qmi_GetPartsModelIndex(part);
    PRT_ALOC::SelectPart(part);
    choose("DeleteMenu");
    choose("UndoMenu(0)");
    const std::pair<const char *, SceneObject> windows[] = {{"EditAttributeSubMenu(0)", SceneObject::Part(part)},
                                                            {"EditAttributeSubMenu(0)", SceneObject::Shape(model, 0)},
                                                            {"EditAttributeSubMenu(3)", SceneObject::Part(part)},
                                                            {"LightMenu", {}}};
    for (const auto &[command, object] : windows) {
        PRT_ALOC::Select(object.exists() ? std::vector{object} : std::vector<SceneObject>());
        window->actions().run(command);
        View view = currentView();
        view.eye.x += 100;
        Qmi_SetView(CurrentView, 0, view);
        for (ToolWindow *opened : window->findChildren<ToolWindow *>())
            opened->accept();
        EXPECT_EQ(g_UndoInfo.RedoType(), QME_UNDO_DELETE) << command;
        EXPECT_EQ(currentView().eye.x, view.eye.x) << command;
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    window->actions().run("ViewEasySetMenu");
    window->findChild<ToolWindow *>()->accept();
    EXPECT_EQ(g_UndoInfo.RedoType(), QME_UNDO_DELETE);
    choose("UndoMenu(1)");
    EXPECT_NE(Qmi_CheckPartsIndex(part), 0);
}

TEST_F(Designer, AnOpenRecordBecomesAStepWhenTheNextOneBegins)
{
    g_UndoInfo.BeginRecording(QME_UNDO_PASTE, u"貼り付け"_s);
    const int part = addBox({0, 0, 0});
    g_UndoInfo.BeginRecording(QME_UNDO_DELETE, u"削除"_s);
    Qmi_DeleteParts(part);
    g_UndoInfo.CancelRecording();

    EXPECT_EQ(Qmi_GetChildPartsNum(0), 1);
    EXPECT_EQ(g_UndoInfo.UndoCaption(), u"貼り付け"_s);
    EXPECT_TRUE(undoSteps());
    EXPECT_EQ(Qmi_GetChildPartsNum(0), 0);
    EXPECT_EQ(g_UndoInfo.RedoType(), QME_UNDO_PASTE);
    EXPECT_FALSE(undoSteps());
}
