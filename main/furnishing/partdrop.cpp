// A part comes into the scene when the pointer enters a pane, follows it, and stays where it is dropped.

#include "engine/scene.h"
#include "engine/takeback.h"
#include "engine/views.h"
#include "main/commands/imports.h"
#include "main/core/currentstep.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/core/placement.h"
#include "main/foundation/state.h"
#include "main/furnishing/cargo.h"
#include "main/furnishing/mount.h"
#include "main/furnishing/partfile.h"
#include "main/furnishing/propguide.h"
#include "main/furnishing/trial.h"
#include "main/mainwindow/mainwindow.h"
#include "main/palette/libraryfolders.h"
#include "main/palette/listfiles.h"
#include "main/palette/srch_main.h"
#include "main/parts/locking.h"
#include "main/parts/moving.h"
#include "main/parts/placing.h"
#include "main/parts/wallopenings.h"
#include "main/uistate/modeset.h"
#include "main/uistate/uictl.h"

#include <QFileInfo>
#include <QMessageBox>

using namespace Qt::StringLiterals;

namespace Furnishing
{
namespace
{
/// Whether the layer lies in the current level neither turned nor sized.
bool isStraight(int layer)
{
    for (; layer > 0 && layer != EditSelection.CurrentParts; layer = Qmi_GetParentPartsIndex(layer)) {
        const Placement placement = SceneObject::Part(layer).placement();
        if (glm::any(
                glm::greaterThan(glm::max(glm::abs(placement.rotation), glm::abs(placement.scale - 1.0)), Vec3(0.001))))
            return false;
    }
    return true;
}

class PartCargo : public Cargo
{
public:
    explicit PartCargo(const QString &file) : m_file(file) {}
    ~PartCargo() override { PartCargo::withdraw(); }

    bool hover(const PaneSpot &spot) override
    {
        if (!isStraight(MDL_MAIN::GetAllocateParts()))
            return true; // the drop tells why
        if (!m_trial && !LoadDragDropParts())
            return false;
        Qmi_TakeBack({}, *m_arrived); // only the place where it is now counts, not the way there
        const double foot = footInFile(m_part);
        const auto inWall = putWherePointed(spot, m_part, m_mount);
        if (spot.pane == PaneTop && m_mount == Mount::OnWall)
            hangAt(foot, m_part);
        m_walls->settleAnew(inWall);
        RX_MAIN::RedrawAllPanes();
        return true;
    }

    void withdraw() override
    {
        if (!m_trial)
            return;
        Qmi_SetDragMode(false);
        Qmi_TakeBack({}, *m_arrived);
        Qmi_DeleteParts(m_part.part);
        m_trial.reset();
    }

    void drop(const PaneSpot &spot) override
    {
        if (!hover(spot))
            return tellImportFault(m_file, m_part.part);
        if (!m_trial) {
            QMessageBox::information(
                MainWindow::instance(), u"パーツ配置"_s,
                u"目的のパーツ階層は回転または拡大縮小されているため、パーツ配置は行われません。"_s);
            return;
        }
        Qmi_SetDragMode(false);
        const auto storey = storeyOf(m_part);
        if (storey)
            enter(*storey);
        setCompanyFree(m_part.part);
        emit events().partAdded(m_part.part);
        m_trial->keep();
        m_trial.reset();
        showAsSelected(m_part.part, m_file);
        if (const QString missing = leftOutOfDrawing(m_file); !missing.isEmpty())
            RX_UICTL::ShowStatusMessage(
                u"「%1」を配置しました。読み込めなかったもの：%2"_s.arg(m_part.name(), missing));
        else if (m_walls->refusal().isEmpty())
            RX_UICTL::ShowStatusMessage(
                u"「%1」を%2配置しました"_s.arg(m_part.name(), storey ? storey->name + u'に' : QString()));
        Prt_PropGuide::showOnce();
    }

private:
    /// What was put there without a chosen tab, or from a walk, which shows that of the walker, belongs to the storey
    /// all the same, and is seen in its plan alone. So does a door or window whatever tab is chosen, for an elevation
    /// offers the walls of every storey, and a solar panel, which goes with its roof.
    void enter(const Storey &storey) const
    {
        const int layer = MDL_MAIN::GetAllocateParts();
        const auto chosen = storeyWith(layer); // of the house beside this one?
        const bool isChosen = g_MainMode != ModeWalkThrough && layer != EditSelection.CurrentParts &&
                              !(chosen && storeyWith(storey.part) && chosen->house != storey.house);
        if ((isChosen && m_mount != Mount::InWall && !isForRoofs(m_part)) || !isStraight(storey.part))
            return;
        const Placement placement = placementIn(m_part.placement(), m_part.frame(), storey.part);
        if (Qmi_MoveParts(m_part.part, storey.part) >= 0)
            m_part.setPlacement(placement);
    }
    bool LoadDragDropParts()
    {
        PRT_ALOC::EndAllocation();
        m_trial.emplace(QME_UNDO_PLACE_PARTS, u"パーツ配置"_s);
        m_walls.emplace();
        m_part = SceneObject::Part(loadPart(MDL_MAIN::GetAllocateParts(), m_file));
        if (m_part.part < 0) {
            m_trial.reset();
            tellUnreadable();
            return false;
        }
        const QString folder = QFileInfo(m_file).path();
        m_mount = g_OpenWindowMode ? Mount::InWall : mountOf(m_part, folder, footInFile(m_part));
        if (m_mount != Mount::InWall && naviStepEffects().placeKind == NaviPlaceKind::Ceiling)
            m_mount = Mount::Hanging;
        Qmi_SetPartsVisibleGroup(m_part.part, visibleGroupOf(m_mount, folder).value_or(GroupFurniture));
        m_arrived = Qmi_Snapshot();
        Qmi_SetDragMode(true);
        return true;
    }

    const QString m_file;
    std::optional<Trial> m_trial; // while the part is in the scene
    SceneObject m_part;
    Mount m_mount = Mount::Standing;
    std::optional<WallOpenings> m_walls;        // before it came
    std::shared_ptr<const SceneData> m_arrived; // the design with the part as its file has it
};
} // namespace

void showAsSelected(int part, const QString &file)
{
    Pal_AddHistory(PaletteKind::Parts, file);
    SRCH_MAIN::CountUpUse(file);
    emit events().sceneChanged();
    if (!inMode(ModePathEdit)) {
        RX_UICTL::BackToTool();
        PRT_ALOC::SelectPart(part);
    }
    RX_MAIN::RedrawAllPanes();
}

std::unique_ptr<Cargo> partCargo(const QString &file) { return std::make_unique<PartCargo>(file); }

} // namespace Furnishing
