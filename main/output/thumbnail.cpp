#include "main/output/thumbnail.h"

#include "engine/views.h"
#include "main/foundation/state.h"

DocumentPictures RX_Thumb::ComposeThumbnail()
{
    const QSize size = ThumbnailSize * 2;
    const QImage cutOut = Qmi_RenderPicture(PanePerspective, size, {.transparent = true});
    return {Qmi_RenderPicture(PanePerspective, size),
            cutOut.isNull() ? cutOut : cutOut.scaled(ThumbnailSize, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)};
}
