#pragma once
// The complete picture of a pane: the traced scene or its lines, and everything that is drawn over it.

#include "engine/state.h"

struct RayScene;

struct PictureOrder {
    int pane = 3;
    QSize size;           // in real pixels
    double pixelRatio = 1; // real pixels for each pane pixel
    bool symbols = true;  // diagrams, selection frame, handles, symbols of lights and cameras
    bool fast = false;    // the camera moves
};

/// Draws the pane of the current engine as it is now.
QImage panePicture(const PictureOrder &order);

/// The current scene for rays, with everything unchanged taken over from the last one.
std::shared_ptr<const RayScene> currentRays();
