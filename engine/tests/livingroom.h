/*
 * Builds a furnished scene in the constructor and lets the caller change the view and the light
 * afterwards. The parts are made first, then build and furnish fill their models with shapes, and
 * lights and view come last. The objects live in the engine and are known here by index alone, so
 * the engine in use must be the same from construction to the last call. Some of the code relies
 * on the order in which shapes are added, since it addresses them by index 0.
 */
#pragma once
// A living room of 5 × 4 m, open to the front, in the current engine: a window to the right, a sofa, a table
// with a lamp over it, a mirror to the left.

#include "engine/lights.h"
#include "engine/materials.h"
#include "engine/scene.h"
#include "engine/shapes.h"

#include <QPainter>
#include <QTemporaryDir>

class LivingRoom
{
public:
    const int floor = part(), walls = part(), ceiling = part(), sofa = part(), table = part(), lamp = part();

    LivingRoom()
    {
        build();
        furnish();
        Qmi_SetPartsDisp(ceiling, 0);
        setLight(0, {0.6, 0.6, 0.6}, 0.5, 30, -20);
        // Light 0 is there from the start; the other two have to be created.
        setLight(Qmi_CreateLight(), {0.4, 0.4, 0.4}, 0.07, -65, 150);
        setLight(Qmi_CreateLight(), {0.12, 0.12, 0.12}, 0.05, 43, -12);
        Qmi_SetView2(0, 0, {32, -68, {2500, 2000, 700}, 50, 0, 9000, {}});
    }

    static void lookFrom(const Vec3 &eye, const Vec3 &target, double fieldOfView = 75)
    {
        Qmi_SetPartsDispMode(0);
        Qmi_SetView(0, 0, {eye, target - eye, fieldOfView, 0, glm::distance(eye, target), {}});
    }

    /// Gives the light of the lamp over the table.
    int makeNight(LightKind kind) const
    {
        // Has to come before setLight, which switches light 0 on again; afterwards it would put
        // that light out too.
        Qmi_OffAllLights();
        Qmi_SetBackColor(3, {14, 20, 44});
        setLight(0, {0.04, 0.05, 0.09}, 0.05, 30, -20);
        Qmi_SetShapeColor(Qmi_GetPartsModelIndex(lamp), 0, colour({1, 0.95, 0.85}, {.emission = {1, 0.85, 0.6}}));
        LightRecord light;
        light.kind = kind;
        light.diffuse = {1, 0.82, 0.6};
        // The middle of the lamp's sphere in X and Y, and 20 below its underside at 1500, so the
        // sphere does not block the light. Elevation 90 shines straight down.
        light.location = {2500, 1750, 1480};
        light.elevation = 90;
        light.spotAngle = 50;
        light.ambientRatio = 0.3;
        light.attenuation = {0.1, 0.0005, 0.0000001};
        const int index = Qmi_CreateLight();
        Qmi_SetLight(index, light, {});
        // Attached after its place is set, because it keeps that place. A second call makes
        // another light, which replaces this one on the lamp.
        Qmi_SetLightParts(index, lamp);
        Qmi_SetLightSwitch(index, true);
        return index;
    }

    static int colour(const Color3 &base, ColorRecord record = {})
    {
        record.base = record.dark = base;
        const int index = Qmi_CreateColor();
        Qmi_SetColor(index, record, {});
        return index;
    }
    static void setLight(int index, const Color3 &diffuse, double ambient, double elevation, double azimuth)
    {
        // Starts from a default record, so whatever is not set here, such as kind and place, goes
        // back to its default.
        LightRecord light;
        light.diffuse = diffuse;
        light.ambientRatio = ambient;
        light.elevation = elevation;
        light.azimuth = azimuth;
        Qmi_SetLight(index, light, {});
        Qmi_SetLightSwitch(index, true);
    }

private:
    static int part()
    {
        const int part = Qmi_CreateChildParts(0);
        Qmi_AddModel(part, Qmi_CreateModel());
        return part;
    }
    /// A shape in the box that has its lower left front corner at `at`.
    static int add(int part, int colour, const Vec3 &at, const Vec3 &size, ShapeKind kind = ShapeKind::Box,
                   const Vec3 &turn = {})
    {
        const int model = Qmi_GetPartsModelIndex(part), shape = Qmi_CreateShape(model, kind);
        // A sphere is placed by its centre, other kinds by the middle of their base. At height
        // 1500 and 300 high, a sphere gets z = 1650, while a box keeps 1500.
        Qmi_SetShapeOffset(model, shape,
                           {at + Vec3(size.x / 2, size.y / 2, kind == ShapeKind::Sphere ? size.z / 2 : 0), turn, size});
        Qmi_SetShapeColor(model, shape, colour);
        return shape;
    }

