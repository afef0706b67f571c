// Whatever of a house is taken in hand and put back, nothing is different afterwards.
#include "engine/data/fields.h"
#include "engine/files.h"
#include "engine/scene/handles.h"
#include "main/core/dividedwall.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/core/placement.h"
#include "main/tests/atrest.h"
#include "main/tests/designer.h"
#include "platform/library.h"

#include <QMessageBox>
#include <map>

namespace
{
template <class T> bool isSame(const engine::Table<T> &one, const engine::Table<T> &other)
{
    for (int i = 0; !one.isSame(other) && i < std::max(one.size(), other.size()); ++i)
        if (!engine::same(one.ref(i), other.ref(i)))
            return false;
    return true;
}

class InHand : public Designer
{
protected:
    void SetUp() override
    {
        setSetting("Environment", "SplitMode", LayoutTop);
        start();
        m_agreeing.callOnTimeout([] {
            if (auto *question = qobject_cast<QMessageBox *>(QApplication::activeModalWidget()))
                question->button(QMessageBox::Yes)->click();
        });
        m_agreeing.start(1);
    }
    void open(const QString &sample)
    {
        ASSERT_EQ(Qmi_LoadFile(-1, samplesFolder() + u'/' + sample + u".q3d"_s), 0);
        emit events().documentReplaced();
        choose("EditModeMenu");
    }
    /// Of the building: of each name the piece that consists of the most.
    static void listPieces(int part, std::map<QString, SceneObject> &found)
    {
        for (int shape = 0, model = Qmi_GetPartsModelIndex(part); shape < Qmi_GetShapeNum(model); ++shape) {
            const SceneObject object = SceneObject::Shape(model, shape);
            SceneObject &known = found.try_emplace(object.name(), object).first->second;
            if (withAllPieces({object}).size() > withAllPieces({known}).size())
                known = object;
        }
        for (const int child : childrenOf(part))
            if (!isFitting(child) && !isThing(SceneObject::Part(child)))
                listPieces(child, found);
    }
    static void lookAt(const SceneObject &object)
    {
        const Box3 box = object.viewBox();
        Qmi_SetTheCenter((box.min + box.max) / 2.0);
        Qmi_SetUnitFactor(1500);
        PRT_ALOC::Select({object});
    }
    void dragInPlan(const Vec3 &from, const Vec3 &way)
    {
        drag(PaneTop, pixel(PaneTop, from), pixel(PaneTop, from + way));
    }
    void pull(const Vec3 &way)
    {
        for (const engine::SelectionHandle &handle : engine::selectionHandles(*engine::selectionFrame(), PaneTop))
            if (handle.hit.kind == HandleResize)
                return dragInPlan(handle.point, way);
    }

private:
    QTimer m_agreeing;
};

TEST_F(InHand, EachPieceOfAHouseIsBackWhenItsGestureIsUndone)
{
    open(u"マンション"_s);
    std::map<QString, SceneObject> pieces;
    listPieces(0, pieces);
    for (const auto &[name, piece] : pieces) {
        lookAt(piece);
        const auto before = Qmi_Snapshot();
        const int step = Qmi_GetLastOperationID(1);
        const Vec3 middle = (piece.viewBox().min + piece.viewBox().max) / 2.0;
        const std::function<void()> gestures[] = {[&] { dragInPlan(middle, {500, 500, 0}); },
                                                  [&] { pull({300, 300, 0}); },
                                                  [&] { window->actions().run("DeleteMenu"); }};
        for (const auto &gesture : gestures) {
            PRT_ALOC::Select({piece});
            gesture();
            EXPECT_EQ(amissAtRest(), QString()) << name.toStdString();
            while (Qmi_GetLastOperationID(1) > step)
                undoSteps();
            const auto now = Qmi_Snapshot();
            EXPECT_TRUE(isSame(before->parts, now->parts) && isSame(before->models, now->models)) << name.toStdString();
            EXPECT_TRUE(piece.exists()) << name.toStdString();
        }
    }
}

} // namespace
