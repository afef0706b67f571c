// The two dialogs that move a part's content against its origin.
#include "controls/fielddialog.h"
#include "engine/scene.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/parts/partcontent.h"
#include "main/parts/wallopenings.h"
#include "main/tree/partdialogs.h"
#include "platform/usersettings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{

// The numbers matter: they are the rows of the option buttons and the values kept in the settings.
// The three places on the box come before Typed, and both dialogs rely on that.
enum Choice { Centre, PlusEnd, MinusEnd, Typed, Unmoved };

// With a box from -100 to 300, Centre gives 100, PlusEnd 300 and MinusEnd -100. Other choices give
// 0, the origin itself, so that axis isn't shifted.
double pointOf(const Box3 &box, int axis, int choice)
{
    return choice == Centre     ? (box.min[axis] + box.max[axis]) / 2
           : choice == PlusEnd  ? box.max[axis]
           : choice == MinusEnd ? box.min[axis]
                                : 0;
}

/// Preview, restore, OK and cancel within one step. `place(false)` puts everything back.
bool run(FieldDialog &dialog, QVBoxLayout *page, const QString &caption, const std::function<void(bool)> &place)
{
    UndoRecord record(QME_UNDO_ORIGIN, caption);
    QPushButton *RestoreCmd = nullptr;
    // RestoreCmd is still null here and is captured by reference, so this may run only after the
    // button below has been made. The button's enabled state also records whether a moved state is
    // standing.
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
    // OK places once more, because the choices may have changed since the last preview or there
    // was none. Cancel puts things back only if a preview is still standing.
    if (accepted || RestoreCmd->isEnabled())
        show(accepted);
    accepted ? record.keep() : record.cancel();
    // Sent after cancel too, since previews may have moved things in the meantime.
    emit events().placementChanged();
    return accepted;
}

/// The size becomes one that the user's unit can show.
void RoundScale(const SceneObject &part)
{
    // Real size is scale times extent. If the smallest length were 0.1, an extent of 300 at scale
    // 1.0011 would measure 300.33, become 300.3 and give scale 1.001.
    const Box3 box = part.ownBox();
    Placement placement = part.realPlacement();
    for (int axis = 0; axis < 3; ++axis) {
        const double extent = box.max[axis] - box.min[axis];
        const double size = std::round(placement.scale[axis] * extent / smallestLength()) * smallestLength();
        // A flat axis has no extent to divide by, and a tiny one may round to nothing; both keep
        // their scale.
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
        // The callbacks keep a reference to this array element, so the array must outlive the
        // dialog. A stored number out of range is pulled in: 3 becomes MinusEnd.
        int &type = types[axis] =
            std::clamp<int>(settingNumber("Environment", settings[axis], Centre), Centre, MinusEnd);
        addRow(grid, texts[axis][0],
               dialog.fields().list(texts[axis].mid(1), [&type] { return type; }, [&type](int to) { type = to; }));
    }
    auto *page = new QVBoxLayout;
    page->addWidget(new QLabel(u"パーツの原点の位置を調整します"_s));
    page->addLayout(grid);
    // Taken once before anything moves, so each preview measures from the same box instead of
    // adding to the one before.
    const PartContent content(part);
    WallOpenings walls(content.owners());
    const bool accepted = run(dialog, page, u"パーツ原点調整"_s, [&](bool moved) {
        // Without a move the loop is skipped and the shift is zero, which is how the content goes
        // back.
        Vec3 point(0);
        for (int axis = 0; moved && axis < 3; ++axis)
            point[axis] = pointOf(content.box, axis, types[axis]);
        content.shift(point, false);
        if (moved)
            RoundScale(SceneObject::Part(part));
        walls.settle(WallOpenings::Exact);
    });
    // The choices are remembered only after OK.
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
    const PartContent content(part);
    const Vec3 centre = (content.box.min + content.box.max) / 2.0;
    WallOpenings walls(content.owners());
    // The origin is zero in the part's own coordinates, so this is the way from the box's centre
    // to it. It is then turned into the level's coordinates, in which the user types.
    Vec3 fromCentre = Vec3(0) - centre; // in real millimetres
    Qmi_TransferPoints({&fromCentre, 1}, part, asLevel(part));
    int choices[3] = {Centre, Centre, Centre};

    FieldDialog dialog(MainWindow::instance());
    dialog.setWindowTitle(mode == SelectedPart ? u"パーツ配置基準点設定"_s : u"原点設定"_s);
    auto *columns = new QHBoxLayout;
    for (int axis = 0; axis < 3; ++axis) {
        int &choice = choices[axis];
        // Finds the choice that describes the present origin. A box from 0 to 200 fails at 100 and
        // 200 and stops at MinusEnd; one from -50 to 200 matches none and ends at Typed.
        while (choice < Typed && std::abs(pointOf(content.box, axis, choice)) >= 0.005)
            ++choice;
        // The order follows Choice. The empty text belongs to Typed, whose number field stands
        // beside its button.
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
        // A copy is turned back into the part's coordinates at each call, so fromCentre stays as
        // typed. With the centre at 75, a typed -75 gives 0 and moves nothing, while -50 gives 25.
        Vec3 point(0), typed = fromCentre;
        Qmi_TransferPoints({&typed, 1}, asLevel(part), part);
        for (int axis = 0; moved && axis < 3; ++axis)
            point[axis] =
                choices[axis] == Typed ? centre[axis] + typed[axis] : pointOf(content.box, axis, choices[axis]);
        content.shift(point, true);
        walls.settle(WallOpenings::Exact);
    });
}
