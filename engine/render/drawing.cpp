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

DrawArea *areaOf(int pane) { return pane >= 0 && pane < 4 ? &state().draw.areas[pane] : nullptr; }

void reportDamagedPictures(const DrawArea &area)
{
    Engine::State &s = state();
    QStringList names;
    for (int i = s.scene.textures.next(0); s.view.textures && i >= 0; i = s.scene.textures.next(i + 1))
        if (const Ref<Picture> &picture = s.scene.textures.get(i)->picture)
            if (picture->image().isNull() && s.draw.damagedPictures.insert(picture->digest).second)
                names << picture->name;
    if (names.isEmpty())
        return;
    const QString text = u"次の画像は壊れているか大きすぎるため、表示できません。\n"_s + names.mid(0, 10).join(u'\n');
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

/// Fresh memory for each paint event would take longer than all the rest of it.
void copyInto(QImage &copy, const QImage &picture)
{
    if (copy.size() == picture.size() && copy.format() == picture.format() && copy.isDetached())
        memcpy(copy.bits(), picture.constBits(), size_t(picture.sizeInBytes()));
    else
        copy = picture.copy();
}

void draw(int pane)
{
    DrawArea &area = *areaOf(pane);
    const DrawTarget *target = area.target();
    PictureFormat format{pane, {}, target ? target->devicePixelRatio() : 1, area.flags, area.library};
    format.size = (state().view.panes[pane].size * format.pixelRatio).expandedTo({1, 1});
    const bool hurry = target && (state().view.dragMode || target->isHurried());
    const bool symbols = target && !(area.flags & OffScreen);
    if (!symbols)
        area.picture = {};
    area.scene->update(pictureOrder(format), paneRays(pane), scene(), hurry);
    if (symbols && !area.scene->image().isNull()) {
        copyInto(area.picture, area.scene->image());
        area.picture.setDevicePixelRatio(format.pixelRatio);
        drawSymbols(area.picture, pane, *area.scene);
    } else {
        area.picture = area.scene->image();
    }
    if (pane == 3)
        reportDamagedPictures(area);
}
} // namespace

void DrawState::beginScene()
{
    rays = nullptr;
    std::ranges::fill(leftOut, LeftOut{});
    damagedPictures.clear();
}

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
        area->scene = std::make_shared<PanePicture>();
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
    if (!area || !area->scene)
        return -1;
    DrawTarget *target = area->target();
    const int running = advanceMotions();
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
    DrawTarget *target = area->target();
    draw(pane);
    if (target)
        target->showPicture(area->picture);
}

QImage Qmi_GetRenderingImage(int pane)
{
    const DrawArea *area = areaOf(pane);
    return area ? area->picture : QImage();
}

int Qmi_OutputRenderingImageToFile(int pane, const QString &path)
{
    const QImage picture = Qmi_GetRenderingImage(pane);
    if (picture.isNull() ||
        picture.sizeInBytes() > std::numeric_limits<int>::max()) // a bitmap tells its length in 32 bits
        return -1;
    if (path != "<clipboard>"_L1)
        return replaceFile(path, bitmapFile(picture)) == WriteResult::Done ? 0 : -1;
    if (!qobject_cast<QGuiApplication *>(QCoreApplication::instance()))
        return -1;
    QGuiApplication::clipboard()->setImage(picture);
    return 0;
}

QImage Qmi_RenderPicture(int pane, const QSize &size, const PictureOptions &options)
{
    const DrawArea *area = areaOf(pane);
    if (!area || size.isEmpty())
        return {};
    const PictureFormat format{
        pane, size, 1, area->flags, area->scene ? area->library : DirectX9c, options.transparent, options.grid, true};
    const QSize own = std::exchange(state().view.panes[pane].size, size);
    const PictureOrder order = pictureOrder(format);
    state().view.panes[pane].size = own;
    PanePicture picture;
    picture.update(order, paneRays(pane), scene(), false);
    return picture.image();
}
