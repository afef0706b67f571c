#pragma once
// Everything but the scene that decides what a pane's picture shows, as one value. Draw options and display modes
// are read here and nowhere else; two equal orders give the same picture of the same scene.

#include "engine/render/grids.h"
#include "engine/render/land.h"
#include "engine/render/vision.h"

namespace engine
{

/// How a picture is to be made.
struct PictureFormat {
    int pane = 3;
    QSize size{};          // in real pixels
    double pixelRatio = 1; // real pixels for each pane pixel
    double lineWidth = 1;  // in real pixels
    unsigned flags = 0;    // of the draw area
    int library = 1;
    bool transparent = false; // no background
    bool grid = true;         // as the grid mode says; false: never
    bool best = false;        // shading by pixels, whatever flags and options say
    bool operator==(const PictureFormat &) const = default;
};

struct PictureOrder {
    struct Eye {
        QRect area;
        Projection projection;
        // The sky is infinitely far: what the middle of the whole picture shows of it lies `aside` here, of a width of
        // 2, and is enlarged as everything else.
        double aside = 0, enlarged = 1;
        bool operator==(const Eye &) const = default;
    };
    PictureFormat format;
    std::vector<Eye> eyes; // of pane 3: one that fills it, or those of a stereo pair
    TraceOrder trace;
    SurfaceModes surfaces;
    LightModes lights;
    bool outlines = false;
    double coversFrom = -Infinite; // depth before which nothing covers them
    double coveredFrom = Infinite; // depth from which they are covered everywhere
    bool housesHide = false;       // of a line drawing: what is behind walls and roofs
    QRgb lineColour = 0, background = 0;
    Ref<Picture> backPicture;
    bool backPictureFitted = false;
    std::optional<Land> land; // below a back picture that ends at the horizon
    GridOrder grid;
    Vision vision;
    bool operator==(const PictureOrder &) const = default;
};

/// For a pane of the current engine as it is now.
PictureOrder pictureOrder(const PictureFormat &format);

} // namespace engine
