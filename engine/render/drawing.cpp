// Draw areas of the panes: where they draw, when, and what becomes of their pictures.

#include "engine/core/state.h"
#include "engine/pictures.h"
#include "engine/render/shownscene.h"
#include "engine/render/symbols.h"
#include "platform/files.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QTimer>

using namespace engine;
using namespace Qt::StringLiterals;

namespace
{
constexpr int Refused = -1200;

// Null for a pane outside 0 to 3. draw() uses the result untested, so its callers must first make
// sure of both the area and its `scene`.
DrawArea *areaOf(int pane) { return pane >= 0 && pane < 4 ? &state().draw.areas[pane] : nullptr; }

void reportDamagedPictures(const DrawArea &area)
{
    // insert() tells whether a digest is new to the set, so a damaged picture is named once until
    // beginScene() empties it. While `view.textures` is off, the loop ends at once and marks
    // nothing as told.
    Engine::State &s = state();
    QStringList names;
    for (int i = s.scene.textures.next(0); s.view.textures && i >= 0; i = s.scene.textures.next(i + 1))
        if (const Ref<Picture> &picture = s.scene.textures.get(i)->picture)
            if (picture->isDamaged() && s.draw.damagedPictures.insert(picture->digest).second)
                names << picture->name;
    if (names.isEmpty())
        return;
    const QString text = u"次の画像は壊れているか大きすぎるため、表示できません。\n"_s + names.mid(0, 10).join(u'\n');
    // Without a window the message comes at once. Otherwise it waits for the event loop with its
    // own weak pointer to the window, as the area may be reset by then.
    if (!area.target()) {
        showMessage(text);
        return;
    }
    // No window may open in the midst of a paint event.
    QTimer::singleShot(0, [text, window = area.shownBy] {
        if (!window.expired())
            showMessage(text);
    });
}

/// Only a window gets quick pictures, and symbols.
void draw(int pane, bool sharp = false)
{
    using enum PanePicture::Haste;
    DrawArea &area = *areaOf(pane);
    const DrawTarget *target = area.target();
    const bool inWindow = target && !(area.flags & OffScreen);
    PictureFormat format{.pane = pane, .flags = area.flags, .library = area.library};
    format.pixelRatio = target ? target->devicePixelRatio() : 1;
    // Whole pixels: a ratio of 1.5 gives lines of 1, a ratio of 2 lines of 2, and below 1 they
    // stay at 1.
    format.lineWidth = std::max(std::floor(format.pixelRatio), 1.0);
    // A pane without any extent still orders one pixel.
    format.size = (state().view.panes[pane].size * format.pixelRatio).expandedTo({1, 1});
    const auto haste = sharp || !inWindow ? None : state().view.dragMode ? Moving : Quick;
    area.scene->update(pictureOrder(format), paneRays(pane), scene(), haste);
    area.scene->show(area.picture);
    if (inWindow && !area.picture.isNull()) {
        // This precedes the symbols because a QPainter on an image scales its coordinates by the
        // image's ratio.
        area.picture.setDevicePixelRatio(format.pixelRatio);
        drawSymbols(area.picture, pane, *area.scene);
    }
    if (pane == 3)
        reportDamagedPictures(area);
}
} // namespace

// Drops what belongs to the scene before: ray trees, parts left out, plan settings. The draw areas
// stay, with their last pictures.
void DrawState::beginScene()
{
    rays = wholeRays = nullptr;
    std::ranges::fill(leftOut, LeftOut{});
    walkedThrough = {};
    planHeight.reset();
    planFloor.reset();
    planShowsRooms = false;
    housesHide = false;
    damagedPictures.clear();
}

void DrawState::release()
{
    // An area without `scene` counts as none, so drawing is refused until Qmi_InitDrawEx sets the
    // pane up again.
    for (DrawArea &area : areas)
        area = {};
    rays = wholeRays = nullptr;
}

int Qmi_InitDrawEx(int pane, DrawTarget *target, unsigned flags, int library)
{
    DrawArea *area = areaOf(pane);
    if (area) {
        *area = {};
        // The window is looked up at each call and not captured, so a call after it has closed
        // does nothing.
        area->scene = std::make_shared<PanePicture>([area] {
            if (DrawTarget *window = area->target())
                window->repaint();
        });
        area->flags = flags;
        area->library = library;
        // Stays empty without a target, which makes the pane draw off screen.
        if (target)
            area->shownBy = target->m_self;
    }
    return area ? 0 : Refused;
}

int Qmi_GetGraphicLibrary() { return 1; }

int Qmi_Draw(int pane)
{
    DrawArea *area = areaOf(pane);
    if (!area || !area->scene)
        return -1;
    DrawTarget *target = area->target();
    // Counted before drawing, and returned only if there is a picture.
    const int running = runningMotions();
    draw(pane);
    if (target)
        target->repaint();
    return area->picture.isNull() ? -1 : running;
}

void Qmi_Redraw(int pane)
{
    DrawArea *area = areaOf(pane);
    if (!area || !area->scene)
        return;
    // Unlike Qmi_Draw, this hands the picture straight to the window and reports no failure.
    DrawTarget *target = area->target();
    draw(pane);
    if (target)
        target->showPicture(area->picture);
}

bool Qmi_IsPictureSharp(int pane)
{
    const DrawArea *area = areaOf(pane);
    return area && area->scene && area->scene->isSharp();
}

void Qmi_FinishPicture(int pane)
{
    const DrawArea *area = areaOf(pane);
    if (!area || !area->scene)
        return;
    draw(pane, true);
    if (DrawTarget *target = area->target())
        target->repaint();
}

QImage Qmi_GetRenderingImage(int pane)
{
    const DrawArea *area = areaOf(pane);
    if (!area || area->picture.isNull())
        return {};
    // A quick picture is replaced by a sharp one first; `area` then already holds the new one. A
    // pane that was never drawn has been turned away above.
    if (!Qmi_IsPictureSharp(pane))
        Qmi_FinishPicture(pane);
    return area->picture;
}

int Qmi_OutputRenderingImageToFile(int pane, const QString &path)
{
    const QImage picture = Qmi_GetRenderingImage(pane);
    if (picture.isNull() ||
        picture.sizeInBytes() > std::numeric_limits<int>::max()) // a bitmap tells its length in 32 bits
        return -1;
    if (path != "<clipboard>"_L1)
        return replaceFile(path, bitmapFile(picture)) == WriteResult::Done ? 0 : -1;
    // The clipboard exists only with a QGuiApplication; under a plain QCoreApplication, or none,
    // the cast gives null.
    if (!qobject_cast<QGuiApplication *>(QCoreApplication::instance()))
        return -1;
    QGuiApplication::clipboard()->setImage(picture);
    return 0;
}

// These four only store the setting: it counts from the next drawing on, and beginScene() takes it
// back.
void Qmi_SetHousesHide(bool hide) { state().draw.housesHide = hide; }
void Qmi_SetPlanHeight(std::optional<double> height) { state().draw.planHeight = height; }
void Qmi_SetPlanShowsRooms(bool on) { state().draw.planShowsRooms = on; }
void Qmi_SetPlanFloor(std::optional<double> height) { state().draw.planFloor = height; }
