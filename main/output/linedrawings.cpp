/*
 * Computes line drawings of the design and hands them out as handles. A drawing comes either from
 * the current perspective or from a plan or elevation, is then read as lines or written to a file,
 * and has to be deleted by whoever made it. WriteViewMetafile goes through all these steps by
 * itself. Elevations are asked for by compass side and turned into a side of the model by the
 * direction of north.
 */
#include "main/output/linedrawings.h"

#include "engine/engineaside.h"
#include "engine/panelook.h"
#include "engine/scene.h"
#include "engine/views.h"
#include "main/core/commandform.h"
#include "main/foundation/state.h"
#include "main/mainwindow/layouts.h"
#include "main/views/displaymodes.h"

#include <QScopedValueRollback>

WireViewKind RX_PRINT::MapElevationView(PlanElevationView &view, double north)
{
    // The sides stand in clockwise order, so each quarter turn of north is one step further in the
    // table.
    static constexpr std::pair<PlanElevationView, WireViewKind> compass[] = {{NorthElevation, WireFromBack},
                                                                             {EastElevation, WireFromRight},
                                                                             {SouthElevation, WireFromFront},
                                                                             {WestElevation, WireFromLeft}};
    const double angle = std::remainder(north, 360);
    // The angle lies within -180 to 180 here. North at 90 gives 1 quarter and turns EastElevation
    // into SouthElevation, seen from the front; 270 becomes -90, gives 3 and leads to
    // NorthElevation. Exactly 45 and -45 still count as no turn.
    const int quarters = std::abs(angle) <= 45 ? 0 : angle > 45 && angle <= 135 ? 1 : angle < 0 && angle > -135 ? 3 : 2;
    for (int place = 0; place < 4; ++place)
        if (compass[place].first == view) {
            view = compass[(place + quarters) % 4].first;
            return compass[(place + quarters) % 4].second;
        }
    // The plan is not in the table: it keeps its name and is seen from above wherever north lies.
    return WireFromAbove;
}

WireResult RX_PRINT::CreateCurrentViewWire(QSize picture, int &handle)
{
    const QScopedValueRollback busy(g_LinkBusy, true);
    const EngineAside aside;
    // The view takes on the proportions of the requested picture, not those of the pane. The
    // height must be above 0, as it is the divisor.
    Qmi_SpanPicture(CurrentView, 0, double(picture.width()) / picture.height());
    Qmi_SetScreenSize(PanePerspective, picture.width(), picture.height());
    RX_MAIN::SetWallDisplayAttributes();
    const bool upright = Qmi_GetDrawOption(UprightLines) && Qmi_GetClippingMode() == 0; // a section is never corrected
    return CreateWireData(EditSelection.CurrentParts, -1, WireCurrentView,
                          Qmi_GetPartsDispMode() != HiddenLevelsDrawn ? WireHiddenLevels : 0,
                          WireShowProgress | WireBlackIsTransparent | WireShownGroupsOnly |
                              (upright ? WireUpright : WireSection),
                          handle);
}

WireResult RX_PRINT::GetWireLines(int handle, std::span<const WireLine> &lines)
{
    return GetWireDataPtr(handle, lines);
}

WireResult RX_PRINT::DeleteWire(int handle) { return DeleteWireData(handle); }

WireResult RX_PRINT::CreatePlanElevationWire(const WireViewKey &key, int &handle)
{
    const QScopedValueRollback busy(g_LinkBusy, true);
    // A copy, since MapElevationView overwrites the name.
    PlanElevationView view = key.view;
    const WireResult result = CreateWireData(key.part, key.layer, MapElevationView(view, GetDirection()), key.excluded,
                                             key.progress ? WireShowProgress : 0, handle);
    if (result != WireDone || !key.dimensions)
        return result;
    std::vector<WireDimensionEntry> entries;
    // Dimensions of all five views are attached, not just those of the requested one. The mapping
    // renames side before its data is fetched, so the order of the two lines matters.
    for (PlanElevationView side : {EastElevation, WestElevation, SouthElevation, NorthElevation, PlanView}) {
        const WireViewKind kind = MapElevationView(side, GetDirection());
        entries.push_back({kind, CommandForm::GetDimensionData(side)});
    }
    return AttachAllDimensionData(handle, entries);
}

WireResult RX_PRINT::WriteWireMetafile(const QString &path, int handle, const WireOutputOptions &options,
                                       WireOutputResult *result)
{
    if (handle == 0)
        return WireDone;
    SetWireDataMetricsI(handle, WireDecimals, WireUnitColour, 0);
    return OutputWireDataToFile(handle, path, options, result);
}

WireResult RX_PRINT::WriteViewMetafile(const WireViewRequest &request, WireOutputResult *result)
{
    int handle = 0;
    WireResult outcome = CreatePlanElevationWire(request.key, handle);
    if (outcome == WireDone)
        outcome = WriteWireMetafile(request.path, handle, request.options, result);
    // Reached after a failure too; the caller gets the outcome of making or writing, not that of
    // deleting.
    DeleteWire(handle);
    return outcome;
}
