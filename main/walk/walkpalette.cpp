// The palette's page during a walk: method, its four values, the pad or a memo of the keys, and the player of paths.
// It keeps no state of its own: every control calls the area's functions, and `refresh` shows what they give.

#include "controls/numberedit.h"
#include "controls/pictures.h"
#include "main/core/palettepages.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/walk/clicks.h"
#include "main/walk/linepath.h"
#include "main/walk/paths.h"
#include "main/walk/playback.h"
#include "main/walk/walkevents.h"
#include "main/walk/walking.h"
#include "main/walk/walkpad.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace Walk
{
namespace
{

// The slider has the same number of steps for a path of any length; with 50 seconds one step is
// 0.05 seconds.
constexpr int PositionSteps = 1000;

/// The keys stay with the walker.
QToolButton *button(const QString &name, const QString &picture, const QString &tip, int size = 22)
{
    // Made without a parent; it gets one when the caller puts it into a layout that belongs to a
    // widget.
    auto *button = new QToolButton;
    button->setObjectName(name);
    button->setIcon(Pictures::icon(picture, tip));
    button->setIconSize({size, size});
    button->setToolTip(tip);
    button->setAutoRaise(true);
    button->setFocusPolicy(Qt::NoFocus);
    return button;
}

/// A press beside the thumb brings it there, as in other players.
class PositionSlider : public QSlider
{
public:
    PositionSlider() : QSlider(Qt::Horizontal) {}

protected:
    void mousePressEvent(QMouseEvent *event) override
    {
        QStyleOptionSlider option;
        initStyleOption(&option);
        const QRect thumb = style()->subControlRect(QStyle::CC_Slider, &option, QStyle::SC_SliderHandle, this);
        // The value is set before the base class sees the press, so that it finds the thumb under
        // the pointer and a drag can follow at once. Half a thumb is taken off to bring its middle
        // there: with a thumb of 10 in a width of 110, a press at x = 55 is 50 of 100, step 500.
        if (event->button() == Qt::LeftButton && !thumb.contains(event->pos()))
            setValue(QStyle::sliderValueFromPosition(minimum(), maximum(), event->pos().x() - thumb.width() / 2,
                                                     width() - thumb.width()));
        QSlider::mousePressEvent(event);
    }
};

QGridLayout *tightGrid(QWidget *of)
{
    // The grid installs itself as the layout of `of`, which must not have one yet.
    auto *grid = new QGridLayout(of);
    grid->setContentsMargins({});
    grid->setSpacing(2);
    return grid;
}

QString memoText()
{
    // Indexed by the number of `operation()`, so the order must follow that enumeration, and a
    // further operation needs a further text here. The last line, on drags and keys, is common to
    // them.
    static const QString clicks[] = {
        u"左クリック：そこへ進む・ドアの開閉\n右クリック：そちらを見る"_s,
        u"クリック：ドアの開閉\nダブルクリック：そこへ進む"_s,
        u"ダブルクリック：ドアの開閉"_s,
    };
    return clicks[int(operation())] + u"\nドラッグ：歩く　右ドラッグ：見回す\n↑↓：前後　←→：左右　4・6：回転"_s;
}

// The constructor builds the controls once. On the way, the builders put functions into `m_shows`
// that bring their controls in line with the walk, and `refresh` runs them. These hold plain
// pointers to widgets, which therefore have to stay as long as the page does.
class WalkPalette : public PalettePage
{
public:
    explicit WalkPalette(MainWindow &window) : m_window(window)
    {
        m_content = new QWidget;
        auto *row = new QHBoxLayout(m_content);
        row->setContentsMargins(8, 4, 8, 6);
        row->setSpacing(8);
        row->addWidget(methods(), 0, Qt::AlignVCenter);
        row->addWidget(line());
        // With a stretch of 3 against the 1 at the end, the player gets the larger share of spare
        // width, until it reaches its maximum.
        row->addWidget(player(), 3, Qt::AlignVCenter);
        row->addWidget(line());
        row->addWidget(valueColumn(EyeHeight, u"目線の高さ"_s, u"cm"_s));
        row->addWidget(valueColumn(ClimbableHeight, u"登れる高さ"_s, u"cm"_s));
        row->addWidget(valueColumn(Pitch, u"上下の向き"_s, u"°"_s));
        row->addWidget(valueColumn(FieldOfView, u"画角"_s, u"°"_s));
        row->addWidget(line());
        row->addWidget(padOrMemo(), 0, Qt::AlignVCenter);
        row->addStretch(1);

        auto *area = new QScrollArea; // for a narrow window
        area->setWidget(m_content);
        area->setWidgetResizable(true);
        area->setFrameShape(QFrame::NoFrame);
        area->setFocusPolicy(Qt::NoFocus);
        area->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        // Has to follow `setWidget`, which switches the filling on. Without these two lines the
        // content would paint a background of its own over that of the palette.
        m_content->setAutoFillBackground(false);
        area->viewport()->setAutoFillBackground(false);
        tightGrid(this)->addWidget(area);

        // These signals may also come when there is no walk; `refresh` then returns at once. A
        // change of the list of paths goes through `fillPaths`, which ends in `refresh` itself.
        connect(&walkEvents(), &WalkEvents::changed, this, &WalkPalette::refresh);
        connect(&walkEvents(), &WalkEvents::pathsChanged, this, &WalkPalette::fillPaths);
        connect(&events(), &ProgramEvents::viewChanged, this, &WalkPalette::refresh);
        connect(&events(), &ProgramEvents::modeChanged, this, &WalkPalette::refresh);
    }

    void start() override
    {
        if (g_WalkPlaying)
            stopPlayback();
    }
    void enter() override
    {
        // The memo depends on `operation()` and is therefore written anew at each entry.
        // `fillPaths` stands last because its `refresh` brings the remaining controls up to date.
        pageEntered();
        m_memo->setText(memoText());
        fillPaths();
    }
    // Whatever the way the page is left, the walk ends with it.
    void leave() override { ExitWalkThrough_Click(); }

private:
    static QFrame *line()
    {
        auto *frame = new QFrame;
        frame->setFrameShape(QFrame::VLine);
        frame->setForegroundRole(QPalette::Mid);
        return frame;
    }

    void refresh()
    {
        if (!isWalking())
            return;
        // During a dialog that has taken the main mode, or while a path is drawn, the page is
        // greyed but goes on showing the present values.
        m_content->setEnabled(g_MainMode == ModeWalkThrough && !Viw_LinePath::isDrawing());
        for (const auto &show : m_shows)
            show();
    }

    /// A button whose mark shows the state, whatever a click would make of it.
    void bind(QAbstractButton *button, std::function<void()> click, std::function<bool()> marked)
    {
        // A checkable button flips its own mark when clicked. The `refresh` after `click` sets it
        // back to what `marked` tells, for example when the method already chosen is clicked
        // again. `setChecked` does not emit `clicked`, so showing the mark never runs the action.
        button->setCheckable(true);
        connect(button, &QAbstractButton::clicked, this, [this, click] {
            click();
            refresh();
        });
        m_shows.push_back([=] { button->setChecked(marked()); });
    }

    QWidget *methods()
    {
        static const std::tuple<Method, QString, QString> table[] = {
            {Method::Adult, u"walk/walk"_s, u"ウォークスルー"_s},
            {Method::Child, u"walk/child"_s, u"ウォークスルー子供"_s},
            {Method::BarrierFree, u"walk/wheelchair"_s, u"バリアフリー"_s},
            {Method::BirdView, u"walk/bird"_s, u"バードビュー"_s},
            {Method::Fly, u"walk/fly"_s, u"フライスルー"_s},
            {Method::Custom, u"walk/custom"_s, u"カスタム"_s},
        };
        auto *box = new QWidget;
        QGridLayout *grid = tightGrid(box);
        for (const auto &[which, picture, name] : table) {
            QToolButton *choice = button(u"MethodCombo(%1)"_s.arg(int(which)), picture, name, 26);
            // `which = which` copies the loop's value into the function, which is called long
            // after the loop has ended.
            bind(
                choice, [which = which] { SetWalkThroughHeight(which); },
                [which = which] { return method() == which; });
            // The count is read before the button is added: the fourth finds 3 and goes to row 1,
            // column 0. Six methods fill rows 0 and 1, and the check box takes row 2; a seventh
            // would run into it.
            grid->addWidget(choice, grid->count() / 3, grid->count() % 3);
        }
        auto *walls = new QCheckBox(u"壁を通り抜ける"_s);
        walls->setObjectName("PollingChk");
        walls->setFocusPolicy(Qt::NoFocus);
        bind(walls, [] { setPassesWalls(!passesWalls()); }, passesWalls);
        // `bind` looks after the mark alone, so the enabling during playback needs a function of
        // its own.
        m_shows.push_back([walls] { walls->setEnabled(!g_WalkPlaying); });
        grid->addWidget(walls, 2, 0, 1, 3);
        return box;
    }

    QWidget *valueColumn(Value which, const QString &caption, const QString &unit)
    {
        auto *box = new QWidget;
        auto *slider = new QSlider(Qt::Vertical);
        slider->setObjectName(u"WalkSlider(%1)"_s.arg(which));
        slider->setFocusPolicy(Qt::NoFocus);
        slider->setMinimumHeight(50);
        // Reached by the user's hand on the slider; the function in `m_shows` below blocks this
        // signal while it sets range and value.
        connect(slider, &QSlider::valueChanged, this, [which](int value) { setValue(which, value, Change::AtOnce); });

        auto *entry = new QLineEdit;
        entry->setObjectName(u"WalkSliderText(%1)"_s.arg(which));
        entry->setAccessibleName(caption);
        entry->setAlignment(Qt::AlignRight);
        entry->setFocusPolicy(Qt::ClickFocus);
        entry->setFixedWidth(entry->fontMetrics().horizontalAdvance(u"9999"_s) + 14);
        connect(entry, &QLineEdit::editingFinished, this, [this, entry, which] {
            // `editingFinished` also comes when the field merely loses the focus, and `isModified`
            // tells whether something was typed. The flag is cleared before `setValue`, since the
            // display leaves a modified field alone and would not write the resulting value into
            // it.
            const bool typed = entry->isModified();
            entry->setModified(false);
            if (typed && isWalking())
                setValue(which, checkedNumber(entry->text(), 0, -1e9, 1e9).value, Change::Gliding);
            // After Enter the field still has the focus, and keys do not walk from a field, so it
            // goes back to the pane. If the focus has already moved on, it is left where it went.
            if (entry->hasFocus())
                m_window.panes().focusPane();
        });

        QGridLayout *grid = tightGrid(box);
        grid->addWidget(new QLabel(caption), 0, 0, 1, 3, Qt::AlignHCenter);
        grid->addWidget(slider, 1, 0, 3, 1);
        grid->addWidget(entry, 2, 1);
        grid->addWidget(new QLabel(unit), 2, 2);
        for (const int direction : {1, -1}) {
            // Two numbers for each value: one with the number 1 has button 2 for up and button 3
            // for down.
            QToolButton *step =
                button(u"WalkPaletteBtn(%1)"_s.arg(2 * which + (direction < 0)),
                       direction > 0 ? u"arrow/up"_s : u"arrow/down"_s, direction > 0 ? u"増やす"_s : u"減らす"_s, 12);
            step->setAutoRepeat(true);
            // Held down, the button for the climbable height repeats four times a second, the
            // others twenty times.
            step->setAutoRepeatInterval(which == ClimbableHeight ? 250 : 50);
            step->setFixedWidth(entry->width());
            connect(step, &QToolButton::clicked, this,
                    [=] { setValue(which, steppedValue(which, direction), Change::AtOnce); });
            // Up goes to row 1 and down to row 3, around the field in row 2 and beside the slider,
            // which spans all three.
            grid->addWidget(step, 2 - direction, 1);
        }
        m_shows.push_back([=] {
            // The bounds keep the number within what an `int` can hold before it is rounded.
            const int now = qRound(qBound(-1e9, value(which), 1e9)); // a flying eye may be anywhere
            // Without this, merely showing a value would change it. Were the range to end at 300
            // with the eye at 5000, the slider would stop at 300 and send that to `setValue`; so
            // it only stands at its end, while the field shows 5000.
            const QSignalBlocker quiet(slider);
            slider->setRange(sliderRange(which).first, sliderRange(which).second);
            // A thumb under the user's hand and a half typed number are not overwritten. An equal
            // text is not set again either, because `setText` would move the cursor and drop the
            // selection.
            if (!slider->isSliderDown())
                slider->setValue(now);
            if (!entry->isModified() && entry->text() != QString::number(now))
                entry->setText(QString::number(now));
            // The climbable height matters to methods that walk on floors, and is locked during
            // playback.
            box->setEnabled(which != ClimbableHeight || (walksOnFloors() && !g_WalkPlaying));
        });
        return box;
    }

    QWidget *padOrMemo()
    {
        auto *box = new QWidget;
        auto *pad = new WalkPad;
        pad->setObjectName("WalkJoyBtn");
        auto *stack = new QStackedWidget; // as wide with either, so that nothing beside it moves
        stack->addWidget(m_memo);
        stack->addWidget(pad);
        QToolButton *swap = button(u"WalkSubPalSelect"_s, u"walk/pad"_s, {}, 18);
        const auto showPad = [=](bool shown) {
            // The flag serves as the index, so the memo has to be added to the stack first and the
            // pad second. Going back to the memo hides the pad, which then lets go of a held
            // action. Icon and tip name the page a click would lead to.
            stack->setCurrentIndex(shown);
            swap->setIcon(Pictures::icon(shown ? u"walk/memo"_s : u"walk/pad"_s));
            swap->setToolTip(shown ? u"操作方法メモに切り替える"_s : u"コントロールパッドに切り替える"_s);
        };
        connect(swap, &QToolButton::clicked, this, [=] { showPad(stack->currentWidget() != pad); });
        QGridLayout *grid = tightGrid(box);
        grid->addWidget(swap, 0, 0, Qt::AlignTop);
        grid->addWidget(stack, 0, 1);
        // Sets the tip as well, which the button was made without.
        showPad(false);
        return box;
    }

    QToolButton *windButton(Winding direction, QToolButton *button)
    {
        // Winding lasts as long as the button is down, hence `pressed` and `released`. `bind`
        // still gets an empty click, because its `refresh` undoes the mark that the button has
        // given itself.
        connect(button, &QToolButton::pressed, this, [direction] { pressWind(direction); });
        connect(button, &QToolButton::released, this, [direction] { releaseWind(direction); });
        bind(button, [] {}, [direction] { return winding() == direction; });
        return button;
    }

    QWidget *player()
    {
        // The functions below capture this by reference. That holds beyond the end of this method,
        // as it refers to the object the window returned and not to a local one.
        Actions &actions = m_window.actions();
        m_paths->setObjectName("WalkNameCombo");
        m_paths->setToolTip(u"再生する軌跡"_s);
        m_paths->setFocusPolicy(Qt::NoFocus);
        // Long names of paths do not widen the box.
        m_paths->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        // `activated` comes from the user's choice alone, so clearing and filling the list in
        // `fillPaths` does not choose a path.
        connect(m_paths, &QComboBox::activated, this,
                [this](int row) { SetPlayWalkIndex(m_paths->itemData(row).toInt()); });
        auto *choice = new QHBoxLayout;
        choice->addWidget(m_paths, 1);
        for (const int step : {-1, 1}) {
            QToolButton *next =
                button(u"WalkNameComboSw(%1)"_s.arg(step > 0), step < 0 ? u"arrow/up"_s : u"arrow/down"_s,
                       step < 0 ? u"前の軌跡"_s : u"次の軌跡"_s, 12);
            // Beyond either end of the list the data is invalid, and the button is disabled by
            // that: from the first row, -1 asks for row -1.
            const auto lead = [this, step] { return m_paths->itemData(m_paths->currentIndex() + step); };
            connect(next, &QToolButton::clicked, this, [lead] { SetPlayWalkIndex(lead().toInt()); });
            m_shows.push_back([=] { next->setEnabled(!g_WalkRecording && !g_WalkPlaying && lead().isValid()); });
            choice->addWidget(next);
        }

        QToolButton *record = button(u"RecCmd"_s, u"walk/record"_s, u"記録開始"_s);
        QToolButton *rewind = windButton(Rewind, button(u"RewCmd"_s, u"walk/rewind"_s, u"巻き戻し"_s));
        QToolButton *play = button(u"PlayCmd"_s, u"walk/play"_s, u"再生"_s);
        QToolButton *forward = windButton(FastForward, button(u"CueCmd"_s, u"walk/forward"_s, u"早送り"_s));
        QToolButton *stop = button(u"StopCmd"_s, u"walk/stop"_s, u"停止"_s);
        QToolButton *repeat = button(u"RepeatImage"_s, u"walk/repeat"_s, u"繰り返し再生"_s);
        QToolButton *video = button(u"AVCmd"_s, u"walk/video"_s, u"動画ファイル出力"_s);
        // One button for both ways: during a recording it runs the command that ends it.
        bind(
            record, [&actions] { actions.run(g_WalkRecording ? "StopRegister" : "RegisterWalkThrough"); },
            [] { return g_WalkRecording; });
        // The mark follows `g_WalkPlaying`, but the icon, set further below, follows
        // `isRunning()`.
        bind(play, playOrPause, [] { return g_WalkPlaying; });
        bind(repeat, [] { setRepeat(!repeats()); }, repeats);
        connect(stop, &QToolButton::clicked, this, stopPlayback);
        connect(video, &QToolButton::clicked, this, [&actions] { actions.run("AVIOutputMenu"); });
        auto *buttons = new QHBoxLayout;
        buttons->setSpacing(0);
        for (QToolButton *each : {record, rewind, play, forward, stop, repeat, video})
            buttons->addWidget(each);

        auto *position = new PositionSlider;
        auto *time = new QLabel;
        position->setObjectName("WalkPlaySlider");
        position->setFocusPolicy(Qt::NoFocus);
        position->setRange(0, PositionSteps);
        time->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        time->setFixedWidth(time->fontMetrics().horizontalAdvance(u"00:00 / 00:00"_s));
        // Between press and release the position is held, while `valueChanged` seeks with each
        // step of the thumb.
        connect(position, &QSlider::sliderPressed, this, [] { holdPosition(true); });
        connect(position, &QSlider::sliderReleased, this, [] { holdPosition(false); });
        // Step 250 of a path of 40 seconds seeks to second 10.
        connect(position, &QSlider::valueChanged, this,
                [](int step) { seekPath(pathTime(currentPath()) * step / PositionSteps); });
        auto *progress = new QHBoxLayout;
        progress->addWidget(position, 1);
        progress->addWidget(time);

        // `ran` remembers between calls which icon the play button has, and begins as false to
        // match the one it was made with. Icon and tip are thus replaced when `isRunning()`
        // changes and not at each refresh.
        m_shows.push_back([=, this, &actions, ran = false]() mutable {
            const double total = pathTime(currentPath());
            for (QWidget *each : std::initializer_list<QWidget *>{rewind, play, forward, position})
                each->setEnabled(currentPath() >= 0 && !g_WalkRecording);
            m_paths->setEnabled(currentPath() >= 0 && !g_WalkRecording && !g_WalkPlaying);
            record->setEnabled(!g_WalkPlaying);
            stop->setEnabled(g_WalkPlaying || g_WalkRecording);
            video->setEnabled(actions["AVIOutputMenu"]->isEnabled());
            if (std::exchange(ran, isRunning()) != isRunning()) {
                play->setIcon(Pictures::icon(ran ? u"walk/pause"_s : u"walk/play"_s));
                play->setToolTip(ran ? u"一時停止"_s : u"再生"_s);
            }
            // Showing the position must not seek. At 10.03 of 40 seconds the slider gets step 250,
            // which would throw the playback back to 10.00.
            const QSignalBlocker quiet(position);
            if (!position->isSliderDown())
                position->setValue(total > 0 ? int(playPosition() / total * PositionSteps) : 0);
            // Rounds to whole seconds: 75.4 becomes 1:15.
            const auto clock = [](double seconds) { return QTime(0, 0).addSecs(qRound(seconds)).toString(u"m:ss"); };
            time->setText(clock(playPosition()) + u" / "_s + clock(total));
        });

        auto *box = new QWidget;
        box->setMaximumWidth(300);
        QGridLayout *grid = tightGrid(box);
        // The count grows with each row added, so the three lie in rows 0, 1 and 2. Here the rows'
        // widgets also get `box` as their parent.
        for (QHBoxLayout *row : {choice, buttons, progress})
            grid->addLayout(row, grid->count(), 0);
        return box;
    }

    void fillPaths()
    {
        m_paths->clear();
        // Each row carries the path's own index, which need not be the row's number. `findData`
        // gives -1 when the current path is not in the list, and the box then shows no choice.
        for (const ViewName &path : paths())
            m_paths->addItem(path.name, path.index);
        m_paths->setCurrentIndex(m_paths->findData(currentPath()));
        // The buttons for the previous and next path depend on the rows just filled.
        refresh();
    }

    MainWindow &m_window;
    QWidget *m_content = nullptr;
    // This and the memo exist before the constructor's body runs, as the builders called there put
    // them into their layouts.
    QComboBox *m_paths = new QComboBox;
    QLabel *m_memo = new QLabel;
    // Filled by the builders and run by `refresh` in the order of adding.
    std::vector<std::function<void()>> m_shows;
};

// Nothing refers to this again; its construction is what ties `WalkPalette` to the palette's walk.
const AreaPalettePage page(PaletteKind::Walk, makePage<WalkPalette>);

} // namespace
} // namespace Walk
