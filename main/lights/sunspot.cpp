/*
 * Lets the user click a place in the plan pane, asks for its height and keeps the result as one
 * shared point, drawn as an orange dot. SpotTool turns pane events into calls on the object behind
 * sunSpot(), which stores the point, emits changed() and redraws the panes. Clicks are taken only
 * in ModeSunlightSetup, and a modeChanged handler drops the point when that mode ends. The point
 * is held in the coordinates of level 0 and converted on the way in and out.
 */
#include "main/lights/sunspot.h"

#include "controls/fielddialog.h"
#include "engine/scene.h"
#include "engine/views.h"
#include "main/core/camera.h"
#include "main/core/house.h"
#include "main/core/panetool.h"
#include "main/core/partqueries.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/uistate/modeset.h"
#include "main/uistate/uictl.h"
#include "platform/usersettings.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QLabel>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace
{

/// False when the user cancels.
bool Diag_SLGuide(QWidget *owner)
{
    bool noMore = settingNumber("Environment", "SLDiagGuideNoMoreShow", 0) == 1;
    // A former tick skips the guide and counts as consent.
    if (noMore)
        return true;
    FieldDialog dialog(owner);
    dialog.setWindowTitle(u"地点指定"_s);
    auto *content = new QVBoxLayout;
    const QString firstStep = g_DirectionMode == CompassNames
                                  ? u"１．左の平面図 上で、日当たりを調べたい位置をクリックしてください。"_s
                                  : u"１．日当たりを調べたい位置を左の上面図上でクリック。"_s;
    for (const QString &line :
         {u"このウィンドウの [OK] ボタンを押したのち、"_s, firstStep,
          u"２．調べたい場所の高さを入力してください。\n　　※初期値では、その場所の床面が入力されています。"_s,
          u"３．パレットに指定した場所での日照時間・日影時間が表示されます。"_s,
          u"以上の手順でチェックをしてください。"_s, u"※再計測するときは、再度１からの手順で行ってください。"_s})
        content->addWidget(new QLabel(line));
    content->addWidget(dialog.fields().check(u"次回からこのメッセージを表示しない(&N)"_s, noMore));
    dialog.setContent(content, true);
    if (!dialog.Execute())
        return false;
    // Reached only after OK, so a tick followed by Cancel is forgotten.
    setSetting("Environment", "SLDiagGuideNoMoreShow", noMore ? 1 : 0);
    return true;
}

/// Asks for the height in millimetres.
bool Diag_SLSetUp(QWidget *owner, int &height)
{
    // One kilometre up or down in millimetres; negative heights are allowed.
    constexpr int Highest = 1000000;
    FieldDialog dialog(owner);
    dialog.setWindowTitle(u"地点指定"_s);
    NumberEdit *field = dialog.fields().count(height, -Highest, Highest);
    field->setUnitText(u"mm"_s);
    QGridLayout *grid = fieldGrid();
    addRow(grid, u"高さ(&H):"_s, field);
    auto *content = new QVBoxLayout;
    content->addWidget(new QLabel(u"高さを指定して、OKボタンを押してください。"_s));
    content->addLayout(grid);
    dialog.setContent(content, true);
    field->setFocus();
    field->selectAll();
    if (!dialog.Execute())
        return false;
    setSetting("Environment", "SunDirHeight", height);
    return true;
}

class SpotTool : public PaneTool
{
public:
    bool click(PaneView &view, const PaneMouse &mouse) override
    {
        if (mouse.button != Qt::LeftButton || !takes(view))
            return false;
        const Ray ray = rayAt(PaneTop, mouse.position);
        // The dialog works in whole millimetres: a standing height of 449.6 is offered as 450.
        int height = int(std::nearbyint(standingHeight(workspaceAt(ray.origin), ray.origin)));
        if (!Diag_SLSetUp(view.window(), height)) {
            // Cancelling also removes a spot chosen earlier, and the click still counts as
            // handled.
            sunSpot().setPoint({});
            return true;
        }
        Vec3 spot(ray.origin.x, ray.origin.y, height + 1); // clear of the floor
        // From the level being edited to the whole design; paint() passes the two levels the other
        // way round.
        Qmi_TransferPoints({&spot, 1}, asLevel(EditSelection.CurrentParts), 0);
        sunSpot().setPoint(spot);
        return true;
    }
    bool escape() override
    {
        // Read before the mode changes, because inMode() would give false afterwards.
        const bool asking = inMode(ModeSunlightSetup);
        if (asking)
            sunSpot().SetSunlightCheckMode(false);
        return asking;
    }
    std::optional<QCursor> cursor(PaneView &view, const PaneMouse &) override
    {
        return takes(view) ? std::optional<QCursor>(Qt::CrossCursor) : std::nullopt;
    }
    void paint(PaneView &view, QPainter &painter) override
    {
        if (!sunSpot().point())
            return;
        double x = 0, y = 0;
        // A copy, since the transfer rewrites it in place and the stored point must keep its
        // design coordinates.
        Vec3 spot = *sunSpot().point();
        Qmi_TransferPoints({&spot, 1}, 0, asLevel(EditSelection.CurrentParts));
        if (!Qmi_GetPosInWindow(view.pane(), spot, x, y))
            return;
        painter.save();
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(Qt::white, 2));
        painter.setBrush(QColor(240, 100, 0));
        painter.drawEllipse(QPointF(x, y), 6, 6);
        painter.restore();
    }

private:
    static bool takes(const PaneView &view) { return inMode(ModeSunlightSetup) && view.pane() == PaneTop; }
};

const AreaCommands commands([](Actions &, MainWindow &window) {
    addPaneTool(window, PaneTool::Input, std::make_unique<SpotTool>());
    QObject::connect(&events(), &ProgramEvents::modeChanged, &window, [](MainMode former) {
        // Cleaning up here rather than in escape() covers other ways out of the mode too. Entering
        // the same mode again keeps the point.
        if (former == ModeSunlightSetup && !inMode(ModeSunlightSetup)) {
            sunSpot().setPoint({});
            RX_UICTL::ShowStatusMessage({});
        }
    });
});

} // namespace

SunSpot &sunSpot()
{
    static SunSpot spot;
    return spot;
}

void SunSpot::SetSunlightCheckMode(bool on)
{
    // A refused guide falls through to the second branch: a setup already running ends, and from
    // another mode nothing is switched.
    if (on && Diag_SLGuide(MainWindow::instance())) {
        RX_UICTL::ChangeMode(ModeSunlightSetup);
        RX_UICTL::ShowStatusHint(u"日当たりを調べたい位置を、平面図でクリックしてください（Escキーで終了）"_s);
    } else if (inMode(ModeSunlightSetup)) {
        RX_UICTL::ChangeMode(ModeSunlightCheck);
    }
    emit changed();
}

void SunSpot::setPoint(const std::optional<Vec3> &point)
{
    // Set before the signal, so that listeners who ask point() get the new value. An empty value
    // takes the mark away.
    m_point = point;
    emit changed();
    RX_MAIN::RedrawAllPanes();
}
