// The pages that lead to the full screen: monitor, stereo, and how it is worked.

#include "controls/fieldset.h"
#include "controls/pictures.h"
#include "controls/slider.h"
#include "main/core/placement.h"
#include "main/foundation/product.h"
#include "main/mainwindow/mainwindow.h"
#include "main/output/fullscreen.h"
#include "main/output/viewpicture.h"
#include "main/walk/paths.h"
#include "main/walk/playback.h"
#include "main/walk/rotation.h"
#include "platform/usersettings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
// The settings of all three pages are stored under this one key, which the stereo sliders get as
// well.
constexpr const char *Key = "FullScreenSettings";
// The pages end with these values as dialog results. Cancel has to stay 0: Esc and the window's
// close button end a QDialog with Rejected, which is 0, and so count as cancelling.
enum Answer { Cancel = 0, Next = 1, Back = 2 };

// A step of the sequence, filled from top to bottom. Its user calls add and addNotes first,
// addButtons last, and then casts the result of exec() to Answer.
class Page : public QDialog
{
public:
    Page(QWidget *owner, const QString &heading) : QDialog(owner), m_column(new QVBoxLayout(this))
    {
        setWindowTitle(u"フルスクリーン表示／３Ｄテレビ出力"_s);
        m_column->setSpacing(10);
        add(new QLabel(u"<h3>%1</h3>"_s.arg(heading)));
    }
    void add(QWidget *widget) { m_column->addWidget(widget); }
    void addNotes(const QString &title, const QString &text)
    {
        auto *notes = new QVBoxLayout;
        notes->addWidget(new QLabel(text));
        add(framed(title, notes));
    }
    /// The last step of building.
    void addButtons(bool back, const QString &next)
    {
        auto *row = new QHBoxLayout;
        row->addStretch(1);
        for (const auto &[caption, answer] : {std::pair{u"<< 戻る"_s, Back}, {next, Next}, {u"キャンセル"_s, Cancel}}) {
            // The first step has nothing to go back to, so it gets no such button.
            if (answer == Back && !back)
                continue;
            auto *button = new QPushButton(caption, this);
            connect(button, &QPushButton::clicked, this, [this, answer = answer] { done(answer); });
            // Without this, a button that gets the focus would become the default one, and Enter
            // would no longer stand for Next.
            button->setAutoDefault(false);
            button->setDefault(answer == Next);
            row->addWidget(button);
            if (answer == Next)
                button->setFocus();
        }
        // The spare height goes in here, above the buttons, so that they stay at the lower edge on
        // short pages.
        m_column->addStretch(1);
        m_column->addLayout(row);
        // The size hint covers only what is in the column by now, which is why the buttons come
        // last. The minimum keeps short pages at one common size.
        resize(sizeHint().expandedTo({635, 460}));
    }

private:
    QVBoxLayout *m_column;
};

// What the user has chosen so far. RunFullScreen owns it and hands it to each page, so the choices
// survive going back. The screen is a guarded pointer that turns null when the monitor is
// unplugged, and has to be tested before each use.
struct Choices {
    QPointer<QScreen> screen;
    FullScreenOrder order;
    int PathIndex = 0;
};

