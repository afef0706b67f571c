#include "main/commands/filesave.h"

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

int CommandForm::PrepareSave(PreparedSave &save, const QString &folder, bool force, LinkTarget saveApp)
{
    const DesignAtRest atRest;
    const NoChange bookkeeping;
    emit events().documentSaving();
    int floor = -1;
    if (g_LayerMode == FloorLayers)
        GetNWizID(g_PlacementLayer, floor);
    SetSaveProduct(save.part, ProductCode);
    SetSaveApp(save.part, saveApp);
    SetSaveDirection(save.part, GetDirection());
    SetSaveFloorNWID(floor, save.part);
    const WholeDesignShown whole; // the file of a part holds no views
    return Qmi_PrepareSave(save.part, folder, force, save.content);
}

QString CommandForm::GetTextureNotfoundMsg()
{
    const QString name = Qmi_GetExtEnvString(ItemMissingFile);
    DBG_UTIL::PutLog(u"エラー処理：保存に失敗した参照ファイル："_s + name);
    return u"「%1」\nが参照できない為、保存に失敗しました。"_s.arg(name);
}
