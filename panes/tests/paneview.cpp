#include "panes/paneview.h"

#include "engine/core/state.h"
#include "engine/scene.h"
#include "engine/shapes.h"

#include <QTest>
#include <gtest/gtest.h>

using namespace engine;

namespace
{
/// A scene with one box of 1000 mm, built by hand.
void addBox()
{
    ShapeData shape;
    shape.body = std::make_shared<const ShapeBody>(ShapeKind::Box, BoxBody{});
    shape.placement.scale = {1000, 1000, 1000};
    ModelData model;
    model.shapes.push_back(std::make_shared<const ShapeData>(shape));
    const int index = create(&SceneData::models, model);
    edit(&SceneData::parts, 0, [&](PartData &part) { part.model = index; });
}
} // namespace

TEST(PaneView, ShowsABoxThatIsBrighterOnTopThanInTheShade)
{
    Engine engine;
    addBox();
    PaneView view(3);
    ASSERT_EQ(Qmi_InitDrawEx(3, &view, 0x200000, 3), 0);
    view.resize(400, 300);
    view.show();
    Qmi_SetView2(0, 0, {30, -60, {0, 0, 500}, 60, 0, 4000, {}});
    const QImage picture = view.grab().toImage();
    EXPECT_EQ(picture.pixelColor(5, 5), QColor(150, 200, 255));
    EXPECT_NE(picture.pixelColor(200, 150), QColor(150, 200, 255));
}
