#include "main/output/board.h"
#include "bench/house/house.h"
#include "engine/engineaside.h"
#include "engine/materials.h"
#include "engine/panelook.h"
#include "main/core/camera.h"
#include "main/core/changes.h"
#include "main/mainwindow/layouts.h"
#include "main/output/linedrawings.h"
#include "main/tests/designer.h"
#include "main/views/displaymodes.h"

#include <QTemporaryDir>
#include <QtEndian>

using namespace testing;

namespace
{
class Board : public Designer
{
protected:
    /// 10 × 8 × 6 m, with a red side towards +X.
    static int addModel()
    {
        const int red = Qmi_CreateColor(), side = addBox({4995, 0, 0}, {10, 8000, 6000});
        Qmi_SetColor(red, {.dark = {1, 0, 0}, .base = {1, 0, 0}, .emission = {0.8, 0, 0}}, {});
        Qmi_SetShapeColor(Qmi_GetPartsModelIndex(side), 0, red);
        return addBox({-5, 0, 0}, {9990, 8000, 6000});
    }
    bool isRed(const QString &name) const
    {
        const QImage picture(folder.filePath(name));
        EXPECT_EQ(picture.size(), QSize(1000, 750));
        return picture.pixelColor(500, 375).red() > picture.pixelColor(500, 375).green() + 100;
    }
    /// In whole metres.
    int widthOfDrawing(const QString &name) const
    {
        QFile file(folder.filePath(name));
        const QByteArray header = file.open(QIODevice::ReadOnly) ? file.read(24) : QByteArray();
        return header.startsWith("qxm") ? qRound(qFromLittleEndian<double>(header.data() + 8) / 1000) : -1;
    }
    QStringList files() const { return folder.entryList(QDir::AllEntries | QDir::System | QDir::NoDotAndDotDot); }

