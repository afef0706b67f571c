#pragma once
// The folder from which the suite's presentation-board program takes its material: a perspective picture, and the
// four sides and the top both as pictures of one scale and as line drawings.

#include "HostUtil/wire/wire.h"
#include "engine/options.h"

#include <QStringList>

/// The values stand for what the floor-plan program asks for.
struct BoardOrder {
    enum Content { Pictures = 1, Drawings = 2 };
    // For the pictures only; -1 leaves it as it is.
    int TargetParts = 0, TargetLayer = 0, PartsDrawMode = HiddenLevelsDrawn;
    int nOutputFlags = Pictures | Drawings;
    bool wholeDesign = true; ///< in the perspective picture; else it shows what the user sees
};

/// Fills the folder "パース図" in `dataPath`, after deleting what an earlier output has left there. True when all files
/// that were asked for are written. Nothing stays selected; all else is as before. It shows no message.
bool PNOOutput(const QString &dataPath, const BoardOrder &order = {});
/// The five drawings; gives the first failure. After a cancel the rest is not made.
WireResult PNOOutputQxmFile(const QString &folder, int part, int layer);
/// Four sides and the top: by the compass when the design has a floor plan.
QStringList GetPNOViewNames(const QString &extension);
