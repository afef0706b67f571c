#pragma once
// The perspective alone on a whole monitor, plain or as a pair for a 3D television.

#include "main/output/stereosettings.h"

class QScreen;

struct FullScreenOrder {
    enum OperationKind { ViewOperation = 0, PathPlayback = 1 };
    OperationKind Operation = ViewOperation;
    /// A window without the graphics card's stereo output shows the ordinary picture, and no page offers that mode.
    enum StereoMode { NoStereo = 0, SideBySide = 1, CardStereo = 2 };
    StereoMode Stereogram = NoStereo;
    bool HrizontalCompression = true; ///< each half is squeezed, and the television stretches it again
    StereoStrength strength{};
    double mouseViewFactor = 0.4; ///< of all drags, turns of the wheel and keys
    int lead = -1;                ///< the path to play
    double speed = 0.5;
    bool repeat = true, smoothnessFirst = true;
};

/// Whether the perspective has shadows or shading by pixels, which a smooth playback leaves out.
bool IsEffectsDrawing();
/// Returns after Esc, or when the monitor is unplugged. The pane has its picture back then.
void showFullScreen(QScreen &screen, const FullScreenOrder &order);
