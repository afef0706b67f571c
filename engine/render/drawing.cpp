// Draw areas of the panes: where they draw, when, and what becomes of their pictures.

#include "engine/render/panepicture.h"
#include "engine/render/rayscene.h"

namespace
{
constexpr int Refused = -1200;
constexpr unsigned OffScreen = 0x88;

DrawArea *areaOf(int pane) { return pane >= 0 && pane < 4 ? &state().draw.areas[pane] : nullptr; }

void draw(int pane)
{
    Engine::State &s = state();
    DrawArea &area = s.draw.areas[pane];
    PictureOrder order;
    order.pane = pane;
    const DrawTarget *target = area.target();
    order.pixelRatio = target ? target->devicePixelRatio() : 1;
    order.size = (QSizeF(s.view.panes[pane].size) * order.pixelRatio).toSize().expandedTo({1, 1});
    order.symbols = target && !(area.flags & OffScreen);
    order.fast = s.view.dragMode && target;
    area.picture = panePicture(order);
    area.picture.setDevicePixelRatio(order.pixelRatio);
    area.drawnScene = s.scene;
    area.drawnView = s.view;
}
} // namespace

void DrawState::beginScene() { rays = nullptr; }

void DrawState::release()
{
    for (DrawArea &area : areas)
        area = {};
    rays = nullptr;
}

int Qmi_InitDrawEx(int pane, DrawTarget *target, unsigned flags, int library)
{
    DrawArea *area = areaOf(pane);
    if (area) {
        *area = {};
        area->ready = true;
        area->flags = flags;
        area->library = library;
        if (target)
            area->shownBy = target->m_self;
    }
    return state().session.drawResult = area ? 0 : Refused;
}

int Qmi_GetGraphicLibrary() { return 1; }

int Qmi_Draw(int pane)
{
    DrawArea *area = areaOf(pane);
    if (!area || !area->ready)
        return -1;
    draw(pane);
    if (DrawTarget *target = area->target())
        target->repaint();
    return 0;
}

void Qmi_Redraw(int pane)
{
    DrawArea *area = areaOf(pane);
    if (!area || !area->ready)
        return;
    const Engine::State &s = state();
    if (area->picture.isNull() || area->drawnView != s.view || !area->drawnScene.isSame(s.scene))
        draw(pane);
    if (DrawTarget *target = area->target())
        target->showPicture(area->picture);
}

QImage Qmi_GetRenderingImage(int pane)
{
    const DrawArea *area = areaOf(pane);
    return area ? area->picture : QImage();
}
