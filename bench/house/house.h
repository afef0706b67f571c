#pragma once
// A furnished house of any size from a seed, for benchmarks and tests (library `house`, program `make-house`).
//
// It is built as the floor plan builds one: "家" holds the layers "基礎", "1階外壁" with "1階インテリア" in it, and so
// on up to the roof. Roof and ceilings are hidden levels. Rooms are 3640 × 4550 mm and lie in columns along X and
// rows along Y, from the origin on; the first one of each storey is the hall with the stairs. The ground floor
// lies at z = 0, the next one at 2900, and the front door looks towards -Y.

#include <vector>

struct HouseOrder {
    unsigned seed = 1;
    int parts = 0;     // in all; up to 200: a family home with two storeys of six rooms
    int triangles = 0; // in the plants, whose meshes all differ; 0: a few hundred for each
};

/// The parts, by what they are.
struct House {
    int house = -1, roof = -1;
    std::vector<int> storeys; // the interiors
    std::vector<int> rooms, doors, windows, furniture, lamps, plants;
    int path = -1; // a walk through the front door, which it opens, and along the ground floor
};

/// Adds the house to the scene of the current engine, with daylight and viewpoints. The same order gives the same
/// house.
House makeHouse(const HouseOrder &order = {});

/// Makes the lights that the lamps describe, and switches them on.
void lightLamps(const House &house);
