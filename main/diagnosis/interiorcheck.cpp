#include "main/diagnosis/interiorcheck.h"

#include "engine/materials.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "engine/views.h"
#include "main/core/house.h"
#include "main/core/networkids.h"
#include "main/core/palettepages.h"
#include "main/core/panetool.h"
#include "main/core/partqueries.h"
#include "main/core/placement.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/uistate/uictl.h"

#include <QMessageBox>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace
{
bool isOn() { return g_MainMode == ModeInteriorDiagnosis; }

void check(int room)
{
    QWidget *owner = MainWindow::instance();
    InteriorQuestion question;
    if (room < 0 || !CommandForm::GetNWizID(room, question.roomId)) {
        QMessageBox::information(owner, u"確認"_s, u"部屋を選択してください"_s);
        return;
    }
    const std::optional<QString> person = Diag_ICProfileSelect::Execute(owner);
    if (!person)
        return;
    question.person = *person;
    question.textures = texturesOf(room);
    FloorPlanProgram *plan = FloorPlanProgram::running;
    if (!plan)
        QMessageBox::information(owner, u"インテリア診断"_s, u"間取り編集プログラムが必要です。"_s);
    else if (const std::optional<InteriorVerdict> verdict = plan->checkInterior(question))
        Diag_ICResult::Execute(owner, *verdict);
}

class RoomPick : public PaneTool
{
public:
    bool press(PaneView &, const PaneMouse &mouse) override { return isOn() && mouse.button == Qt::LeftButton; }
    bool click(PaneView &view, const PaneMouse &mouse) override
    {
        if (!press(view, mouse))
            return false;
        QTimer::singleShot(0, &view, [room = roomAt(view.pane(), mouse.position).value_or(-1)] { check(room); });
        return true;
    }
    bool escape() override
    {
        const bool wasOn = isOn();
        SetInteriorDiagMode(false);
        return wasOn;
    }
    std::optional<QCursor> cursor(PaneView &, const PaneMouse &) override
    {
        return isOn() ? std::optional(QCursor(Qt::PointingHandCursor)) : std::nullopt;
    }
};

const AreaCommands commands([](Actions &, MainWindow &window) {
    addPaneTool(window, PaneTool::Input, std::make_unique<RoomPick>());
    QObject::connect(&paletteEvents(), &PaletteEvents::kindShown, &window, [] {
        if (paletteType() != PaletteKind::InteriorDiagnosis)
            SetInteriorDiagMode(false);
    });
    QObject::connect(&events(), &ProgramEvents::cancelViewInputModes, &window, [] { SetInteriorDiagMode(false); });
});

void gatherTextures(int part, std::vector<PlacedTexture> &textures)
{
    const int model = Qmi_GetPartsModelIndex(part);
    for (int shape = 0; model >= 0 && shape < Qmi_GetShapeNum(model); ++shape)
        for (int face = 0; face < Qmi_GetPrimitiveListNum(model, shape); ++face)
            for (const int texture : {Qmi_GetPrimitiveTexture(model, shape, face), Qmi_GetShapeTexture(model, shape)})
                if (QString file; texture >= 0 && Qmi_GetTextureFilename(texture, file) >= 0 && !file.isEmpty()) {
                    textures.push_back({file, Qmi_GetShapeName(model, shape)});
                    break;
                }
    for (int i = 0; i < Qmi_GetChildPartsNum(part); ++i)
        gatherTextures(Qmi_GetChildPartsIndex(part, i), textures);
}
} // namespace

void SetInteriorDiagMode(bool on)
{
    if (on == isOn())
        return;
    if (on) {
        emit events().cancelViewInputModes();
        Diag_ICGuide::Execute(MainWindow::instance());
    }
    on ? RX_UICTL::ChangeMode(ModeInteriorDiagnosis) : RX_UICTL::BackToTool();
    RX_UICTL::ShowStatusHint(on ? u"インテリアコーディネート診断を行う部屋をクリックしてください。"_s : QString());
}

std::vector<PlacedTexture> texturesOf(int part)
{
    std::vector<PlacedTexture> textures;
    gatherTextures(part, textures);
    return textures;
}
