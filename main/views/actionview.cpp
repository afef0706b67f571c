#include "main/views/actionview.h"

#include "HostUtil/walldisplay.h"
#include "controls/numberedit.h"
#include "controls/pictures.h"
#include "controls/slider.h"
#include "engine/motion.h"
#include "engine/scene.h"
#include "engine/session.h"
#include "engine/shapes.h"
#include "main/core/coordinates.h"
#include "main/core/house.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/foundation/product.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/views/viewdialogs.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QMessageBox>
#include <QPushButton>
#include <QToolButton>
#include <set>

using namespace Qt::StringLiterals;

namespace
{

constexpr double TimeStep = 0.1;

bool isPosed(int part)
{
    bool on = false;
    Qmi_GetEnableActionView(part, on);
    return on;
}

double poseTime(int part)
{
    double seconds = 0;
    Qmi_GetActionViewTime(part, seconds);
    return seconds;
}

double keyTime(int model, int key)
{
    MotionKey value;
    Qmi_GetActionOffset(model, key, value);
    return value.time;
}

/// Shows every choice in the panes; the caller keeps the last or takes all back.
bool askForMoment(int part, double first, double last)
{
    QDialog dialog(MainWindow::instance());
    dialog.setWindowTitle(u"動作途中で止める"_s);
    auto *slider = new SliderControl;
    slider->setRange(qRound(first / TimeStep), int(std::ceil(std::min(last, 1e6) / TimeStep - 1e-6)));
    slider->setMinimumWidth(260);
    auto *time = new NumberEdit;
    time->setDecimals(2);
    time->setStep(TimeStep);
    time->setUnitText(u"秒"_s);
    const auto take = [&](double seconds) {
        time->setValue(std::clamp(seconds, first, last));
        slider->setValue(qRound(time->value() / TimeStep));
    };
    const auto show = [&](double seconds) {
        take(seconds);
        ActionView::ShowActionAtTime(part, time->value());
        RX_MAIN::RedrawAllPanes();
    };
    take(isPosed(part) ? poseTime(part) : 0);
    QObject::connect(slider, &SliderControl::Scroll, &dialog, [&] { show(slider->value() * TimeStep); });
    QObject::connect(time, &NumberEdit::valueEdited, &dialog, show);

    auto *row = new QHBoxLayout;
    for (const int step : {-1, 1}) {
        auto *arrow = new QToolButton;
        arrow->setIcon(Pictures::icon(step < 0 ? u"arrow/left"_s : u"arrow/right"_s));
        arrow->setAutoRepeat(true);
        arrow->setFocusPolicy(Qt::NoFocus); // the slider takes the arrow keys
        QObject::connect(arrow, &QToolButton::clicked, &dialog,
                         [&, step] { show((slider->value() + step) * TimeStep); });
        row->addWidget(arrow);
    }
    row->insertWidget(1, slider, 1);
    auto *buttons = new QDialogButtonBox;
    QPushButton *set = buttons->addButton(u"設定"_s, QDialogButtonBox::AcceptRole);
    QPushButton *release = buttons->addButton(u"解除"_s, QDialogButtonBox::DestructiveRole);
    release->setEnabled(isPosed(part));
    QObject::connect(buttons, &QDialogButtonBox::clicked, &dialog, [&](QAbstractButton *button) {
        if (button == set && !checkNumbers(&dialog))
            return;
        ActionView::ShowActionAtTime(part, button == set ? time->value() : 0);
        dialog.accept();
    });

    auto *form = new QFormLayout(&dialog);
    form->setSizeConstraint(QLayout::SetFixedSize);
    form->addRow(new QLabel(u"開始時間：%1 秒　～　終了時間：%2 秒"_s.arg(numberText(first, 2), numberText(last, 2))));
    form->addRow(row);
    form->addRow(u"表示時間："_s, time);
    form->addRow(buttons);
    set->setDefault(true);
    placeBesidePerspective(dialog);
    return dialog.exec() == QDialog::Accepted;
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    actions.on("ViewActionMenu", [] { ActionViewForm::Execute(EditSelection.SelectedParts); });
    QObject::connect(&events(), &ProgramEvents::documentReplaced, &window,
                     [] { ActionView::SwitchActionView(true, 0, true); });
});

} // namespace

bool ActionViewForm::Execute(int part)
{
    const int model = part > 0 ? Qmi_GetPartsModelIndex(part) : -1;
    if (model < 0)
        return false;
    if (!Qmi_CheckAction(model)) {
        QMessageBox::information(MainWindow::instance(), ProductTitle,
                                 u"動作が定義されていません。まず「動作設定」でパーツに動作を定義してください。"_s);
        return false;
    }
    const int keys = Qmi_GetActionNum(model);
    if (keys < 2)
        return false;
    UndoRecord record(QME_UNDO_ACTION_VIEW, u"動作途中表示設定"_s, u"ActionViewForm.Execute"_s);
    const double first = keyTime(model, 0);
    const bool taken = askForMoment(part, first, std::max(first, keyTime(model, keys - 1)));
    taken ? record.keep() : record.cancel();
    RX_MAIN::RedrawAllPanes();
    return taken;
}

void ActionView::SwitchActionView(bool on, int part, bool alsoGlobal)
{
    if (part < 0)
        return;
    if (alsoGlobal)
        SetActionViewEnabled(on);
    Qmi_SwitchActionView(part, on);
}

void ActionView::SetActionViewEnabled(bool on) { Qmi_SetExtEnv(ItemMidMotionDisplay, on); }

void ActionView::ShowActionAtTime(int part, double seconds)
{
    Qmi_SetActionViewTime(part, seconds);
    Qmi_SetEnableActionView(part, seconds > 0);
    Qmi_SwitchActionView(part, true); // the switch is in no step: left off, it would hide a pose that undo brings back
}

void ActionView::ApplyActionViewOffsets()
{
    std::vector<int> open;
    forEachPart(0, [&](int part, const glm::dmat4 &) {
        if (isPosed(part))
            open.push_back(part);
    });
    for (std::set<int> done; !open.empty();) {
        const int part = open.back();
        open.pop_back();
        if (!done.insert(part).second)
            continue;
        std::ranges::copy(Qmi_GetActionRoute(part), std::back_inserter(open)); // they are shown with it
        Qmi_StopAction(part);
        Qmi_SetEnableActionView(part, false);
        MotionKey key;
        Placement own;
        if (Qmi_GetActionOffsetByTime(Qmi_GetPartsModelIndex(part), poseTime(part), key) < 0)
            continue;
        Qmi_GetPartsOffset(part, own);
        Qmi_SetPartsOffset(part, inMotion(own, key, Qmi_GetParentPartsIndex(part)));
    }
}

int ActionView::PickActionParts(int pane, QPointF pixel)
{
    const auto hit = touchedAt(pane, pixel);
    return hit && Qmi_CheckAction(hit->model) && Qmi_GetActionNum(hit->model) > 1 ? hit->part : -1;
}
