#pragma once
// Hidden-line drawings of the design: the outlines of the perspective, and the plan and elevations as metafiles.
//
//     int drawing = 0;
//     std::span<const WireLine> lines;
//     if (RX_PRINT::CreateCurrentViewWire({1600, 900}, drawing) == WireDone)
//         RX_PRINT::GetWireLines(drawing, lines);
//     RX_PRINT::DeleteWire(drawing);

#include "HostUtil/wire/wire.h"
#include "main/output/dimensiondata.h"

struct WireViewKey {
    int part = 0, layer = 0; ///< root and start part of `CreateWireData`
    PlanElevationView view = PlanView;
    int excluded = 0;
    bool progress = false, dimensions = false;
};
struct WireViewRequest {
    QString path;
    WireViewKey key{};
    WireOutputOptions options{};
};

namespace RX_PRINT
{
/// From which side of the model a side of the site is seen. `view` becomes the name that this side has while north
/// lies at 0 degrees.
WireViewKind MapElevationView(PlanElevationView &view, double north);

/// The lines of all that the perspective pane shows solid at the moment, for a picture of this size. A long computation
/// shows a progress window, in which the user may cancel it.
WireResult CreateCurrentViewWire(QSize picture, int &handle);
/// The picture's left and right edge are x = -1 and 1; y has the same scale and runs upwards from the middle. The
/// lines last until the next call, also when the drawing is deleted.
WireResult GetWireLines(int handle, std::span<const WireLine> &lines);
WireResult DeleteWire(int handle);

WireResult CreatePlanElevationWire(const WireViewKey &key, int &handle);
/// Handle 0 writes nothing.
WireResult WriteWireMetafile(const QString &path, int handle, const WireOutputOptions &options,
                             WireOutputResult *result = nullptr);
/// Makes, writes and deletes a drawing.
WireResult WriteViewMetafile(const WireViewRequest &request, WireOutputResult *result = nullptr);
} // namespace RX_PRINT
