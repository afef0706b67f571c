#pragma once
// Line drawings of the scene: made for one view, named by a handle, given pictures, captions and dimensions, and
// written for paper or CAD. All of it is for the window's thread.
//
//     int drawing = 0;
//     if (CreateWireData(0, -1, WireFromAbove, WireHiddenLevels, WireShowProgress, drawing) == WireDone)
//         OutputWireDataToDXF(drawing, path, {});
//     DeleteWireData(drawing);
//
// Drawing coordinates are millimetres of the model with y upwards; docs/linedrawings.md tells the rest.

#include "HostUtil/wire/hiddenline/hiddenline.h"

#include <QByteArray>
#include <QString>

class Engine;

enum WireResult {
    WireDone = 0,
    WireNoRoot = -1, ///< the root part does not exist or is not drawn
    WireNothingToDraw = -2,
    WireBadArgument = -4, ///< also a handle that names no drawing
    WireComputeFailed = -5,
    WireWriteFailed = -7,
    WireBadDimensions = -8,
    WireBadPicture = -9,
    WireCancelled = -10,
};

using WireLine = HleLine;
using WireColour = quint32; ///< 0x00BBGGRR

/// As metafiles describe a font.
struct WireFont {
    int height = 0, width = 0;
    int escapement = 0, orientation = 0; ///< tenths of a degree
    int weight = 0;
    quint8 italic = 0, underline = 0, strikeOut = 0, charSet = 0;
    quint8 outPrecision = 0, clipPrecision = 0, quality = 0, pitchAndFamily = 0;
    QString faceName{};
};

// Making and ending a drawing

enum WireViewKind {
    WireFromLeft = 1, ///< looking along +X
    WireFromRight = 2,
    WireFromFront = 3, ///< looking along +Y
    WireFromBack = 4,
    WireFromBelow = 5,
    WireFromAbove = 6,
    WireCurrentView = 0x10000,
    WireRegisteredView = 0x20000, ///< plus the viewpoint's index
};
/// What can be left out.
enum WireCategory {
    WireHouse = 1,
    WireHouseShell = 2,
    WireInInterior = 4,  ///< placed in a storey's rooms
    WirePlacedParts = 8, ///< placed anywhere else, and all that has nothing to do with a floor plan
    WireHiddenLevels = 16,
    WireWorkKind15 = 32,
    WireOnRoof = 64,
};
/// Other bits are kept with the drawing and change nothing.
enum WireOption {
    WireShowProgress = 0x4,
    WireAllEdgesReal = 0x10,
    WireBlackIsTransparent = 0x100, ///< faces with such a texture hide nothing
    WireSection = 0x200,            ///< a view of the engine is cut as the perspective pane is
    WireShownGroupsOnly = 0x400,    ///< without the display groups that the perspective pane leaves out
    WireUpright = 0x800,
};

/// Draws `rootPart` with all below it; -1 gives a drawing without lines. Below root 0, a `startPart` leaves out all
/// that comes before it in the tree. `handle` is 0 after a failure.
WireResult CreateWireData(int rootPart, int startPart, int viewKind, int excluded, int options, int &handle);

/// In millimetres from the eye: to the right, up, and along the direction.
struct WireBounds {
    double x1, y1, x2, y2, near, far;
};
/// A parallel view of what lies in a box before the eye.
WireResult CreateWireDataInsideBounds(int rootPart, int startPart, const Vec3 &eye, const Vec3 &direction,
                                      const Vec3 &up, const WireBounds &bounds, int excluded, int options, int &handle);
/// Takes any handle. Its number may be given out again.
WireResult DeleteWireData(int handle);
/// Drawings are made of this engine's scene from now on; null: of the current engine's.
WireResult SetWireDataSource(Engine *engine);
/// Takes out lines without length and lines that another one covers.
WireResult RemoveOverlappedLines(int handle);

// Reading the lines

/// In half widths of the view: the edges of its picture lie at x = ± 1. They last until the next call.
WireResult GetWireDataPtr(int handle, std::span<const WireLine> &lines);
enum WireLineKinds { WireComputedLines = 0x1, WireExtraLines = 0x10 };
/// In drawing coordinates.
WireResult OutputWireData(int handle, std::vector<WireLine> &lines, int kinds);

// Settings

