#include "main/tests/designer.h"

TEST_F(Designer, AnOpenRecordBecomesAStepWhenTheNextOneBegins)
{
    g_UndoInfo.BeginRecording(QME_UNDO_PASTE, u"貼り付け"_s);
    const int part = addBox({0, 0, 0});
    g_UndoInfo.BeginRecording(QME_UNDO_DELETE, u"削除"_s);
    Qmi_DeleteParts(part);
    g_UndoInfo.CancelRecording();

    EXPECT_EQ(Qmi_GetChildPartsNum(0), 1);
    EXPECT_EQ(g_UndoInfo.UndoCaption(), u"貼り付け"_s);
    EXPECT_TRUE(g_UndoInfo.Undo());
    EXPECT_EQ(Qmi_GetChildPartsNum(0), 0);
    EXPECT_EQ(g_UndoInfo.RedoType(), QME_UNDO_PASTE);
    EXPECT_FALSE(g_UndoInfo.Undo());
}
