/*
 * Builds the settings page for the game controller: a live readout, a switch for the user's own
 * calibration, and number fields for axes and buttons. Each field loads its value from the
 * "Joystick" settings and registers a callback that stores it. The switch governs whether the
 * fields can be edited. Mai_InitJoystick is registered after the fields' callbacks.
 */
#include "main/commands/joystickpage.h"

#include "controls/numberedit.h"
#include "engine/motion.h"
#include "main/commands/settingspage.h"
#include "main/foundation/settings.h"
#include "main/walk/controller.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;
using namespace Walk;

namespace
{

/// Tells what the controller does, so that the user finds the numbers of its buttons. It asks only while it is seen.
class ControllerState : public QLabel
{
public:
    ControllerState() { m_timer.callOnTimeout(this, &ControllerState::read); }

protected:
    void showEvent(QShowEvent *) override
    {
        // Reads at once, so that no old text stands there for the first tenth of a second until
        // the timer fires.
        read();
        m_timer.start(100);
    }
    void hideEvent(QHideEvent *) override { m_timer.stop(); }

private:
    void read()
    {
        JoystickState stick;
        // A negative answer means that no state could be had, and the text says so instead of
        // showing numbers.
        if (Qmi_GetJoystickPos(stick) < 0)
            return setText(u"ジョイスティックが接続されていません。"_s);
        // X and Y are shown as hundredths, so 0.25 gives 25%. The speed is shifted by a half: -0.5
        // gives 0%, 0 gives 50% and 0.5 gives 100%. Button 0 stands for none.
        setText(u"X: %1%　Y: %2%　速度: %3%　押されているボタン: %4"_s.arg(qRound(stick.x * 100))
                    .arg(qRound(stick.y * 100))
                    .arg(qRound((stick.z + 0.5) * 100))
                    .arg(stick.button ? QString::number(stick.button) : u"なし"_s));
    }

    QTimer m_timer;
};

NumberEdit *field(SettingsPage &page, const JoystickSetting &setting, int least, int most)
{
    auto *edit = new NumberEdit;
    edit->setObjectName(setting.name);
    edit->setRange(least, most);
    edit->setValue(storedNumber("Joystick", setting.name).value_or(setting.standard));
    page.whenStored([edit, setting] {
        // A field that is disabled at this moment, by itself or through a parent widget, isn't
        // stored, so the earlier value stays in the settings.
        if (edit->isEnabled())
            setSetting("Joystick", setting.name, qRound(edit->value()));
    });
    return edit;
}

QWidget *axes(SettingsPage &page)
{
    const QString columns[] = {u"X（左右）"_s, u"Y（前後）"_s, u"Z（速度）"_s};
    const QString rows[] = {u"最小"_s, u"最大"_s, u"中心"_s, u"遊び"_s};
    auto *box = new QWidget;
    auto *grid = new QGridLayout(box);
    grid->setContentsMargins({});
    for (int row = 0; row < 4; ++row) {
        grid->addWidget(new QLabel(rows[row]), row + 1, 0);
        for (int axis = 0; axis < 3; ++axis) {
            if (row == 0)
                grid->addWidget(new QLabel(columns[axis]), 0, axis + 1);
            // The captions above must keep the order of JoystickAxes: rows by kind of value,
            // columns by axis. Row 0 and column 0 of the grid hold the captions, hence the + 1.
            grid->addWidget(field(page, JoystickAxes[row][axis], -65535, 65535), row + 1, axis + 1);
        }
    }
    grid->addWidget(new QLabel(u"速度の軸の番号（0：標準）"_s), 5, 0, 1, 3, Qt::AlignRight);
    // Column 3 puts the field under the speed axis; its caption spans the three columns before.
    grid->addWidget(field(page, JoystickThrottle, 0, 32), 5, 3);
    return box;
}

QWidget *buttons(SettingsPage &page)
{
    const QString captions[] = {u"左を向く"_s, u"右を向く"_s, u"下を見る"_s, u"上を見る"_s};
    auto *box = new QWidget;
    auto *grid = new QGridLayout(box);
    grid->setContentsMargins({});
    for (int i = 0; i < 4; ++i) {
        // Two pairs of caption and field per row: button 3 gets row 1, with its caption in column
        // 2 and its field in column 3.
        grid->addWidget(new QLabel(captions[i]), i / 2, i % 2 * 2);
        grid->addWidget(field(page, JoystickButtons[i], 0, 128), i / 2, i % 2 * 2 + 1);
    }
    return box;
}

} // namespace

void joystickPage(SettingsPage &page, MainWindow &)
{
    page.group(u"ジョイスティック"_s);
    // The readout has nothing to store, hence the empty function.
    page.row({}, new ControllerState, [] {});
    auto *own = new QCheckBox(u"下の設定で調整する(&C)"_s);
    own->setObjectName("Calibrate");
    // Only "Yes" in just this spelling, blanks around it aside, switches the calibration on.
    own->setChecked(Settings::Calibrate.value().trimmed() == u"Yes");
    page.row({}, own, [own] { Settings::Calibrate.set(own->isChecked() ? u"Yes"_s : u"No"_s); });

    QWidget *ranges = axes(page), *numbers = buttons(page);
    page.group(u"軸の範囲"_s);
    page.row({}, ranges, [] {});
    page.group(u"ボタンの番号"_s);
    page.row({}, numbers, [] {});
    page.dependOn(own, {ranges, numbers});
    page.whenStored(Mai_InitJoystick);
}