// Fills in the monitor, the stereo mode and the operation. It returns Next only with an existing
// screen; until then the choices are not stored in the settings either.
Answer DisplaySelectForm(QWidget *owner, Choices &choices)
{
    Page page(owner, u"出力先と操作の選択"_s);
    page.add(new QLabel(
        u"３Ｄパースを画面いっぱいにフルスクリーンで表示できます。\n"
        "接続されているモニタ／ＴＶが、左右分割方式(サイドバイサイド方式)の３Ｄ表示に対応している場合、３Ｄモードにて\n"
        "迫力あるパースをお楽しみいただけます。　※３Ｄモード時のモニタ接続には、HDMIケーブルをご利用ください。"_s));
    auto *monitors = new QComboBox;
    // Runs once now and again whenever a monitor comes or goes while the page is open. The entries
    // follow the order of QGuiApplication::screens(), because the index of the chosen entry is
    // used to look up the screen later.
    const auto list = [monitors] {
        monitors->clear();
        for (const QScreen *screen : QGuiApplication::screens()) {
            // Qt gives the size in logical pixels. A monitor of 1280 × 720 at a ratio of 1.5 is
            // listed with its real 1920 × 1080.
            const QSize size = screen->size() * screen->devicePixelRatio();
            monitors->addItem(screen->name() + u" ( %1 × %2 )"_s.arg(size.width()).arg(size.height()));
        }
        const int stored = settingNumber(Key, "DisplayIndex", 0);
        // The stored index may come from a time with more monitors; one beyond the list falls back
        // to the first entry.
        monitors->setCurrentIndex(stored >= 0 && stored < monitors->count() ? stored : 0);
    };
    list();
    QObject::connect(qApp, &QGuiApplication::screenAdded, &page, list);
    QObject::connect(qApp, &QGuiApplication::screenRemoved, &page, list);
    auto *stereo = new QCheckBox(u"３Ｄモードで表示"_s);
    stereo->setChecked(settingNumber(Key, "SideBySide", 0) != 0);
    QGridLayout *target = fieldGrid();
    addRow(target, u"出力先モニタ"_s, monitors);
    target->addWidget(stereo, target->rowCount(), 1);
    target->addWidget(new QLabel(u"※選択したモニタに、フルスクリーンサイズでパース図が表示されます。\n"
                                 "　パース図以外の３Ｄ画面のウインドウは最小化されます。"_s),
                      target->rowCount(), 1);
    page.add(framed(u"フルスクリーン出力先"_s, target));

    auto *row = new QHBoxLayout;
    const auto operation = [row](const QString &picture, const QString &caption) {
        auto *button = new QToolButton;
        button->setIcon(Pictures::icon(picture));
        button->setIconSize({48, 48});
        button->setText(caption);
        button->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
        button->setCheckable(true);
        // Checking one of the two buttons releases the other, so the code below needs to ask only
        // the play button.
        button->setAutoExclusive(true);
        button->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        row->addWidget(button);
        return button;
    };
    QToolButton *look = operation(u"view/orbit"_s, u"視点を操作する"_s),
                *play = operation(u"walk/play"_s, u"軌跡を再生する"_s);
    page.add(framed(u"フルスクリーン表示時の操作"_s, row));
    (settingNumber(Key, "ControlMode", 0) == 1 ? play : look)->setChecked(true);
    page.addButtons(false, u"次へ >>"_s);

    // A missing screen brings the same page up again with its entries kept; any answer other than
    // Next leaves the loop as Cancel.
    while (page.exec() == Next) {
        // value() gives null instead of failing when the index is outside the list, for instance
        // -1 for an empty box.
        choices.screen = QGuiApplication::screens().value(monitors->currentIndex());
        if (!choices.screen) {
            QMessageBox::warning(owner, ProductTitle,
                                 u"フルスクリーン表示するディスプレイを一覧から選択してください。"_s);
            continue;
        }
        choices.order.Stereogram = stereo->isChecked() ? FullScreenOrder::SideBySide : FullScreenOrder::NoStereo;
        choices.order.Operation = play->isChecked() ? FullScreenOrder::PathPlayback : FullScreenOrder::ViewOperation;
        setSetting(Key, "DisplayIndex", monitors->currentIndex());
        setSetting(Key, "SideBySide", stereo->isChecked());
        setSetting(Key, "ControlMode", choices.order.Operation);
        return Next;
    }
    return Cancel;
}

// Sets the strength of the stereo effect. The sliders are stored and taken over whatever the
// answer is, so going back or cancelling does not lose them.
Answer DispModeSetting3D(QWidget *owner, Choices &choices)
{
    Page page(owner, u"３Ｄモードの設定"_s);
    page.add(new QLabel(
        u"パース図を左右に分割して表示します。\nモニター／ＴＶの３Ｄ表示を「サイドバイサイド」に切り替えてください。"_s));
    auto *sliders = new StereoSliders(u"３Ｄモード立体視設定"_s, Key, true);
    page.add(sliders);
    page.addNotes(u"３Ｄモードご利用に関する注意"_s, u"■ ３Ｄ立体視の見え方には、個人差があります。\n"
                                                     "　 また、まれに体調不良が引き起こされることがあります。\n"
                                                     "■ ３Ｄ映像が苦手な方、体調がすぐれない方、長時間ご利用の\n"
                                                     "　 方は、通常のフルスクリーン表示をご利用ください。\n"
                                                     "■ お子様のご利用には、保護者が十分にお気をつけください。"_s);
    page.addButtons(true, u"次へ >>"_s);
    const auto answer = Answer(page.exec());
    sliders->store();
    choices.order.strength = sliders->strength();
    return answer;
}

