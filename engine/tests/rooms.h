/*
 * Builds a furnished room in a TestScene, ready to be drawn. The constructor makes the colours and
 * the floor texture first, because the boxes refer to them by number, and then adds the parts with
 * their boxes; nightLight() and camera() are separate steps for the caller. scene.box() takes the
 * lowest corner and the size, while the shapes placed with scene.shape() are centred in x and y
 * and stand on their base.
 */
#pragma once
// A small living room with a window, a sofa, a table, a lamp over it and a mirror.

#include "engine/tests/testscene.h"

#include <QPainter>

inline QImage boards()
{
    QImage image(256, 256, QImage::Format_RGB32);
    // Declared after the image and so destroyed before it, as Qt needs a paint device to outlive
    // its painter.
    QPainter painter(&image);
    const QColor tones[] = {{176, 130, 88}, {188, 142, 98}, {168, 122, 80}, {182, 136, 94}};
    for (int i = 0; i < 4; ++i) {
        painter.fillRect(0, i * 64, 256, 64, tones[i]);
        painter.fillRect(0, i * 64, 256, 2, tones[i].darker(150));
        // The joints fall at 0, 97, 194 and 35 (291 less 256), so those of neighbouring boards do
        // not line up.
        painter.fillRect((i * 97) % 256, i * 64, 2, 64, tones[i].darker(140));
    }
    return image;
}

struct Room {
    TestScene scene;
    int floor, walls, furniture, lamp;
    // Numbers of colours, unlike the four above, which are numbers of parts.
    int mirror, glass;

    Room()
    {
        const int white = scene.colour({0.93, 0.92, 0.9}), cloth = scene.colour({0.36, 0.47, 0.55}), wood = scene.colour({0.55, 0.38, 0.25});
        const int cushion = scene.colour({0.85, 0.55, 0.3}), green = scene.colour({0.35, 0.6, 0.3}), shade = scene.colour({0.98, 0.95, 0.85});
        const int frame = scene.colour({0.97, 0.97, 0.97}), rug = scene.colour({0.86, 0.82, 0.74});
        glass = scene.colour({0.85, 0.95, 1.0}, 0.12);
        mirror = scene.colour({0.9, 0.95, 0.95}, 1, 0.9);
        const int planks = scene.texture(boards(), 800, 800);

        floor = scene.part();
        scene.box(floor, {0, 0, -100}, {5000, 4000, 100}, wood, planks);
        scene.box(floor, {1300, 900, 0}, {2400, 1700, 12}, rug);
        walls = scene.part();
        // The walls run from -100 to 2500 in height. The side at y = 0 stays open, and camera()
        // looks in through it from y = -2600.
        scene.box(walls, {0, 4000, -100}, {5000, 120, 2600}, white); // back
        scene.box(walls, {-120, 0, -100}, {120, 4120, 2600}, white); // left
        scene.box(walls, {5000, 0, -100}, {120, 800, 2600}, white);  // right, with a window
        scene.box(walls, {5000, 2800, -100}, {120, 1320, 2600}, white);
        // This piece ends at 800 and the next starts at 2200; with the two before they leave an
        // opening from 800 to 2800 in y.
        scene.box(walls, {5000, 800, -100}, {120, 2000, 900}, white);
        scene.box(walls, {5000, 800, 2200}, {120, 2000, 300}, white);
        scene.box(walls, {5040, 800, 800}, {20, 2000, 1400}, glass);
        // The bars are 40 wide, so the last ends at 2800, the edge of the opening, and the middle
        // one is centred on 1800.
        for (double y : {800.0, 1780.0, 2760.0})
            scene.box(walls, {5020, y, 800}, {60, 40, 1400}, frame);
        for (double z : {800.0, 2160.0})
            scene.box(walls, {5020, 800, z}, {60, 2000, 40}, frame);
        furniture = scene.part();
        scene.box(furniture, {1500, 3100, 100}, {2000, 800, 320}, cloth); // sofa
        scene.box(furniture, {1500, 3700, 420}, {2000, 220, 430}, cloth);
        scene.box(furniture, {1300, 3100, 0}, {200, 820, 620}, cloth);
        scene.box(furniture, {3500, 3100, 0}, {200, 820, 620}, cloth);
        scene.shape(furniture, ShapeKind::Box, BoxBody{}, {{1800, 3600, 420}, {-20, 0, 0}, {420, 120, 400}}, cushion);
        scene.shape(furniture, ShapeKind::Box, BoxBody{}, {{3150, 3600, 420}, {-20, 8, 0}, {420, 120, 400}}, cushion);
        scene.box(furniture, {1900, 1400, 380}, {1200, 650, 40}, wood); // table
        // Legs 60 thick stand 40 in from the edges of the top: 3000 + 60 leaves 40 to its end at
        // 3100.
        for (double x : {1940.0, 3000.0})
            for (double y : {1440.0, 1950.0})
                scene.box(furniture, {x, y, 0}, {60, 60, 380}, wood);
        scene.box(furniture, {2450, 1650, 420}, {120, 120, 160}, frame);
        scene.shape(furniture, ShapeKind::Box, BoxBody{}, {{2510, 1710, 580}, {0, 0, 0}, {300, 300, 260}}, green);
        // At 25 thick the mirror stands 10 proud of its wooden backing; with equal depths the two
        // fronts would share a plane. The backing shows 40 all round.
        scene.box(furniture, {0, 1500, 700}, {25, 1100, 1300}, mirror);
        scene.box(furniture, {0, 1460, 660}, {15, 1180, 1380}, wood);
        // The rod starts at 220 above this place and is 780 long, so it ends at 2500, level with
        // the tops of the walls.
        lamp = scene.part(0, {{2500, 1750, 1500}, {0, 0, 0}, {1, 1, 1}});
        scene.shape(lamp, ShapeKind::Box, BoxBody{}, {{0, 0, 0}, {0, 0, 0}, {420, 420, 220}}, shade);
        scene.box(lamp, {-4, -4, 220}, {8, 8, 780}, frame);
    }
    void nightLight()
    {
        scene.light({.diffuse = {0.15, 0.18, 0.3}, .ambient = {}, .direction = {}, .location = {}, .ambientRatio = 0.12, .elevation = 35, .azimuth = -65});
        // The location counts from the lamp, so the light sits at 1460 in the room, 40 below the
        // shade, and goes where the lamp goes.
        scene.light({.diffuse = {1.0, 0.8, 0.55}, .ambient = {}, .direction = {}, .location = {0, 0, -40}, .ambientRatio = 0.25, .attenuation = {0.1, 0.0005, 0.0000001}, .kind = LightKind::Point}, lamp);
    }
    static CameraData camera()
    {
        CameraData camera;
        camera.view.eye = {2900, -2600, 1550};
        camera.view.direction = glm::normalize(Vec3(2400, 3000, 750) - camera.view.eye);
        camera.view.fieldOfView = 62;
        return camera;
    }
};
