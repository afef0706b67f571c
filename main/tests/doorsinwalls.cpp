// Doors, windows and typed openings in walls that meet others and that are built back to back.
#include "engine/files.h"
#include "main/core/changes.h"
#include "main/core/house.h"
#include "main/core/placement.h"
#include "main/furnishing/cargo.h"
#include "main/tests/designer.h"
#include "platform/library.h"

namespace
{
const QString Room = u"/PARTS/Kagu/17部屋/洋室8畳.q3d"_s, Door = u"/PARTS/Door/19ﾄﾞｱ/01室内ﾄﾞｱ/片開きドア右吊元.q3d"_s,
              Window = u"/PARTS/Window/20窓/01引違い窓/小窓.q3d"_s;

class DoorsInWalls : public Designer
{
protected:
    void SetUp() override
    {
        setSetting("Others", "InputPrompt", 0);
        setSetting("PropView", "PropView", 0);
        Designer::SetUp();
    }
    static void open(const std::function<void()> &make)
    {
        Mai_Initialize();
        make();
        emit events().documentReplaced();
    }
    /// 6000 by 4000, with a partition at 500.
    static void drawHouse()
    {
        const int model = Qmi_CreateModel();
        Qmi_AddModel(0, model);
        const auto add = [model](const Vec3 &position, double length, double turn) {
            Qmi_SetShapeOffset(model, Qmi_CreateShape(model, ShapeKind::Wall),
                               {position, {0, 0, turn}, {length, 120, 2400}});
        };
        for (const int side : {-1, 1}) {
            add({0, side * 1940, 0}, 6000, 0);
            add({side * 2940, 0, 0}, 3760, 90);
        }
        add({500, 0, 0}, 3760, 90);
    }
    /// With their plain walls in two lines.
    static void putRoomsSideBySide()
    {
        for (const double x : {0, 3760})
            SceneObject::Part(Qmi_LoadFile(0, libraryFolder() + Room)).setPlacement({{x, 0, 0}, {0, 0, 90}, Vec3(1)});
    }
    SceneObject put(const QString &file, const Vec3 &place)
    {
        Qmi_SetTheCenter(place);
        Qmi_SetUnitFactor(2500);
        Furnishing::partCargo(libraryFolder() + file)->drop({PaneTop, pixel(PaneTop, place)});
        return PRT_ALOC::Selected().at(0);
    }
};
} // namespace

TEST_F(DoorsInWalls, StopAtTheWallsThatMeetTheirs)
{
    const struct {
        const char *where;
        std::function<void()> make;
        Vec3 start, end;
        double face;     // of the other wall
        double past = 0; // the end: how far the mouse goes on
    } cases[] = {
        {"drawn, corner", drawHouse, {1700, -1940, 0}, {2900, -1940, 0}, 2880, 1000},
        {"drawn, partition", drawHouse, {1700, 1940, 0}, {700, 1940, 0}, 560},
        {"room, corner", putRoomsSideBySide, {0, -1820, 0}, {-1700, -1820, 0}, -1760, 1000},
        {"room, next room", putRoomsSideBySide, {0, 1820, 0}, {1700, 1820, 0}, 1760},
        {"sample", [] { Qmi_LoadFile(-1, samplesFolder() + u"/平屋の家.q3d"_s); }, {1300, 0, 0}, {100, 0, 0}, 60},
    };
    for (const auto &[where, make, start, end, face, past] : cases)
        for (const QString &file : {Door, Window}) {
            open(make);
            const bool isRight = end.x > start.x;
            const auto expectThere = [&](const SceneObject &fitting, const char *how) {
                const Box3 box = fitting.viewBox();
                EXPECT_NEAR(isRight ? box.max.x : box.min.x, face, 0.1) << where << ", " << how;
                EXPECT_TRUE(standsInItsHoles(fitting)) << where << ", " << how;
            };
            expectThere(put(file, end), "dropped");
            choose("UndoMenu(0)");
            SceneObject fitting = put(file, start);
            drag(PaneTop, pixel(PaneTop, start), pixel(PaneTop, end + glm::normalize(end - start) * past));
            expectThere(fitting, "dragged");
            choose("UndoMenu(0)");
            PRT_ALOC::Select({fitting});
            const auto press = [&](bool right) {
                QTest::keyClick(pane(PaneTop), right ? Qt::Key_Right : Qt::Key_Left);
            };
            const double before = fitting.viewBox().min.x;
            for (int i = 0; i < 12; ++i)
                press(isRight);
            expectThere(fitting, "moved by keys");
            press(!isRight);
            EXPECT_GT((fitting.viewBox().min.x - before) * (isRight ? 1 : -1), 0);
            EXPECT_GT(std::abs((isRight ? fitting.viewBox().max.x : fitting.viewBox().min.x) - face), 10) << where;
        }
}
