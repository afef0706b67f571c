// The window that gives any part a light.
#include "engine/scene.h"
#include "engine/session.h"
#include "main/core/toolwindow.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/lights/lamps.h"
#include "main/lights/lightcommands.h"
#include "main/lights/lightdialogs.h"
#include "main/lights/lightfields.h"
#include "main/mainwindow/mainwindow.h"
#include "main/parts/allocateform.h"
#include "main/uistate/uictl.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;
using namespace LIT_MAIN;

namespace
{

/// A white bulb in the middle of the part.
PartsLightInfo firstLight(int part)
{
    Box3 box;
    Qmi_GetPartsDefBoundary(part, box);
    PartsLightInfo info{.light = {}, .effectLayer = 1, .on = true, .castsShadow = true};
    info.light.kind = LightKind::Point;
    info.light.diffuse = {0.8, 0.8, 0.8};
    info.light.ambientRatio = 0.1;
    // The midpoint of the part's own boundary: corners (0, 0, 0) and (400, 200, 100) put the bulb
    // at (200, 100, 50).
    info.light.location = (box.min + box.max) / 2.0;
    info.light.elevation = 90;
    info.light.attenuation = {0.1, 0.0005, 0.0000001};
    return info;
}

class PartsLightWindow : public ToolWindow
{
public:
    explicit PartsLightWindow(int part)
        : ToolWindow({"PartsLightForm", u"パーツの光源設定"_s, ModeLightDialog, QME_UNDO_LIGHT, u"光源設定"_s}),
          m_part(part), m_light(*this, m_fields, true), m_info(firstLight(part)),
          m_symbols(Qmi_GetExtEnv(ItemLightSymbols))
    {
        // Zero means that a stored light was found. Otherwise m_has stays false and the window
        // works from the values of firstLight().
        m_has = Qmi_GetExtendLightInfoEx(part, m_info) == 0;
        if (m_has)
            m_infoAtOpening = m_info;
        Qmi_GetExtendRenderInfoEx(part, m_shadows);
        // The setting found before is already in m_symbols, from the initializer list, and
        // closing() puts it back.
        Qmi_SetExtEnv(ItemLightSymbols, LightSymbolsShown);

        auto *switches = new QHBoxLayout;
        switches->addWidget(m_fields.check(u"光源を持つ(&G)"_s, m_has, [this] { giveOrTakeLight(); }));
        switches->addWidget(lightCheck(u"点灯する(&O)"_s, m_info.on), 1);
        QTabWidget *tabs = m_light.pages([this](QGridLayout *other) { addOtherRows(other); });
        m_fields.onShow([=, this] { tabs->setEnabled(m_has); });
        auto *shadows = new QVBoxLayout;
        shadows->addWidget(shadowCheck(u"この形状に影を落とさない(&B)"_s, &PartsRenderInfo::noShadowOnSelf));
        shadows->addWidget(shadowCheck(u"他の形状に影を落とさない(&A)"_s, &PartsRenderInfo::noShadowOnOthers));
        shadows->addWidget(new QLabel(u"※点光源のみ影響します"_s));
        auto *page = new QVBoxLayout;
        page->addLayout(switches);
        page->addWidget(tabs);
        page->addWidget(framed(u"レンダリング設定"_s, shadows));
        setContent(page, false);
        // Brings the scene in line with the stored record at once, and tells m_light which light
        // it edits.
        setLight(m_has ? std::optional(m_info) : std::nullopt);
        connect(&events(), &ProgramEvents::sceneChanged, this, [this] {
            if (Qmi_CheckPartsIndex(m_part) != 0)
                accept();
        });
    }

private:
    void setLight(const std::optional<PartsLightInfo> &info)
    {
        // The stored record and the light in the scene change together here, so that neither is
        // left without the other. Ticks, edits and Cancel all come through this method.
        if (info) {
            Qmi_SetExtendLightInfoEx(m_part, *info);
            CreatePartsLight(m_part, *info);
        } else {
            Qmi_DelLight(Qmi_GetPartsLightIndex(m_part));
            Qmi_DeletePartsExtendBlockEx(m_part, PartLightBlock);
        }
        // Looked up again after each change, because the light may just have been created or
        // deleted.
        m_light.setLight(Qmi_GetPartsLightIndex(m_part));
    }
    /// With the values of the pages as they are, and those of this window's own controls.
    void writeInfo()
    {
        // Only the light record is fetched here. The switch, the shadow mark and the layer are
        // already in m_info, where their controls write them directly.
        m_info.light = relativeRecord(m_light.light());
        setLight(m_info);
    }
    void giveOrTakeLight()
    {
        // The check box has already changed m_has when this runs. The record must be read before
        // setLight({}) deletes the light that it describes.
        if (!m_has) {
            m_info.light = relativeRecord(m_light.light()); // it comes back with the mark
            return setLight({});
        }
        // Ticking the box gives a burning light, even if it was switched off before it was taken
        // away.
        m_info.on = true;
        // Only for a part that came without a light: its bulb starts inside the shape, so both
        // shadow exclusions are set.
        if (!m_infoAtOpening)
            m_shadows = {true, true};
        setLight(m_info);
    }
    QCheckBox *lightCheck(const QString &caption, bool &value)
    {
        // The check keeps writing through this reference, so it has to be a member that lives as
        // long as the window, such as those of m_info.
        QCheckBox *box = m_fields.check(caption, value, [this] { writeInfo(); });
        m_fields.onShow([=, this] { box->setEnabled(m_has); });
        return box;
    }
    /// Makers of parts see where a part above has the switch.
    QCheckBox *shadowCheck(const QString &caption, bool PartsRenderInfo::*which)
    {
        // No callback: a tick changes only m_shadows, and the part gets it in closing() when the
        // window is accepted.
        QCheckBox *box = m_fields.check(caption, m_shadows.*which);
        // Climbs from parent to parent until the index is negative. Outside g_DevMode the loop
        // body never runs and the box keeps its plain background.
        for (int above = Qmi_GetParentPartsIndex(m_part); g_DevMode && above >= 0;
             above = Qmi_GetParentPartsIndex(above))
            if (PartsRenderInfo its; Qmi_GetExtendRenderInfoEx(above, its) == 0 && its.*which) {
                box->setAutoFillBackground(true);
                box->setBackgroundRole(QPalette::ToolTipBase);
            }
        return box;
    }
    void addOtherRows(QGridLayout *other)
    {
        // Option 0 stores layer 1 and option 1 stores layer 0. When read back, a layer other than
        // 1 shows as the second option.
        const auto setReach = [this](int option) {
            m_info.effectLayer = 1 - option;
            writeInfo();
        };
        for (QRadioButton *option : m_fields.options(
                 {u"この階層以下に影響(&K)"_s, u"この階層のみ影響(&H)"_s},
                 [this] { return m_info.effectLayer == 1 ? 0 : 1; }, setReach))
            addRow(other, {}, option);
        addRow(other, {}, lightCheck(u"レンダリング時に影を作る(&R)"_s, m_info.castsShadow));
    }

