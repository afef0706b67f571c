#pragma once
// The picture of pane 3, sharp or quick: the traced scene with background, grid and outlines, once for each eye.

#include "engine/render/pictureorder.h"
#include "engine/render/shading.h"

namespace engine
{

/// A picture for each of the order's eyes; quick ones are smaller than their areas. Drawing uses their memory again.
using EyePictures = std::vector<TracedPicture>;

/// On any thread. False when it was stopped, or when there is not enough memory.
bool drawSharp(const PictureOrder &order, const LitScene &scene, EyePictures &eyes, const Progress &progress = {});

/// Puts the eyes' pictures into their areas of one picture. That is null when there is not enough memory.
void compose(const PictureOrder &order, const EyePictures &eyes, QImage &picture);

/// Draws with as many pixels as leave a window thirty pictures a second. It learns how many that are as it goes.
class QuickDrawing
{
public:
    void draw(const PictureOrder &order, const LitScene &scene, EyePictures &eyes);

private:
    double coarsenessFor(QSize size, double secondsPerPixel) const;
    void keepBackPicture(const Ref<Picture> &picture);

    double m_secondsPerPixel = 0;    // lately, for all of the work; 0: not known yet
    double m_secondsPerSurveyed = 0; // the same for the survey alone
    double m_coarseness = 1;         // real pixels across each one that was traced
    std::vector<SampleGrid> m_surveys;
    QImage m_rough; // before its stairs are smoothed
    Ref<Picture> m_backPicture;
    QImage m_smallBackPicture;
};

} // namespace engine
