/*
 * Turns a short text into the record and options of stairs, builds them and returns the resulting
 * shapes as plain values. A Design collects the numbers, change writes them into either structure
 * by field name, built runs the build, and piecesOf reads the first group below the root. The
 * pieces are read out before the engine goes out of scope, so a test can keep them.
 */
#pragma once
// Stairs that are built in an engine of their own and read back from its scene.

#include "engine/blocks.h"
#include "engine/materials.h"
#include "engine/scene.h"
#include "engine/session.h"
#include "stairs/description.h"
#include "stairs/qbustair.h"

#include <QtEndian>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

struct Piece {
    std::string name;
    int kind = 0;
    PolygonMesh mesh;
};

// The pieces keep the order of the shapes, so the index of a piece is also its shape number.
inline std::vector<Piece> piecesOf(int part)
{
    const int model = Qmi_GetPartsModelIndex(part);
    std::vector<Piece> pieces;
    for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape) {
        Piece &piece = pieces.emplace_back();
        piece.name = Qmi_GetShapeName(model, shape).toStdString();
        QByteArray block;
        Qmi_GetShapeExtendBlockData(model, shape, ShapeInfoBlock, block);
        // The kind is the little-endian int at byte 12; a block that isn't 24 bytes long gives -1.
        piece.kind = block.size() == 24 ? qFromLittleEndian<int>(block.data() + 12) : -1;
        Qmi_GetPrimitivePolygon(model, shape, -1, piece.mesh);
    }
    return pieces;
}

/// Stairs 800 wide and 2800 high with a nosing of 20, the usual plan, and nothing but treads.
/// `changes` are "field=value" of the record or the options, or a switch alone; "#" stands for both sides.
struct Design {
    StairsRecord record{.totalHeight = 2800, .width = 800, .nosing = 20};
    StairsOptions options;

    Design(int type, const std::string &changes = {}, std::vector<StairsPlanSegment> plan = {})
    {
        record.stairType = type;
        options.plan = std::move(plan);
        // The defaults are applied first, so that risersOn in the changes wins over risersOn=0.
        change("risersOn=0 stringer#On=0 sideWall#On=0 underWall#On=0 handrail#On=0 " + changes);
    }

    void change(const std::string &changes)
    {
        for (const QString &word : QString::fromStdString(changes).split(u' ', Qt::SkipEmptyParts)) {
            const double value = word.contains(u'=') ? word.section(u'=', 1).toDouble() : 1;
            // stringer#On becomes stringer1On and then stringer2On; a word without "#" sets the
            // same field twice, to the same value.
            for (const QChar side : {u'1', u'2'}) {
                const std::string name = word.section(u'=', 0, 0).replace(u'#', side).toStdString();
                // The options are searched only when the record has no such field; a name found in
                // neither fails the test.
                EXPECT_TRUE(set(record, stairsRecordFields(), name, value) ||
                            set(options, stairsOptionsFields(), name, value))
                    << name;
            }
        }
    }

    /// Nothing when there isn't even a group.
    std::optional<std::vector<Piece>> built() const
    {
        Engine engine;
        const EngineScope scope(engine);
        Qmi_Initialize();
        EXPECT_EQ(Qbi_GetPreviewStairs(0, record, options), 0);
        if (Qmi_GetChildPartsNum(0) == 0)
            return {};
        return piecesOf(Qmi_GetChildPartsIndex(0, 0));
    }

private:
    template <class Record, class Fields>
    static bool set(Record &target, Fields fields, const std::string &name, double value)
    {
        for (const auto &field : fields)
            if (field.name == name) {
                // The assignment converts the double to the field's own type.
                std::visit([&](auto member) { target.*member = value; }, field.member);
                return true;
            }
        return false;
    }
};

// The space at the end lets further words be appended.
inline const std::string EveryPart = "risersOn stringer#On sideWall#On underWall#On handrail#On frame#On panel#On "
                                     "coping#On endCoping#On underSkirtingOn corniceOn skirtingMode undersideMode ";

inline StairsPlanSegment flight(int risers, double going = 250) { return {0, risers, going}; }
inline StairsPlanSegment turn(int code, double depth = 800, bool aligned = false) { return {0, code, depth, aligned}; }