QWidget *viewGuide(bool stereo)
{
    constexpr const char16_t *lines[][3] = {
        {u"view/orbit", u"左ドラッグ、← → キー", u"建物のまわりを回る"},
        {u"view/eye", u"右ドラッグ", u"見回す"},
        {u"view/pan", u"中ボタンドラッグ", u"上下左右に移動する"},
        {u"view/zoom", u"ホイール、↑ ↓ キー", u"近づく・遠ざかる"},
        {u"view/fit", u"ダブルクリック", u"全体を表示する"},
        {u"view/full-screen", u"Ctrl + Shift + 矢印キー", u"視差（← →）と奥行（↑ ↓）を調節する"}};
    auto *grid = new QGridLayout;
    grid->setHorizontalSpacing(18);
    grid->setColumnStretch(2, 1);
    // The bool counts as 0 or 1: five rows for the ordinary picture, and the sixth, with the keys
    // for parallax and depth, only in stereo.
    for (int row = 0; row < 5 + stereo; ++row) {
        auto *picture = new QLabel;
        picture->setPixmap(Pictures::icon(QString::fromUtf16(lines[row][0])).pixmap(32));
        grid->addWidget(picture, row, 0);
        for (int column : {1, 2})
            grid->addWidget(new QLabel(QString::fromUtf16(lines[row][column])), row, column);
    }
    return framed(u"マウスとキーの操作"_s, grid);
}

