// The two dialogs that move a part's content against its origin.
#include "controls/fielddialog.h"
#include "engine/lights.h"
#include "engine/motion.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/parts/wallopenings.h"
#include "main/tree/partdialogs.h"
#include "platform/usersettings.h"

#include <QtWidgets>
#include <ranges>

using namespace Qt::StringLiterals;

namespace
{

enum Choice { Centre, PlusEnd, MinusEnd, Typed, Unmoved };

double pointOf(const Box3 &box, int axis, int choice)
{
    return choice == Centre     ? (box.min[axis] + box.max[axis]) / 2
           : choice == PlusEnd  ? box.max[axis]
           : choice == MinusEnd ? box.min[axis]
                                : 0;
}

/// The content of a part, and where it stood at first: every shift counts from there.
class Content
{
public:
    explicit Content(int part) : box(SceneObject::Part(part).ownBox())
    {
        const int model = Qmi_GetPartsModelIndex(part);
        for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape)
            note(m_inner, SceneObject::Shape(model, shape));
        // The shapes move in all parts that share them.
        for (int user = 0; user < (model < 0 ? 1 : Qmi_GetParentPartsNum(model)); ++user) {
            const int owner = model < 0 ? part : Qmi_GetModelParentPartsIndex(model, user);
            note(m_owners, SceneObject::Part(owner));
            for (int i = 0; i < Qmi_GetChildPartsNum(owner); ++i)
                note(m_inner, SceneObject::Part(Qmi_GetChildPartsIndex(owner, i)));
            for (int i = 0; i < Qmi_GetSensorNum(owner); ++i)
                Qmi_GetSensor(owner, i, m_sensors[{owner, i}]);
            if (PartsLightInfo info; Qmi_GetExtendLightInfoEx(owner, info) == 0)
                m_descriptions[owner] = info;
            if (Vec3 place; Qmi_GetPartsLightLocation(owner, place) >= 0)
                m_lights[owner] = place;
        }
    }

    /// The point, in the part's coordinates, becomes its origin. With `stay` the part moves so that nothing seems to.
    void shift(const Vec3 &point, bool stay) const
    {
        for (auto [object, placement] : m_inner) {
            placement.position -= point;
            object.setPlacement(placement);
        }
        for (const auto &[object, start] : m_owners) {
            Vec3 way = stay ? point * start.scale : Vec3(0);
            Qmi_GetRotatedVector(start.rotation, way);
            Placement placement = start;
            placement.position += way;
            object.setPlacement(placement);
        }
        for (const auto &[place, start] : m_sensors) {
            Sensor sensor = start;
            sensor.position -= point;
            Qmi_SetSensor(place.first, place.second, sensor);
        }
        for (auto [lamp, info] : m_descriptions) {
            info.light.location -= point;
            Qmi_SetExtendLightInfoEx(lamp, info);
        }
        for (const auto &[lamp, place] : m_lights)
            Qmi_SetPartsLightLocation(lamp, place - point);
    }
    /// Those that show the content.
    std::vector<SceneObject> owners() const
    {
        const auto parts = m_owners | std::views::keys;
        return {parts.begin(), parts.end()};
    }

    const Box3 box;

private:
    using Placed = std::vector<std::pair<SceneObject, Placement>>;
    static void note(Placed &list, const SceneObject &object) { list.emplace_back(object, object.placement()); }
    Placed m_inner, m_owners;
    std::map<std::pair<int, int>, Sensor> m_sensors;
    std::map<int, Vec3> m_lights;                 // by lamp: where its light is
    std::map<int, PartsLightInfo> m_descriptions; // from which the light is made again after opening
};

/// Preview, restore, OK and cancel within one step. `place(false)` puts everything back.
bool run(FieldDialog &dialog, QVBoxLayout *page, const QString &caption, const std::function<void(bool)> &place)
{
    UndoRecord record(QME_UNDO_ORIGIN, caption);
    QPushButton *RestoreCmd = nullptr;
    const auto show = [&](bool moved) {
        place(moved);
        RestoreCmd->setEnabled(moved);
        RX_MAIN::RedrawAllPanes();
    };
    dialog.addButton(u"プレビュー(&P)"_s, [&] {
        if (checkNumbers(&dialog))
            show(true);
    });
    RestoreCmd = dialog.addButton(u"元に戻す(&U)"_s, [&] { show(false); });
    RestoreCmd->setEnabled(false);
    dialog.setContent(page, false);
    const bool accepted = dialog.Execute();
    if (accepted || RestoreCmd->isEnabled())
        show(accepted);
    accepted ? record.keep() : record.cancel();
    emit events().placementChanged();
    return accepted;
}

/// The size becomes one that the user's unit can show.
void RoundScale(const SceneObject &part)
{
    const Box3 box = part.ownBox();
    Placement placement = part.realPlacement();
    for (int axis = 0; axis < 3; ++axis) {
        const double extent = box.max[axis] - box.min[axis];
        const double size = std::round(placement.scale[axis] * extent / smallestLength()) * smallestLength();
        if (size != 0)
            placement.scale[axis] = size / extent;
    }
    part.setPlacement(part.fromReal(placement));
}

} // namespace

