#pragma once
// The records in which stairs are described, and their stored form (little-endian, at fixed places).
// Lengths are millimetres. "First side" is the walker's left when the stairs are not mirrored.

#include "engine/basics.h"

#include <QByteArray>
#include <optional>
#include <span>
#include <variant>
#include <vector>

enum StairType { Straight, StraightWithLanding, LShaped, UShaped, KOShaped, SShaped };

struct StairsRecord {
    int partsId = 0, groupArg1 = 0, groupArg2 = 0; // handed on to the shape store
    int stairType = Straight;
    double positionX = 0, positionY = 0, rotation = 0, baseElevation = 0;
    double totalHeight = 0; // from floor to floor
    int direction = 1;      // anything else: mirrored
    double width = 0;       // of one flight
    double nosing = 0;      // how far a tread reaches beyond the riser below it
};

/// A flight (risers, going), a landing (length) or a turn. The steps of a quarter turn are 0 for a landing,
/// 1 for two winders, 2 for three. The turn of U stairs has its code 0 to 10 as steps, its depth as length,
/// and bit 0 of the flags set when both flights end on the start line.
struct StairsPlanSegment {
    int segmentTag = 0, steps = 0;
    double length = 0;
    int flags = 0;
};

enum SkirtingMode { NoSkirting, SteppedSkirting, SlopedSkirting };
enum UndersideMode { NoUnderside, SteppedUnderside, SlopedUnderside };

/// Which parts stairs have. The start values are those of stairs that have no options of their own.
struct StairsOptions {
    bool risersOn = true;
    bool stringer1On = true, stringer2On = true;
    bool sideWall1On = true, sideWall2On = true;
    bool underWall1On = true, underWall2On = true;
    bool handrail1On = true, handrail2On = true;
    bool frame1On = false, frame2On = false;
    bool panel1On = false, panel2On = false;
    double handrail1Height = 750, handrail2Height = 750; // above the pitch line
    std::vector<StairsPlanSegment> plan;                 // for previews only

    bool frameColourSet = false, frameTextureSet = false, panelColourSet = false, panelTextureSet = false;
    int frameColourId = -1, frameTextureId = -1, panelColourId = -1, panelTextureId = -1;
    float frameTextureWidth = 0, frameTextureHeight = 0, panelTextureWidth = 0, panelTextureHeight = 0;

    int skirtingMode = NoSkirting;
    double skirtingHeight = 100;
    int undersideMode = NoUnderside;
    bool lowWall1 = true, coping1On = false, endCoping1On = false; // a wall that isn't low ends at wallHeight
    bool lowWall2 = true, coping2On = false, endCoping2On = false;
    double side1Thickness = 15, side2Thickness = 15;
    bool side1AgainstWall = false, side2AgainstWall = false;
    double wallHeight = 2400;
    bool underSkirtingOn = false;
    double underSkirtingHeight = 100;
    bool corniceOn = false;
    double corniceHeight = 30;
    bool fullTopTread = false; // else the top step has only its nosing
};

/// A field of a record, with its place in the stored form.
template <class Record> struct RecordField {
    const char *name;
    int offset;
    std::variant<bool Record::*, int Record::*, float Record::*, double Record::*> member;
};
std::span<const RecordField<StairsRecord>> stairsRecordFields();
std::span<const RecordField<StairsPlanSegment>> planSegmentFields();
std::span<const RecordField<StairsOptions>> stairsOptionsFields();

/// Nothing unless there are 116 bytes, or 112 of the shorter form.
std::optional<StairsRecord> stairsRecordFromBytes(const QByteArray &bytes);
/// Nothing unless there are 5424 bytes.
std::optional<StairsOptions> stairsOptionsFromBytes(const QByteArray &bytes);
QByteArray toBytes(const StairsOptions &options);