    QTemporaryDir base;
    const QDir folder{base.filePath(u"パース図"_s)};
};

TEST_F(Board, ShowsEachSideUnderItsNameAndLeavesAllAsItWas)
{
    addModel();
    Qmi_SetFixedNearClip(3000);
    markDocumentSaved();
    const Camera camera = cameraOf();
    const QPoint place = pixel(PanePerspective, {100, 200, 300});
    ASSERT_TRUE(PNOOutput(base.path()));
    EXPECT_THAT(files(), AllOf(SizeIs(11), Contains(u"パース図.bmp"), Contains(u"上面図.qxm")));
    EXPECT_TRUE(isRed(u"右側面図.bmp"_s));
    EXPECT_FALSE(isRed(u"左側面図.bmp"_s));
    EXPECT_EQ(widthOfDrawing(u"正面図.qxm"_s), 10);
    EXPECT_EQ(widthOfDrawing(u"右側面図.qxm"_s), 8);

    EXPECT_EQ(cameraOf().view.eye, camera.view.eye);
    EXPECT_EQ(pixel(PanePerspective, {100, 200, 300}), place);
    EXPECT_EQ(Qmi_GetNearClip(1), 3000);
    EXPECT_FALSE(Qmi_GetOutlineFlag());
    EXPECT_FALSE(isDocumentModified());

    const auto perspective = [this](bool wholeDesign) {
        EXPECT_TRUE(PNOOutput(base.path(), {.nOutputFlags = BoardOrder::Pictures, .wholeDesign = wholeDesign}));
        return QImage(folder.filePath(u"パース図.bmp"_s));
    };
    Camera looksAway = camera;
    looksAway.view.direction = {0, 0, 1};
    setCamera(looksAway);
    EXPECT_EQ(perspective(false).pixelColor(500, 375), perspective(false).pixelColor(10, 10));
    EXPECT_NE(perspective(true).pixelColor(500, 375), perspective(true).pixelColor(10, 10));
}

TEST_F(Board, FollowsTheCompassAndAddsDimensionsOnRequest)
{
    const int house = addModel();
    Qmi_SetWizardEx(house, {2, u"間取り"_s, {}}, "plan");
    Qmi_SetWorkPartsID(house, 0x10000009, 0);
    addBox({20000, 0, 0}, {100, 100, 100}); // was placed, so it is not drawn
    SetDirection(90);
    const qint32 counts[] = {0, 0, 2, 0};
    const double places[] = {-4000, 4000};
    CommandForm::SetDimensionData(PlanView, QByteArray(reinterpret_cast<const char *>(counts), sizeof counts) +
                                                QByteArray(reinterpret_cast<const char *>(places), sizeof places));
    ASSERT_TRUE(PNOOutput(base.path()));
    EXPECT_TRUE(isRed(u"北立面図.bmp"_s));
    EXPECT_EQ(widthOfDrawing(u"東立面図.qxm"_s), 10);
    EXPECT_EQ(widthOfDrawing(u"平面図.qxm"_s), 10);

    setSetting("Others", "ShowDimension", 1);
    ASSERT_TRUE(PNOOutput(base.path(), {.nOutputFlags = BoardOrder::Drawings}));
    EXPECT_THAT(files(), SizeIs(5));
    EXPECT_EQ(widthOfDrawing(u"平面図.qxm"_s), 12);
    SetDirection(0);
}

TEST_F(Board, DeletesNothingButWhatItHasWritten)
{
    const BoardOrder drawings{.nOutputFlags = BoardOrder::Drawings};
    EXPECT_FALSE(PNOOutput(base.path())); // an empty design
    addModel();
    EXPECT_TRUE(PNOOutput(base.path(), {.nOutputFlags = 0}));
    EXPECT_FALSE(PNOOutput(base.filePath(u"missing"_s)));
    EXPECT_FALSE(PNOOutput(QDir().relativeFilePath(base.path())));
    EXPECT_FALSE(folder.exists());

    QDir(base.path()).mkdir(u"other"_s);
    const QString precious = base.filePath(u"other/precious"_s);
    QFile(precious).open(QIODevice::WriteOnly);
    QFile::link(base.filePath(u"other"_s), folder.path());
    EXPECT_FALSE(PNOOutput(base.path(), drawings));
    QFile::remove(folder.path());

    folder.mkpath(folder.filePath(u"kept"_s));
    QFile(folder.filePath(u"東立面図.bmp"_s)).open(QIODevice::WriteOnly);
    QFile(folder.filePath(u"玄関.bmp"_s)).open(QIODevice::WriteOnly);
    QFile::link(precious, folder.filePath(u"正面図.qxm"_s));
    EXPECT_TRUE(PNOOutput(base.path(), drawings));
    EXPECT_THAT(files(), AllOf(SizeIs(7), Contains(u"kept"), Contains(u"玄関.bmp")));
    EXPECT_TRUE(QFile::exists(precious) && QFileInfo(precious).size() == 0);
}

TEST(Elevations, TurnWithTheSite)
{
    const std::pair<double, WireViewKind> eastSides[] = {{45, WireFromRight},  {-45, WireFromRight},
                                                         {90, WireFromFront},  {135, WireFromFront},
                                                         {-135, WireFromLeft}, {-90, WireFromBack}};
    for (const auto &[north, kind] : eastSides) {
        PlanElevationView east = EastElevation;
        EXPECT_EQ(RX_PRINT::MapElevationView(east, north), kind) << north;
    }
}

TEST_F(Designer, OutlinesFollowWhatThePerspectiveShows)
{
    makeHouse();
    Qmi_SetView2(CurrentView, 0, {40, -60, {5000, 4000, 3000}, 60, 0, 25000, {}});
    const auto count = [] {
        int drawing = 0;
        std::span<const WireLine> lines;
        EXPECT_EQ(RX_PRINT::CreateCurrentViewWire({400, 300}, drawing), WireDone);
        RX_PRINT::GetWireLines(drawing, lines);
        RX_PRINT::DeleteWire(drawing);
        return lines.size();
    };
    PartsDispModeSelect_CB(HiddenLevelsDrawn);
    const size_t closed = count();
    PartsDispModeSelect_CB(HiddenLevelsLeftOut);
    const size_t open = count();
    WallDispModeSelect_CB(WallsHidden);
    EXPECT_GT(open, closed);
    EXPECT_GT(count(), open);
}

TEST_F(Designer, OutlinesLieOnAPictureOfAnyShapeFromAPaneOfAnyShape)
{
    addBox({0, 0, 0}, {3000, 2000, 1000});
    Qmi_SetView(CurrentView, 0, {.eye = {0, -6000, 500}, .direction = {0, 1, 0}, .fieldOfView = 50});
    for (const QSize pane : {QSize(1600, 600), QSize(500, 700)})
        for (const QSize picture : {QSize(400, 300), QSize(900, 300), QSize(200, 300)})
            for (const int projection : {PerspectiveView, ParallelView}) {
                const EngineAside aside;
                Qmi_SetProjectionMode(CurrentView, 0, projection);
                Qmi_SetScreenSize(PanePerspective, pane.width(), pane.height());
                Qmi_SetPerspectiveFrame(1);
                int drawing = 0;
                std::span<const WireLine> lines;
                ASSERT_EQ(RX_PRINT::CreateCurrentViewWire(picture, drawing), WireDone);
                RX_PRINT::GetWireLines(drawing, lines);
                RX_PRINT::DeleteWire(drawing);
                double right = 0;
                for (const WireLine &line : lines)
                    right = std::max({right, line.x1, line.x2});
                const QImage shown = Qmi_RenderPicture(PanePerspective, picture, {.transparent = true});
                int edge = picture.width() - 1;
                while (edge > 0 && qAlpha(shown.pixel(edge, picture.height() / 2)) < 128)
                    --edge;
                EXPECT_NEAR((right + 1) / 2 * picture.width(), edge + 1, 1.5)
                    << pane.width() << ' ' << picture.width() << ' ' << projection;
            }
}
} // namespace
