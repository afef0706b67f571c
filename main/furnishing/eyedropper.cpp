// The eyedropper: a click on a surface finds its texture or colour among those in use, ready to be dragged elsewhere.

#include "controls/picturebutton.h"
#include "main/core/house.h"
#include "main/core/panetool.h"
#include "main/core/placement.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/materials/dressing.h"
#include "main/palette/modebuttons.h"
#include "main/palette/palettebrowser.h"
#include "main/palette/palettepanel.h"
#include "main/uistate/modeset.h"
#include "main/uistate/uictl.h"
#include "main/views/cursors.h"

using namespace Qt::StringLiterals;

namespace Furnishing
{
namespace
{
void Mai_SpuitExecute(bool on)
{
    if (on) {
        emit events().cancelViewInputModes();
        RX_UICTL::ChangeMode(ModeEyedropper);
        RX_UICTL::ShowStatusHint(u"調べたい面をクリックしてください。その色やテクスチャをパレットで選びます"_s);
    } else if (inMode(ModeEyedropper)) {
        RX_UICTL::BackToTool();
        RX_UICTL::ShowStatusMessage({});
    }
}

void showInPalette(const PickHit &hit)
{
    const auto [color, texture, file] = wornMaterial(MaterialTarget::Face(hit.model, hit.shape, hit.face));
    const bool textured = !file.isEmpty();
    Mai_SpuitExecute(false);
    if (const PaletteKind kind = textured ? PaletteKind::Texture : PaletteKind::Color; paletteType() != kind)
        Pal_SelectPalette(kind);
    PaletteBrowser &browser = paletteBrowser();
    browser.selectTabOf(TabSource::InUse);
    if (textured)
        browser.Mai_SelectPaletteFromFileName(file);
    else
        browser.Mai_SelectPaletteFromIndex(
            int(std::ranges::find(browser.files(), color, &PaletteFileInfo::color) - browser.files().begin()));
}

/// Drags go on moving the camera.
class Eyedropper : public PaneTool
{
    bool click(PaneView &view, const PaneMouse &mouse) override
    {
        if (!inMode(ModeEyedropper))
            return false;
        if (const auto hit = touchedAt(view.pane(), mouse.position))
            showInPalette(*hit);
        return true;
    }
    bool escape() override
    {
        const bool on = inMode(ModeEyedropper);
        Mai_SpuitExecute(false);
        return on;
    }
    std::optional<QCursor> cursor(PaneView &, const PaneMouse &) override
    {
        return inMode(ModeEyedropper) ? std::optional(paneCursor(u"palette/eyedropper"_s)) : std::nullopt;
    }
};

const AreaCommands commands([](Actions &, MainWindow &window) {
    addPaneTool(window, PaneTool::Input, std::make_unique<Eyedropper>());
    for (const PaletteKind kind : {PaletteKind::Color, PaletteKind::Texture}) {
        auto *button = new PictureButton(u"palette/eyedropper"_s, u"スポイト"_s);
        button->setObjectName(u"WebExecCmd"_s);
        button->setTwoState(true);
        followMode(*button, ModeEyedropper);
        QObject::connect(button, &PictureButton::Click, button, [] { Mai_SpuitExecute(!inMode(ModeEyedropper)); });
        palettePanel().addButton(kind, button, PalettePanel::Pick);
    }
});
} // namespace
} // namespace Furnishing
