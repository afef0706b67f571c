// A texture or a colour goes onto what it is dropped on. In the steps for floors and ceilings it shows there before.
// The size slider lays the last texture again.

#include "engine/materials.h"
#include "main/core/currentstep.h"
#include "main/core/placement.h"
#include "main/furnishing/laying.h"
#include "main/furnishing/texturesettings.h"
#include "main/furnishing/trial.h"
#include "main/mainwindow/mainwindow.h"
#include "main/palette/dropsettings.h"
#include "main/palette/listfiles.h"
#include "main/palette/palettebrowser.h"
#include "main/palette/srch_main.h"
#include "main/uistate/layers.h"
#include "main/uistate/tilemode.h"
#include "main/uistate/uictl.h"

using namespace Qt::StringLiterals;

namespace Furnishing
{
namespace
{
/// The last texture, as long as the numbers of its shapes are sure to hold.
struct {
    QString file;
    std::vector<DropInfo> targets;
} lastDrop;

void showColours()
{
    if (Qmi_GetWhiteModelFlag()) {
        Qmi_SetWhiteModelFlag(false);
        MainWindow::instance()->actions().check("WhiteModelModeMenu", false);
    }
    RX_MAIN::RedrawAllPanes();
}

class MaterialCargo : public Cargo
{
public:
    MaterialCargo(bool texture, const Material &material, bool onSelection)
        : m_texture(texture), m_material(material), m_onSelection(onSelection)
    {
    }
    ~MaterialCargo() override { MaterialCargo::withdraw(); }

    bool hover(const PaneSpot &spot) override
    {
        if (!naviStepEffects().preview || m_onSelection)
            return true;
        const DropTargets found = targetsAt(spot);
        if (found.targets == m_shownOn)
            return true;
        withdraw();
        if (found.targets.empty())
            return true;
        m_shownOn = found.targets;
        m_preview.emplace(typeOf(found), caption());
        Qmi_BackupParts(m_shownOn.front().part);
        return apply(m_shownOn);
    }

    void withdraw() override
    {
        if (m_preview)
            Qmi_RestoreParts(true);
        m_preview.reset();
        m_shownOn.clear();
    }

    void drop(const PaneSpot &spot) override
    {
        withdraw();
        DropTargets found = targetsAt(spot);
        if (found.targets.empty())
            return RX_UICTL::ShowStatusMessage(
                hasFloorPlan() ? u"そこには対象がありません"_s
                               : u"そこには対象がありません。地面に貼るときは、先に［床・天井］で形を作ってください"_s);
        addFittings(found, spot);
        PRT_ALOC::EndAllocation();
        UndoRecord record(typeOf(found), caption());
        if (!apply(found.targets))
            return;
        record.keep();
        RX_UICTL::ChangeMode(ModeSelect);
        if (!m_texture)
            return;
        lastDrop = {m_material.file, found.targets};
        RX_UICTL::SetTileMode(dropSettings().Pal_SizeIndex != DropSettings::ManualSize);
        Pal_AddHistory(PaletteKind::Texture, m_material.file);
        SRCH_MAIN::CountUpUse(m_material.file);
    }

private:
    DropTargets targetsAt(const PaneSpot &spot) const
    {
        if (const DropTargets selected = selectedTargets(); m_onSelection && !selected.targets.empty())
            return selected;
        if (!m_texture)
            return Mai_PickDropTarget(spot, dropSettings().colorTarget, false);
        RX_UICTL::SetCurrentQtb(m_material.file);
        return Mai_PickDropTarget(spot, SetComboStatus(RX_UICTL::CurrentQtbInfo()).target, true);
    }
    UndoType typeOf(const DropTargets &found) const
    {
        const bool part = found.targets.front().shape < 0;
        if (!m_texture)
            return part ? QME_UNDO_PARTS_COLOR : QME_UNDO_SHAPE_COLOR;
        return found.range != QME_UNDO_NONE ? found.range : part ? QME_UNDO_PARTS_TEXTURE : QME_UNDO_SHAPE_TEXTURE;
    }
    QString caption() const { return m_texture ? u"テクスチャ設定"_s : u"色設定"_s; }
    bool apply(std::span<const DropInfo> targets) const
    {
        const bool applied =
            m_texture ? Mai_ApplyDroppedTexture(targets, m_material.file) : Mai_ApplyDroppedColor(targets, m_material);
        applied ? showColours() : tellUnreadable();
        return applied;
    }

    const bool m_texture;
    const Material m_material;
    const bool m_onSelection;
    std::optional<Trial> m_preview;
    std::vector<DropInfo> m_shownOn;
};

void ResizeDroppedTexture()
{
    if (lastDrop.targets.empty() || lastDrop.file != RX_UICTL::CurrentQtbPath() || !mayFurnish())
        return;
    UndoRecord record(QME_UNDO_PARTS_TEXTURE, u"テクスチャリサイズ"_s);
    if (!Mai_ApplyDroppedTexture(lastDrop.targets, lastDrop.file))
        return tellUnreadable();
    record.keep();
    RX_MAIN::RedrawAllPanes();
}

const AreaCommands commands([](Actions &, MainWindow &window) {
    lastDrop = {};
    QObject::connect(&dropSettings(), &DropSettings::tileLevelChosen, &window, ResizeDroppedTexture);
    for (const auto event :
         {&ProgramEvents::documentReplaced, &ProgramEvents::sceneChanged, &ProgramEvents::placementChanged})
        QObject::connect(&events(), event, &window, [] { lastDrop = {}; });
});
} // namespace

std::unique_ptr<Cargo> materialCargo(PaletteKind kind, const Material &material, bool onSelection)
{
    return std::make_unique<MaterialCargo>(kind == PaletteKind::Texture, material, onSelection);
}

} // namespace Furnishing
