// Dragging the current light in the panes: under the dialogs of lights, and in the palette's light-moving mode.
#include "engine/session.h"
#include "engine/shapes.h"
#include "main/core/panetool.h"
#include "main/core/placement.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/lights/lightdialogs.h"
#include "main/lights/lightfields.h"
#include "main/mainwindow/mainwindow.h"
#include "main/uistate/modeset.h"
#include "main/uistate/uictl.h"

using namespace Qt::StringLiterals;

namespace
{

LightRecord currentLight()
{
    LightRecord record;
    Qmi_GetLight(Qmi_GetCurrentLight(), record);
    return record;
}

class LightDrag : public PaneDrag
{
public:
    LightDrag(int pane, QPointF press) : m_pane(pane), m_start(currentLight()), m_last(pointAt(press)) {}
    void move(const PaneMouse &mouse) override
    {
        if (!m_step && !mouse.hasLeftPress())
            return;
        if (!m_step)
            m_step.emplace(QME_UNDO_ONE_LIGHT, u"光源パレット(移動)"_s);
        const std::optional<Vec3> point = pointAt(mouse.position);
        if (point && m_last)
            Qmi_MoveLight(m_pane, m_light, *point, *m_last);
        m_last = point ? point : m_last;
        LIT_MAIN::lightWasEdited(m_light);
    }
    void release(const PaneMouse &mouse) override
    {
        move(mouse);
        if (m_step)
            m_step->keep();
    }
    void cancel() override
    {
        Qmi_SetLight(m_light, m_start, Qmi_GetLightName(m_light));
        LIT_MAIN::lightWasEdited(m_light);
        m_step.reset();
    }

private:
    /// In the perspective a light keeps its height.
    std::optional<Vec3> pointAt(QPointF pixel) const
    {
        PanePoint under;
        Qmi_GetVirtualCoordinates(m_pane, pixel.x(), pixel.y(), under);
        if (m_pane == PanePerspective && Qmi_LinePlaneIntersect(under.ray, m_start.location, 2, under.point) != 0)
            return {};
        return under.point;
    }

    const int m_pane, m_light = Qmi_GetCurrentLight();
    const LightRecord m_start;
    std::optional<Vec3> m_last;
    std::optional<UndoRecord> m_step;
};

class LightTool : public PaneTool
{
public:
    bool press(PaneView &view, const PaneMouse &mouse) override
    {
        if (mouse.button != Qt::LeftButton || !takes(view))
            return false;
        view.startDrag(std::make_unique<LightDrag>(view.pane(), mouse.position));
        return true;
    }
    bool escape() override
    {
        const bool moving = inMode(ModeLightEdit);
        if (moving)
            LIT_MAIN::SetLightEditMode(false);
        return moving;
    }
    std::optional<QCursor> cursor(PaneView &view, const PaneMouse &) override
    {
        return takes(view) ? std::optional<QCursor>(Qt::SizeAllCursor) : std::nullopt;
    }

private:
    /// A parallel light has no place in the perspective, whose drags stay with the camera.
    static bool takes(const PaneView &view)
    {
        return inMode(ModeLightDialog, ModeLightEdit) && Qmi_GetCurrentLight() >= 0 &&
               (view.pane() != PanePerspective || currentLight().kind != LightKind::Parallel);
    }
};

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    addPaneTool(window, PaneTool::Input, std::make_unique<LightTool>());
    actions.on("LightMoveButton", [] { LIT_MAIN::SetLightEditMode(!inMode(ModeLightEdit)); });
    QObject::connect(&events(), &ProgramEvents::modeChanged, &window, [](MainMode former) {
        if ((former == ModeLightEdit) == inMode(ModeLightEdit))
            return;
        Qmi_SetExtEnv(ItemLightSymbols, inMode(ModeLightEdit) ? int(LightSymbolsDragged) : g_LightPaletteShown);
        RX_MAIN::RedrawAllPanes();
    });
});

} // namespace

void LIT_MAIN::SetLightEditMode(bool on)
{
    if (on && g_LightPaletteShown && !inMode(ModeLightEdit)) {
        RX_UICTL::ChangeMode(ModeLightEdit);
        RX_UICTL::ShowStatusHint(u"パレットで光源を選び、図面上をドラッグして動かします"_s);
    } else if (!on && inMode(ModeLightEdit)) {
        RX_UICTL::BackToTool();
        RX_UICTL::ShowStatusMessage({});
    }
}
