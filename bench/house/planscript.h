/*
 * Builds a small house as a tree of frames and returns it as the bytes of a scene script. The
 * house frame holds one interior for each storey, and an interior holds the rooms and their doors
 * side by side; the ground floor also takes the user's parts. PlanOrder gives both the measures
 * and the numbering, so a caller can find a part again by the id that the script gave it. Nothing
 * here touches the current scene: the script has to be loaded or sent before it has an effect.
 */
#pragma once
// A house as the floor-plan program sends it: a script whose parts carry work-parts ids and network ids.

#include "engine/blocks.h"
#include "engine/packed.h"
#include "engine/script/scenescript.h"

struct PlanOrder {
    int storeys = 1, rooms = 2; // in a row along X, from the origin on
    double roomWidth = 3640;
    /// Where the plan has the user's parts on the ground floor, by their network ids.
    std::map<int, Vec3> placed = {};
    // The key is the copy, the value its source. Only ids that also stand in placed are looked up,
    // so an entry for another id has no effect.
    std::map<int, int> copies = {}; // which of those are copies, and of which

    // Storeys count from 1 and rooms from 0. Room 3 on storey 2 gets 900000 + 2000 + 10 × 4 =
    // 902040 and its door 902041. A storey has space for 99 rooms: room 99 would get the id of the
    // next interior. The ids in placed must keep clear of this range.
    static constexpr int HouseId = 900'000;
    static constexpr int interiorId(int storey) { return HouseId + 1000 * storey; }
    static constexpr int roomId(int storey, int room) { return interiorId(storey) + 10 * (room + 1); }
    static constexpr int doorId(int storey, int room) { return roomId(storey, room) + 1; }
};

inline QByteArray planScript(const PlanOrder &order = {})
{
    const auto part = [](const QString &name, int id, int workId = 0, int flags = 0) {
        RXFrame frame(name);
        frame.workId = workId;
        frame.workFlags = flags;
        frame.blocks[PartNetworkIdBlock] = blockOf(qint32(id));
        return frame;
    };
    // Positions are given as the middle of the base: the floor starts at z = -50 and is 50 thick,
    // so that its top lies at 0, where the walls begin.
    const auto addBox = [](RXFrame &frame, const char *name, const Vec3 &position, const Vec3 &size) {
        RXPrimitiveShape box;
        box.name = QString::fromUtf8(name);
        box.placement = {.position = position, .scale = size};
        box.parameters = BoxParameter();
        frame.AddShape(box);
    };
    const double width = order.roomWidth, depth = 4550, height = 2400;
    RXFrame house = part(QStringLiteral("家"), PlanOrder::HouseId, 0x10000009);
    for (int storey = 1; storey <= order.storeys; ++storey) {
        // The storey goes into the bits from 16 on: storey 2 gives 0x10020001.
        RXFrame interior = part(QStringLiteral("%1階インテリア").arg(storey), PlanOrder::interiorId(storey),
                                0x10000001 | storey << 16);
        interior.layer = true;
        interior.placement.position.z = 2900 * (storey - 1);
        for (int i = 0; i < order.rooms; ++i) {
            const double middle = (i + 0.5) * width;
            RXFrame room =
                part(QStringLiteral("%1階洋室").arg(storey), PlanOrder::roomId(storey, i), 0x10000002, 0x1000000);
            addBox(room, "床", {middle, depth / 2, -50}, {width, depth, 50});
            // A room brings only its back wall and the one on its right, which the next room
            // shares. The first room therefore has no wall on its left, and the front stays open.
            addBox(room, "壁", {middle, depth, 0}, {width, 120, height});
            addBox(room, "壁", {(i + 1) * width, depth / 2, 0}, {120, depth, height});
            RXFrame door = part(QStringLiteral("ドア"), PlanOrder::doorId(storey, i), 0x10000006, 8);
            // The door is a sibling of its room in the tree, so this id is the only link between
            // the two.
            door.blocks[RoomOfFittingBlock] = blockOf(qint32(PlanOrder::roomId(storey, i)));
            door.placement.position = {middle, depth - 80, 0};
            door.action = RXActionUnit{.keys = {{0, {}}, {1, {.rotation = {0, 0, 90}}}}, .sounds = {}};
            addBox(door, "扉", {0, 0, 0}, {800, 40, 2000});
            interior.AddChild(room);
            interior.AddChild(door);
        }
        if (storey == 1)
            for (const auto &[id, position] : order.placed) {
                // These frames have no work-parts id, only the network id. Their positions count
                // from the interior, which on the ground floor lies at z = 0.
                RXFrame stand = part(QStringLiteral("パーツ"), id);
                stand.placement.position = position;
                if (order.copies.contains(id))
                    stand.blocks[CopySourceBlock] = blockOf(qint32(order.copies.at(id)));
                interior.AddChild(stand);
            }
        house.AddChild(interior);
    }
    RXScene scene;
    scene.unit = 0;
    scene.SetRoot(house);
    // If the script cannot be written, the caller gets an empty array.
    return scene.Write(true).value_or(QByteArray());
}