enum WireMetric {
    WireLineWidth = 1,
    WireLineColour = 2,
    WireDimensionWidth = 10,
    WireDimensionColour = 11,
    WireDimensionFont = 20,
    WireTextColour = 21,
    WireTextSize = 22,
    WireDecimals = 23, ///< counts when dimensions are attached
    WireSlopeMarks = 30,
};
enum WireUnit {
    WireUnitDots = 0x1000001,
    WireUnitPaper = 0x1000002, ///< millimetres on the paper
    WireUnitNumber = 0x1000003,
    WireUnitColour = 0x2000000,
    WireUnitFont = 0x3000000,
};
WireResult SetWireDataMetricsF(int handle, int metric, int unit, double value);
WireResult SetWireDataMetricsI(int handle, int metric, int unit, int value);
/// For `WireDimensionFont`.
WireResult SetWireDataMetricsI(int handle, int metric, int unit, const WireFont &font);

// Attachments

struct WireImagePlacement {
    enum Flag { OutsideExtent = 1 };
    int flags = 0;
    float originX = 0, originY = 0;        ///< the pixel on the drawing's origin, from the lower left
    float pixelWidth = 1, pixelHeight = 1; ///< so many pixels …
    float width = 1, height = 1;           ///< … cover so much of the drawing
};
/// A picture under the lines, for metafiles.
WireResult AttachExtImage(int handle, const QString &path, const WireImagePlacement &placement);

/// Without any, x and y are the upper left corner of the text.
enum WireCaptionFlag {
    WireCaptionRight = 0x1,
    WireCaptionCentre = 0x2,
    WireCaptionBottom = 0x4,
    WireCaptionMiddle = 0x8,
    WireCaptionRelative = 0x20, ///< x and y are shares of the whole drawing
    WireCaptionFitted = 0x40,   ///< as large as the drawing allows
};
/// A font without a face name stands for the usual one. Its height is in drawing units.
WireResult AttachCaptionText(int handle, const QString &text, double x, double y, const WireFont &font,
                             WireColour colour, int flags);

struct WireLinePlacement {
    float x = 0, y = 0, scaleX = 1, scaleY = 1;
    float angle = 0; ///< radians
};
/// Replaces the lines of that key. Only `OutputWireData` gives them out.
WireResult AttachExtLines(int handle, int key, std::span<const WireLine> lines, const WireLinePlacement &placement);

/// Dimension chains and slope marks from a block of the floor-plan program. Those of the drawing's own view show.
WireResult AttachDimensionData(int handle, int viewKind, QByteArrayView block);
struct WireDimensionEntry {
    int viewKind;
    QByteArray block; ///< an empty or damaged one gives no chains
};
/// Opposite elevations share the bottom chain when only one of them has it.
WireResult AttachAllDimensionData(int handle, std::span<const WireDimensionEntry> entries);

// Output. A file that cannot be written stays as it was.

/// 0 stands for all.
enum WireContent { WireContentLines = 1, WireContentDimensions = 2, WireContentCaptions = 4 };

struct WireOutputOptions {
    enum Format { Metafile = 0, BoardFile = 1 }; ///< the latter has a header before the metafile
    int format = Metafile;
    int content = 0;          ///< lines and pictures are always drawn
    unsigned resolution = 96; ///< dots per inch; 0: a dot for each drawing unit
    float scale = 0.01f;      ///< 0 counts as 1
};
struct WireOutputResult {
    int dotsWide = 0, dotsHigh = 0;
    float width = 0, height = 0; ///< in drawing units, with the margin
    float scale = 0;
};
inline const QString WireClipboard = QStringLiteral("<clipboard>");
/// Writes an enhanced metafile, or puts it on the clipboard when `path` is `WireClipboard`.
WireResult OutputWireDataToFile(int handle, const QString &path, const WireOutputOptions &options = {},
                                WireOutputResult *result = nullptr);

struct WireDxfOptions {
    enum Format { Dxf = 0, JwCad = 1 };
    int format = Dxf;
    bool numberedLayers = false;
    int content = 0;
    float factor = 1; ///< of all coordinates, from 1e-9 to 1e6
};
WireResult OutputWireDataToDXF(int handle, const QString &path, const WireDxfOptions &options);

/// Exported for other programs, which expect nothing of them.
WireResult CreateWireDataTest(int, int);
WireResult OutputWireImage(int);
