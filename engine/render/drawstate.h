#pragma once
// Draw areas and everything that is kept for drawing and picking.

#include "engine/data/scenedata.h"
#include "engine/views.h"

#include <optional>
#include <set>

namespace engine
{

class PanePicture;
struct RayScene;

/// Where a pane draws, and its last picture.
struct DrawArea {
    std::weak_ptr<DrawTarget *const> shownBy; // expired: off screen, or the window is gone
    unsigned flags = 0;
    int library = 1;
    std::shared_ptr<PanePicture> scene; // null: the pane has no draw area
    QImage picture;                     // of the scene, with the symbols over it

    DrawTarget *target() const
    {
        const auto window = shownBy.lock();
        return window ? *window : nullptr;
    }
};

/// Parts that one pane does without, or shows as if they were hidden levels.
struct LeftOut {
    std::vector<int> parts, levels, kept;
    std::shared_ptr<const RayScene> whole, rest; // the scene as it last was, with and without them
    bool lifted = false;                         // they keep their shadows
};

/// What stands behind the perspective.
struct Backdrop {
    Ref<Picture> picture; // null: the colour alone
    QColor colour;
};

struct DrawState {
    DrawArea areas[4];
    LeftOut leftOut[4];
    LeftOut walkedThrough;                     // as in Qmi_SetPartsWalkedThrough
    std::optional<double> planHeight;          // as in Qmi_SetPlanHeight
    std::optional<double> planFloor;           // as in Qmi_SetPlanFloor
    bool planShowsRooms = false;               // as in Qmi_SetPlanShowsRooms
    bool housesHide = false;                   // as in Qmi_SetHousesHide
    std::shared_ptr<const RayScene> rays;      // the scene as it was last drawn or picked
    std::shared_ptr<const RayScene> wholeRays; // the same with what isn't drawn; null: nothing
    std::set<QByteArray> damagedPictures;      // digests of those that the user was told of
    bool checker = false;                      // behind colour samples

    void beginScene();
    void release();
};

Backdrop shownBackdrop();

} // namespace engine
