#pragma once
// Videos, beside `Qmi_BeginAVIRecording` and its kin in views.h. A frame is encoded on a thread of its own while the
// caller draws the next one, so a failure shows one call later, at the latest at the end.

#include <QImage>
#include <QString>

inline const QString WmvEncoder = QStringLiteral("wmv2");

/// Whether videos can be written with this encoder on this machine.
bool canEncodeVideo(const QString &encoder);

/// Appends a picture that was drawn apart from the panes, to a recording of either kind. The sounds of the motions
/// since the frame before go with it.
int writeVideoFrame(int handle, const QImage &picture, int frame);
