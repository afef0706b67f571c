#include "main/output/thumbnail.h"

#include "engine/views.h"
#include "main/foundation/state.h"

DocumentPictures RX_Thumb::ComposeThumbnail()
{
    const QImage shown = Qmi_GetRenderingImage(PanePerspective);
    return {shown.isNull() ? shown : shown.scaled(ThumbnailSize * 2, Qt::KeepAspectRatio, Qt::SmoothTransformation), {}};
}