    static int boards()
    {
        // Starts uninitialised, but the eight rows of 32 cover all 256 lines.
        QImage image(256, 256, QImage::Format_RGB32);
        QPainter painter(&image);
        for (int i = 0; i < 8; ++i) {
            // i * 5 % 8 runs through 0, 5, 2, 7, 4, 1, 6, 3, so the factor jumps between 100 and
            // 114 and no two boards have the same tone.
            const QColor tone = QColor(190, 146, 102).darker(100 + i * 5 % 8 * 2);
            painter.fillRect(0, i * 32, 256, 32, tone);
            painter.fillRect(0, i * 32, 256, 1, tone.darker(140));
            painter.fillRect(i * 97 % 256, i * 32, 1, 32, tone.darker(130));
        }
        painter.end();
        // The folder and the picture in it are gone on return, so the texture must have read the
        // file by then.
        const QTemporaryDir folder;
        image.save(folder.filePath(QStringLiteral("boards.png")));
        const int texture = Qmi_CreateTexture(folder.filePath(QStringLiteral("boards.png")));
        Qmi_SetTextureInfo(texture, {.method = 7, .a = 1800, .b = 1000});
        Qmi_SetTextureTransRefInfo(texture, {.mode = 2, .mirror = 0.04});
        return texture;
    }

    void build() const
    {
        const int plaster = colour({0.95, 0.93, 0.89}), frame = colour({0.3, 0.27, 0.25});
        add(floor, plaster, {0, 0, -100}, {5000, 4000, 100});
        // Index 0 is the slab just added; a shape put in before it would get the boards instead.
        Qmi_SetShapeTexture(Qmi_GetPartsModelIndex(floor), 0, boards());
        add(floor, colour({0.88, 0.84, 0.76}), {1300, 900, 0}, {2400, 1900, 12});
        add(floor, colour({0.45, 0.6, 0.33}), {5120, -2000, -200}, {6000, 9000, 100}); // the garden
        add(floor, colour({0.3, 0.5, 0.27}), {7500, 3800, -300}, {2200, 2200, 2000}, ShapeKind::Sphere);
        add(ceiling, plaster, {-120, 0, 2500}, {5240, 4120, 100});
        add(walls, plaster, {0, 4000, -100}, {5000, 120, 2600});
        add(walls, plaster, {-120, 0, -100}, {120, 4120, 2600});
        // These four boxes leave an opening from 800 to 3000 in Y and from 300 to 2200 in Z. The
        // glass and the frame below repeat these numbers and have to change with them.
        add(walls, plaster, {5000, 0, -100}, {120, 800, 2600});
        add(walls, plaster, {5000, 3000, -100}, {120, 1120, 2600});
        add(walls, plaster, {5000, 800, -100}, {120, 2200, 400});
        add(walls, plaster, {5000, 800, 2200}, {120, 2200, 300});
        add(walls, colour({0.85, 0.95, 1}, {.opacity = 0.08}), {5040, 800, 300}, {10, 2200, 1900});
        for (const double y : {800, 1880, 2960})
            add(walls, frame, {5020, y, 300}, {60, 40, 1900});
        for (const double z : {300, 2160})
            add(walls, frame, {5020, 800, z}, {60, 2200, 40});
        add(walls, colour({0.9, 0.95, 0.95}, {.mirror = 0.9}), {0, 1500, 600}, {25, 1300, 1400});
        add(walls, frame, {0, 1470, 570}, {25, 1360, 1460});
        add(walls, colour({0.8, 0.5, 0.35}), {2050, 3980, 1300}, {900, 20, 600}); // a painting
        add(walls, frame, {2020, 3980, 1270}, {960, 20, 660});
    }

    void furnish() const
    {
        const int cloth = colour({0.42, 0.52, 0.58}), wood = colour({0.52, 0.36, 0.24}),
                  china = colour({0.97, 0.97, 0.95}, {.highlight = 0.8});
        for (const double x : {1505, 2505})
            add(sofa, cloth, {x, 3100, 120}, {990, 700, 300});
        add(sofa, cloth, {1500, 3720, 120}, {2000, 200, 720});
        for (const double x : {1320, 3500}) {
            add(sofa, cloth, {x, 3100, 120}, {180, 820, 500});
            for (const double y : {3130, 3830})
                add(sofa, wood, {x + 60, y, 0}, {60, 60, 120}, ShapeKind::Cylinder);
        }
        for (const double x : {1560, 2960})
            add(sofa, colour({0.9, 0.68, 0.3}), {x, 3420, 400}, {480, 200, 420}, ShapeKind::Sphere, {-20, 0, 0});
        add(table, wood, {1950, 1350, 380}, {1100, 800, 35}, ShapeKind::Cylinder);
        for (const Vec3 &foot : {Vec3(2150, 1550, 0), Vec3(2800, 1550, 0), Vec3(2475, 2000, 0)})
            add(table, wood, foot, {50, 50, 380}, ShapeKind::Cylinder);
        add(table, china, {2400, 1680, 415}, {180, 180, 170}, ShapeKind::Sphere);
        // Pot and plant share the centre (4390, 3590), and the plant starts 40 below the rim so
        // that no gap shows.
        add(table, china, {4200, 3400, 0}, {380, 380, 380}, ShapeKind::Cylinder);
        add(table, colour({0.33, 0.52, 0.3}), {4090, 3290, 340}, {600, 600, 1000}, ShapeKind::Sphere);
        // Has to stay the first shape of the lamp, as makeNight recolours shape 0. The rod after
        // it starts 10 below the sphere's top at 1800 and ends at the ceiling at 2500.
        add(lamp, china, {2300, 1550, 1500}, {400, 400, 300}, ShapeKind::Sphere);
        add(lamp, wood, {2495, 1745, 1790}, {10, 10, 710});
    }
};