int Prt_OriginForm::Execute(int part)
{
    if (Qmi_CheckPartsIndex(part) != 0)
        return -1;
    static constexpr const char *settings[] = {"OriginAdjustTypeX", "OriginAdjustTypeY", "OriginAdjustTypeZ"};
    const QStringList texts[] = {{u"左右方向(Ｘ軸)："_s, u"中心"_s, u"右端（Ｘ軸＋）"_s, u"左端（Ｘ軸－）"_s},
                                 {u"前後方向(Ｙ軸)："_s, u"中心"_s, u"奥（Ｙ軸＋）"_s, u"手前（Ｙ軸－）"_s},
                                 {u"上下方向(Ｚ軸)："_s, u"中心"_s, u"上端（Ｚ軸＋）"_s, u"下端（Ｚ軸－）"_s}};
    int types[3];
    FieldDialog dialog(MainWindow::instance());
    dialog.setWindowTitle(u"パーツ配置基準点設定"_s);
    QGridLayout *grid = fieldGrid();
    for (int axis = 0; axis < 3; ++axis) {
        int &type = types[axis] =
            std::clamp<int>(settingNumber("Environment", settings[axis], Centre), Centre, MinusEnd);
        addRow(grid, texts[axis][0],
               dialog.fields().list(texts[axis].mid(1), [&type] { return type; }, [&type](int to) { type = to; }));
    }
    auto *page = new QVBoxLayout;
    page->addWidget(new QLabel(u"パーツの原点の位置を調整します"_s));
    page->addLayout(grid);
    const Content content(part);
    WallOpenings walls(content.owners());
    const bool accepted = run(dialog, page, u"パーツ原点調整"_s, [&](bool moved) {
        Vec3 point(0);
        for (int axis = 0; moved && axis < 3; ++axis)
            point[axis] = pointOf(content.box, axis, types[axis]);
        content.shift(point, false);
        if (moved)
            RoundScale(SceneObject::Part(part));
        walls.settle(WallOpenings::Exact);
    });
    for (int axis = 0; accepted && axis < 3; ++axis)
        setSetting("Environment", settings[axis], types[axis]);
    return accepted;
}

void Prt_OriginExForm::Execute(Mode mode)
{
    const int part = mode == SelectedPart ? EditSelection.SelectedParts : EditSelection.CurrentParts;
    if (Qmi_CheckPartsIndex(part) != 0)
        return;
    const QStringList texts[] = {{u"左右方向(X軸)："_s, u"右端(X軸＋)"_s, u"左端(X軸－)"_s},
                                 {u"前後方向(Y軸)："_s, u"奥(Y軸＋)"_s, u"手前(Y軸－)"_s},
                                 {u"上下方向(Z軸)："_s, u"上端(Z軸＋)"_s, u"下端(Z軸－)"_s}};
    const Content content(part);
    const Vec3 centre = (content.box.min + content.box.max) / 2.0;
    WallOpenings walls(content.owners());
    Vec3 fromCentre = Vec3(0) - centre; // in real millimetres
    Qmi_TransferPoints({&fromCentre, 1}, part, asLevel(part));
    int choices[3] = {Centre, Centre, Centre};

    FieldDialog dialog(MainWindow::instance());
    dialog.setWindowTitle(mode == SelectedPart ? u"パーツ配置基準点設定"_s : u"原点設定"_s);
    auto *columns = new QHBoxLayout;
    for (int axis = 0; axis < 3; ++axis) {
        int &choice = choices[axis];
        while (choice < Typed && std::abs(pointOf(content.box, axis, choice)) >= 0.005)
            ++choice;
        const auto options = dialog.fields().options(
            {u"中心"_s, texts[axis][1], texts[axis][2], {}, u"動かさない"_s}, [&choice] { return choice; },
            [&choice](int to) { choice = to; });
        NumberEdit *value = dialog.fields().length(fromCentre[axis]);
        value->setToolTip(u"中心から原点までの距離"_s);
        dialog.fields().onShow([value, &choice] { value->setEnabled(choice == Typed); });
        auto *grid = new QGridLayout;
        for (int row = 0; row < options.size(); ++row)
            grid->addWidget(options[row], row, 0, 1, row == Typed ? 1 : 2);
        grid->addWidget(value, Typed, 1);
        grid->setColumnStretch(1, 1);
        columns->addWidget(framed(texts[axis][0], grid));
    }
    auto *page = new QVBoxLayout;
    page->addWidget(
        new QLabel(mode == SelectedPart ? u"パーツの原点の位置を調整します。"_s : u"原点位置を調整します。"_s));
    page->addLayout(columns);
    run(dialog, page, u"パーツ基準点調整"_s, [&](bool moved) {
        Vec3 point(0), typed = fromCentre;
        Qmi_TransferPoints({&typed, 1}, asLevel(part), part);
        for (int axis = 0; moved && axis < 3; ++axis)
            point[axis] =
                choices[axis] == Typed ? centre[axis] + typed[axis] : pointOf(content.box, axis, choices[axis]);
        content.shift(point, true);
        walls.settle(WallOpenings::Exact);
    });
}
