/*
 * Turns the design into content that can be written apart from the engine. PrepareSave collects it
 * from the scene together with the notes about its origin, and PreparedSave::write then needs only
 * its own members, so it can run on the thread of writerOfCopies. workAsItIs takes a snapshot of
 * the whole design instead.
 */
#include "main/commands/filesave.h"

#include "engine/engineaside.h"
#include "engine/session.h"
#include "main/core/changes.h"
#include "main/core/networkids.h"
#include "main/core/undoinfo.h"
#include "main/core/wholedesign.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/mainwindow/layouts.h"
#include "platform/log.h"

using namespace Qt::StringLiterals;

int PreparedSave::write(const QString &path) const
{
    return writeModelFile(content, part, path, {.comment = comment, .thumbnail = pictures.picture}, pictures.cutOut);
}

/// What the programs of the suite ask a file.
static void noteOrigin(int part, LinkTarget saveApp)
{
    // Stays -1 unless the layers are floors.
    int floor = -1;
    if (g_LayerMode == FloorLayers)
        CommandForm::GetNWizID(g_PlacementLayer, floor);
    CommandForm::SetSaveProduct(part, ProductCode);
    CommandForm::SetSaveApp(part, saveApp);
    CommandForm::SetSaveDirection(part, GetDirection());
    CommandForm::SetSaveFloorNWID(floor, part);
}

int CommandForm::PrepareSave(PreparedSave &save, const QString &folder, bool force, LinkTarget saveApp)
{
    const DesignAtRest atRest;
    const NoChange bookkeeping;
    // Sent before the content is collected, so that what listeners add to the scene can still get
    // into the file.
    emit events().documentSaving();
    noteOrigin(save.part, saveApp);
    const WholeDesignShown whole; // the file of a part holds no views
    return Qmi_PrepareSave(save.part, folder, force, save.content);
}

SceneData CommandForm::workAsItIs()
{
    const DesignAtRest atRest;
    const EngineAside aside;
    Qmi_SetCurrentParts(0);
    viewsOfWholeDesign().apply();
    noteOrigin(0, LinkDesigner);
    // The snapshot is copied before the guards above end.
    return *Qmi_Snapshot();
}

QString CommandForm::GetTextureNotfoundMsg()
{
    const QString name = Qmi_GetExtEnvString(ItemMissingFile);
    DBG_UTIL::PutLog(u"エラー処理：保存に失敗した参照ファイル："_s + name);
    return u"「%1」\nが参照できない為、保存に失敗しました。"_s.arg(name);
}

QThreadPool &writerOfCopies()
{
    static QThreadPool pool;
    // With a single thread, copies are written one after another in the order they were handed in.
    pool.setMaxThreadCount(1);
    pool.setExpiryTimeout(-1);
    return pool;
}
