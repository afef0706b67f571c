#include "main/output/thumbnail.h"

#include "engine/engineaside.h"
#include "engine/materials.h"
#include "engine/scene.h"
#include "engine/views.h"
#include "main/core/changes.h"
#include "main/core/wholedesign.h"

#include <QPainter>

DocumentPictures RX_Thumb::ComposeThumbnail(int part)
{
    const DesignAtRest atRest;
    const EngineAside aside;
    if (part == 0) {
        Qmi_SetCurrentParts(0);
        viewsOfWholeDesign().apply();
    }
    Qmi_SetClippingMode(0); // the file keeps no section, and is shown to other eyes
    for (const int simulation : {ColourVision, Cataract})
        Qmi_SetDrawOption(simulation, 0);
    Qmi_SetWhiteModelFlag(false);
    const QSize size = ThumbnailSize * 2;
    const auto render = [&](const PictureOptions &options) { // an auto-save waits for the picture of the whole design
        return part == 0 ? Qmi_RenderPicture(PanePerspective, size, options) : Qmi_RenderThumbnail(size, options);
    };
    const QImage cutOut = render({.transparent = true});
    if (cutOut.isNull())
        return {};
    QImage picture(size, QImage::Format_RGB32);
    // A plain colour is not worth a second drawing.
    if (Qmi_GetBackInfo().kind == BackInfo::Colour) {
        picture.fill(Qmi_GetBackColor(PanePerspective));
        QPainter(&picture).drawImage(0, 0, cutOut);
    } else {
        picture = render({});
    }
    return {picture, cutOut.scaled(ThumbnailSize, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)};
}