/// Shows the full screen as often as the user asks for it.
Answer DispModeSettingDlg(Choices &choices)
{
    // One entry for each position of the speed slider, from 1 to 5; the preset position 3 plays at
    // 0.5.
    constexpr double Speeds[] = {0.1, 0.2, 0.5, 1.0, 1.5};
    FullScreenOrder &order = choices.order;
    const bool playback = order.Operation == FullScreenOrder::PathPlayback;
    // The setting is a whole percentage, so 40 becomes a factor of 0.4.
    order.mouseViewFactor = settingNumber(Key, "MouseViewFact", 40) / 100.0;
    order.repeat = settingNumber(Key, "Repeat", 1) == 1;
    order.smoothnessFirst = settingNumber(Key, "GLOption", 1) == 1;
    if (playback)
        Walk::renewRoundPath();
    // This copy serves the page for as long as it is open. Entry i of the list box is paths[i], so
    // names has to keep the same order.
    const std::vector<ViewName> paths = Walk::paths();
    QStringList names;
    for (const ViewName &path : paths)
        names << path.name;

    FieldSet fields;
    // The page has no owner, since RunFullScreen has hidden the main window by now.
    Page page(nullptr, playback ? u"軌跡を再生する"_s : u"視点を操作する"_s);
    auto *speed = new SliderControl;
    speed->setRange(1, 5);
    speed->setPageStep(1);
    speed->setTicks(1);
    speed->setValue(settingNumber(Key, "PlaySpeed", 3));
    auto *speedRow = new QWidget;
    auto *row = new QHBoxLayout(speedRow);
    row->setContentsMargins({});
    row->addWidget(new QLabel(u"遅い"_s));
    row->addWidget(speed, 1);
    row->addWidget(new QLabel(u"速い"_s));
    QGridLayout *grid = fieldGrid();
    addRow(grid, u"軌跡選択  ："_s,
           fields.list(names, [&] { return choices.PathIndex; }, [&](int entry) { choices.PathIndex = entry; }));
    addRow(grid, u"再生速度  ："_s, speedRow);
    grid->addWidget(fields.check(u"繰り返し再生する"_s, order.repeat), grid->rowCount(), 1);
    QWidget *quality = fields.either(u"画質を優先して再生"_s, u"なめらかさを優先して再生"_s, order.smoothnessFirst);
    addRow(grid, u"オプション ："_s, quality);
    // Without shadows or shading by pixels there is nothing that a smooth playback could leave
    // out, so the choice would change nothing.
    quality->setEnabled(IsEffectsDrawing());
    QGroupBox *settings = framed(u"軌跡の再生設定"_s, grid);
    page.add(settings);
    // The group is built in both modes, as the speed slider is read after the page in either case.
    // It is hidden only after add() has given it a parent; showing it earlier would open it as a
    // window of its own.
    settings->setVisible(playback);
    fields.show();
    if (!playback)
        page.add(viewGuide(order.Stereogram != FullScreenOrder::NoStereo));
    else if (order.Stereogram != FullScreenOrder::NoStereo)
        page.addNotes(
            u"＜３Ｄモードで再生する軌跡について＞"_s,
            u"以下のような軌跡は、焦点の調節で目に負担がかかる\nため、3Dモードでの再生には適さないことがあります。\n"
            "・ 画面の移り変わりが速すぎるもの。\n・ 急に物体が飛び出してくるもの。\n"
            "・ 目の前に大きな物体が表示され続けるもの。"_s);
    page.add(new QLabel((playback ? u"クリックで一時停止・再開します。"_s : QString()) +
                        u"<b>Esc キー</b>でフルスクリーン表示を終了します。"_s));
    page.addButtons(true, u"フルスクリーン表示"_s);

    // After Esc in the full screen the page comes up again, ready for another start. The loop ends
    // with Back, Cancel or the loss of the monitor, and never returns Next.
    for (;;) {
        const auto answer = Answer(page.exec());
        setSetting(Key, "PlaySpeed", speed->value());
        setSetting(Key, "Repeat", order.repeat);
        setSetting(Key, "GLOption", order.smoothnessFirst);
        if (answer != Next)
            return answer;
        order.speed = Speeds[speed->value() - 1];
        // The cast turns a negative index into a huge number, so a single comparison catches it as
        // well as an empty list. Both give -1, no path.
        order.lead = size_t(choices.PathIndex) < paths.size() ? paths[choices.PathIndex].index : -1;
        if (choices.screen)
            showFullScreen(*choices.screen, order);
        // Tested anew, because the monitor may have gone while the page was open or during the
        // full screen itself, which returns in that case. RunFullScreen then starts over at the
        // monitor page.
        if (!choices.screen) {
            QMessageBox::warning(nullptr, ProductTitle,
                                 u"フルスクリーン表示するディスプレイを一覧から選択してください。"_s);
            return Back;
        }
    }
}

// Leads through the pages until one is cancelled. Running allocation, rotation and playback are
// ended first.
void RunFullScreen(MainWindow &window)
{
    prepareForOutput();
    PRT_ALOC::EndAllocation(); // its window shows handles
    Walk::stopRotation();
    Walk::Ply_ResetPlayState();
    Choices choices;
    enum { MonitorPage, StereoPage, DisplayPage };
    for (int page = MonitorPage;;) {
        Answer answer;
        if (page == DisplayPage) {
            // Taken before hiding, so that the main window returns to the same place and state
            // once the page is done.
            const QByteArray place = window.saveGeometry();
            window.hide();
            answer = DispModeSettingDlg(choices);
            window.restoreGeometry(place);
            window.show();
        } else {
            answer = page == MonitorPage ? DisplaySelectForm(&window, choices) : DispModeSetting3D(&window, choices);
        }
        if (answer == Cancel)
            return;
        // Without stereo the middle page is skipped in both directions: 0 goes to 2 and back to 0.
        // With stereo the steps are 0, 1, 2. The mode changes only on the monitor page, so the way
        // back matches the way there.
        const int pages = choices.order.Stereogram != FullScreenOrder::NoStereo ? 1 : 2;
        // The page number stays within 0 to 2, as the monitor page has no Back and the display
        // page never answers Next. A vanished monitor leads to the first page from anywhere.
        page = choices.screen ? page + (answer == Next ? pages : -pages) : int(MonitorPage);
    }
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    actions.on("FullScreenMenu", [&window] { RunFullScreen(window); });
});
} // namespace
