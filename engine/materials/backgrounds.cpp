// What lies behind the scene in the panes: colours, and the picture of the perspective view.

#include "engine/materials.h"

#include "engine/core/state.h"
#include "engine/pictures.h"
#include "platform/filecontent.h"

#include <QFile>
#include <QFileInfo>

using namespace engine;

namespace
{
constexpr int AllOrthographic = 4;

Ref<Picture> pictureIn(const QString &path)
{
    const QByteArray bytes = QFileInfo(path).isFile() ? commonPicture(contentOf(path)) : QByteArray();
    const auto picture = std::make_shared<const Picture>(QFileInfo(path).fileName(), bytes);
    return picture->image().isNull() ? nullptr : picture;
}

void setBackPicture(const Ref<Picture> &picture)
{
    if (scene().document->backPicture != picture)
        editDocument([&](DocumentData &document) { document.backPicture = picture; });
}
} // namespace

QColor Qmi_GetBackColor(int pane)
{
    return pane >= 0 && pane <= AllOrthographic ? scene().document->backColors[pane] : QColor();
}

int Qmi_SetBackColor(int pane, const QColor &color)
{
    if (pane < 0 || pane > AllOrthographic || !color.isValid())
        return -1;
    editDocument([&](DocumentData &document) {
        document.backColors[pane] = color;
        if (pane == AllOrthographic)
            std::fill_n(document.backColors, 3, color);
    });
    return 0;
}

int Qmi_SetBackImage(const QString &path)
{
    const Ref<Picture> picture = pictureIn(path);
    setBackPicture(picture);
    return picture ? 0 : -1;
}

void Qmi_ClearBackImage() { setBackPicture(nullptr); }

QSize Qmi_GetBackImageSize()
{
    const Ref<Picture> &picture = scene().document->backPicture;
    return picture && !picture->size().isEmpty() ? picture->size() : QSize();
}

BackInfo Qmi_GetBackInfo() { return scene().document->background; }

int Qmi_SetBackInfo(const BackInfo &info)
{
    if (scene().document->background != info)
        editDocument([&](DocumentData &document) { document.background = info; });
    return 0;
}

Backdrop engine::shownBackdrop()
{
    const DocumentData &document = *scene().document;
    return {document.background.kind == BackInfo::Picture ? document.backPicture : nullptr, document.backColors[3]};
}
