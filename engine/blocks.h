#pragma once
// Extension blocks: bytes that the engine saves and copies with their owner without looking inside. A new kind of data
// takes a new number here; docs/hostutil.md tells what they hold, packed.h reads and writes them.

#include <QByteArray>

/// Of a part; part 0 holds those of the whole design. Those that tell about a part are in its file's header too.
enum PartBlockId {
    PartNetworkIdBlock = 302,
    PartsViewBlock = 307,
    ShasenScriptBlock = 308,
    OutputRangesBlock = 309,
    FloorIdBlock = 310,
    PhotoBlock = 320,
    PartsInfoBlock = 321,
    PartsFixedBlock = 322,
    PartsMoreInfoBlock = 323,
    RoomOfFittingBlock = 324,
    PartLightBlock = 330,
    PartShadowBlock = 331,
    SunnyInfoBlock = 332,
    FormerLightsBlock = 333,
    DesignIdBlock = 334,
    BelongingBlock = 335,
    BackImageBlock = 340,
    WidePartsInfoBlock = 621,
};

/// In the header of the file that a part is saved to or was loaded from.
enum HeaderBlockId { SaveProductBlock = 4, SaveAppBlock = 300, NorthDirectionBlock = 301, CopySourceBlock = 304 };

/// What the floor plan puts on a shape, whether a wall was drawn or copied, and how long it was (main/core/wallends.h).
/// 310 is taken, too (geometry/wallpieces.h).
enum ShapeBlockId { ShapeInfoBlock = 300, WallBlock = 301, SingleWallBlock = 311, GivenWayBlock = 312 };

/// Of a colour or a texture: the data of its material file.
constexpr int MaterialDataBlock = 300;
/// Of a colour that the user has added to the design, which stays although nothing wears it yet.
constexpr int AddedColorBlock = 301;

/// Empty when the block is absent.
QByteArray ReadPartsExtendBlock(int part, int id);
QByteArray ReadHeaderExtendBlock(int part, int id);
