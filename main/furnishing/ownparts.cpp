#include "main/furnishing/ownparts.h"

#include "HostUtil/extendblocks.h"
#include "engine/loadsave.h"
#include "engine/materials.h"
#include "engine/pictures.h"
#include "engine/session.h"
#include "engine/views.h"
#include "main/core/partqueries.h"
#include "main/core/sceneobject.h"
#include "main/foundation/product.h"
#include "main/foundation/state.h"
#include "main/foundation/workfolder.h"
#include "main/furnishing/outside.h"
#include "main/mainwindow/mainwindow.h"
#include "main/output/thumbnail.h"
#include "main/palette/libraryfolders.h"
#include "main/palette/srch_main.h"
#include "main/uistate/uictl.h"
#include "platform/newfile.h"

#include <QDir>
#include <QInputDialog>
#include <QMessageBox>
#include <QRegularExpression>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace Furnishing
{
namespace
{
class Workbench
{
public:
    Workbench() { Qmi_Initialize(); }

private:
    Engine m_engine;
    EngineScope m_scope{m_engine};
};

std::vector<int> treeOf(int top)
{
    std::vector<int> parts{top};
    for (size_t i = 0; i < parts.size(); ++i)
        for (int child = 0; child < Qmi_GetChildPartsNum(parts[i]); ++child)
            parts.push_back(Qmi_GetChildPartsIndex(parts[i], child));
    return parts;
}

QImage photograph()
{
    const QSize size = ThumbnailSize * 2;
    Qmi_SetScreenSize(PanePerspective, size.width(), size.height());
    Qmi_SetView2(CurrentView, 0, {.elevation = 20, .direction = -62, .fieldOfView = 25, .name = {}});
    Qmi_ViewWholePerspective(WholeScene);
    Qmi_SetBackColor(PanePerspective, QColor(222, 219, 213));
    return Qmi_RenderPicture(PanePerspective, size);
}

void copyToUserParts(MainWindow &window)
{
    const int part = EditSelection.SelectedParts;
    bool accepted = false;
    QString name = QInputDialog::getText(&window, u"お気に入りのパーツに登録"_s, u"名前(&N)："_s, QLineEdit::Normal,
                                         Qmi_GetPartsName(part), &accepted);
    if (!accepted)
        return;
    name = name.trimmed().replace(QRegularExpression(uR"(^\.|[\\/:*?"<>|\x00-\x1f])"_s), u"_"_s);
    const QString folder = GetSpecialFolder(PaletteKind::Parts, SpecialFolderType::Favourites);
    const QString path = freeFileName(folder + u'/' + (name.isEmpty() ? u"パーツ"_s : name) + u".q3d"_s);
    if (path.isEmpty() || !QDir().mkpath(folder) || !saveAsPartFile(part, path)) {
        QMessageBox::warning(&window, ProductTitle, u"お気に入りに登録できませんでした。"_s);
        return;
    }
    SRCH_MAIN::AddPartsToDB(path);
    showFavourite(path);
    RX_UICTL::ShowStatusMessage(u"「%1」をお気に入りに登録しました"_s.arg(QFileInfo(path).completeBaseName()));
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    actions.on("CopyToUserPartsMenu", [&window] { copyToUserParts(window); });
});
} // namespace

bool saveAsPartFile(int part, const QString &path)
{
    const QTemporaryDir scratch(workFolder() + u"/part"_s);
    const QString plain = scratch.filePath(u"part.q3d"_s);
    SceneData content;
    if (!scratch.isValid() || Qmi_PrepareSave(part, scratch.path(), true, content) < 0 ||
        writeModelFile(content, part, plain, {}) < 0)
        return false;
    const Workbench bench;
    const int copy = Qmi_LoadFile(0, plain);
    if (copy < 0)
        return false;
    const SceneObject object = SceneObject::Part(copy);
    object.setPlacement({.scale = object.placement().scale});
    object.setLocked(false);
    Qmi_SetWorkPartsID(copy, -1, isFitting(copy) ? FittingFlag : 0);
    Qmi_SetPartsLayerDispSW(copy, false);
    for (const int block : {PhotoBlock, PartsInfoBlock, PartsFixedBlock, PartsMoreInfoBlock})
        copyExPartsInfoToHeadEx(copy, block);
    return Qmi_SaveFile(copy, path,
                        {.comment = QFileInfo(path).completeBaseName(), .thumbnail = photograph(), .force = true}) >= 0;
}

bool Qmb_SetPartsLighting(const QString &source, const QString &target)
{
    const Workbench bench;
    LoadInfo info;
    const int from = Qmi_LoadFile(0, source), to = Qmi_LoadFile(0, target, &info);
    if (from < 0 || to < 0)
        return false;
    for (const int block : {PartLightBlock, PartShadowBlock}) {
        for (const int part : treeOf(to))
            Qmi_DeletePartsExtendBlockEx(part, block);
        for (const int part : treeOf(from))
            if (copyPartsExtendBlockDataEx(block, part, to) > 0)
                break;
    }
    return Qmi_SaveFile(to, target, {info.comment, readPicture(target), info.saveOption, true}) >= 0;
}

} // namespace Furnishing