    void place() override { placeOffSelection(); }
    void closing(bool accepted) override
    {
        // An empty m_infoAtOpening makes this take the light away again. The shadow marks need no
        // such step, as they have not been written yet.
        if (!accepted)
            setLight(m_infoAtOpening); // the step may be that of another window, which stays open
        else if (m_shadows == PartsRenderInfo())
            Qmi_DeletePartsExtendBlockEx(m_part, PartShadowBlock);
        else
            Qmi_SetExtendRenderInfoEx(m_part, m_shadows);
        Qmi_SetCurrentLight(-1);
        Qmi_SetExtEnv(ItemLightSymbols, m_symbols);
    }
    void closed(bool accepted) override
    {
        ToolWindow::closed(accepted);
        emit events().sceneChanged();
        RX_MAIN::RedrawAllPanes();
    }

    const int m_part;
    LightFields m_light;
    // Keeps its values while the part has no light, so that unticking and ticking again brings the
    // same lamp back.
    PartsLightInfo m_info;
    // Empty if the part had no light when the window opened.
    std::optional<PartsLightInfo> m_infoAtOpening;
    PartsRenderInfo m_shadows;
    const int m_symbols;
    bool m_has = false;
};

const AreaCommands commands([](Actions &actions, MainWindow &) {
    // Hands the allocate form a function to call, so that it can open this window too.
    Prt_AllocateForm::openLightWindow = PartsLightForm::Execute;
    actions.on("EditAttributeSubMenu(3)", [] {
        // A negative index means that no part is selected.
        if (EditSelection.SelectedParts >= 0)
            PartsLightForm::Execute(EditSelection.SelectedParts);
    });
});

} // namespace

QDialog *PartsLightForm::Execute(int part)
{
    QDialog *window = ToolWindow::open<PartsLightWindow>(part);
    RX_UICTL::ShowStatusHint(u"パーツの光源を設定します。図面上をドラッグすると、光源が動きます"_s);
    return window;
}
