// Shows every control and every picture of the suite, to be looked at: ./run --gallery [picture file]

#include "controls/angledial.h"
#include "controls/checklist.h"
#include "controls/combo.h"
#include "controls/contextmenu.h"
#include "controls/foldertree.h"
#include "controls/lengths.h"
#include "controls/numberedit.h"
#include "controls/picturebutton.h"
#include "controls/pictures.h"
#include "controls/program.h"
#include "controls/scrollbar.h"
#include "controls/slider.h"
#include "controls/split.h"
#include "controls/tabstrip.h"
#include "controls/thumbnailgrid.h"
#include "controls/toolbar.h"

#include <QApplication>
#include <QBoxLayout>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QDir>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QMainWindow>
#include <QMenuBar>
#include <QPainter>
#include <QProgressBar>
#include <QPushButton>
#include <QRadioButton>
#include <QScrollArea>
#include <QSpinBox>
#include <QStatusBar>
#include <QTabWidget>
#include <QThread>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace
{

// One entry of a tool bar, kept as plain constant data; toolAction() turns it into an action at
// run time.
struct ToolItem {
    const char *picture; ///< empty: a gap, "|": a separator
    const char16_t *tip;
    bool checkable = false;
};

// The order here is the order in the bar. Gaps and separators carry an empty tip, since mainBar()
// makes no action for them.
const ToolItem mainItems[] = {
    {"htsl", u"選択", true},
    {"", u""},
    {"htud", u"元に戻す"},
    {"htrd", u"やり直し"},
    {"htdt", u"削除"},
    {"", u""},
    {"htop", u"開く"},
    {"htsv", u"上書き保存"},
    {"htpr", u"パース図印刷"},
    {"|", u""},
    {"htfv", u"家または選択パーツの全体を画面に表示"},
    {"htzi", u"拡大：クリックした部分を拡大", true},
    {"htzo", u"縮小：クリックした部分を縮小", true},
    {"|", u""},
    {"htgf", u"グリッド吸着", true},
    {"htgr", u"グリッド表示", true},
    {"|", u""},
    {"htps", u"パース図表示", true},
    {"ht2v", u"二面図表示", true},
    {"ht4v", u"四面図表示", true},
    {"|", u""},
    {"htfl", u"屋根・天井の状態設定"},
    {"htfw", u"壁表示"},
    {"htim", u"色覚・白内障シミュレーション"},
    {"|", u""},
    {"htvr", u"視点登録"},
};

// The owner deletes the action. The tip is also the action's text, which is what the menu shows
// when main() puts the same action there.
QAction *toolAction(QObject *owner, const ToolItem &item)
{
    const QString tip = QString::fromUtf16(item.tip);
    auto *action = new QAction(Pictures::icon(u"toolbar/"_s + QLatin1String(item.picture), tip), tip, owner);
    action->setCheckable(item.checkable);
    return action;
}

// Builds the bar from the table, then adds by hand what the table can't express: drop arrows, a
// list with a spin button, and a checked and a disabled state.
Bar3DKV3 *mainBar(QWidget *owner)
{
    auto *bar = new Bar3DKV3(u"メインツールバー"_s, owner);
    for (const ToolItem &item : mainItems) {
        if (!*item.picture)
            bar->AddSpace();
        else if (*item.picture == '|')
            bar->AddSeparator();
        else
            bar->AddButton(toolAction(owner, item));
        // The views compare the characters; comparing the bare pointers would only compare
        // addresses.
        if (QByteArrayView(item.picture) == "htfl" || QByteArrayView(item.picture) == "htfw") {
            const bool roof = QByteArrayView(item.picture) == "htfl";
            // Roofs and walls share three modes and differ in pictures and in the middle one: half
            // transparent for roofs, the nearer walls hidden for walls.
            const ToolItem modes[] = {{roof ? "htmfl" : "htmflw", u"すべて表示", true},
                                      {roof ? "htmnl" : "htmnlw", roof ? u"半透明" : u"手前の壁を非表示", true},
                                      {roof ? "hthtl" : "hthtlw", u"すべて非表示", true}};
            QList<QAction *> entries;
            for (const ToolItem &mode : modes)
                entries << toolAction(owner, mode);
            entries.first()->setChecked(true);
            // The arrow belongs to the button added just before, which is the last item at this
            // moment. Adding anything in between would hang it on the wrong one.
            bar->AddDropArrow(bar->ItemCount() - 1, entries);
        }
    }
    bar->ItemAction(0)->setChecked(true);
    bar->ItemAction(3)->setEnabled(false);
    const int list = bar->AddListBox(u"視点"_s);
    for (const auto &view : {u"現在の視点"_s, u"真上から"_s, u"正面から20°"_s})
        bar->AddListItem(list, view);
    bar->AddSpinButton(list, u"前後の視点"_s);
    bar->AddSeparator();
    // The first entry names its type so that the compiler can deduce the list's; the others may
    // then stay bare braces.
    for (const ToolItem &item :
         {ToolItem{"htms", u"メジャー", true}, {"htpp", u"プロパティ"}, {"htqa", u"サポート情報ページ"}})
        bar->AddButton(toolAction(owner, item));
    return bar;
}

// The box has no parent yet and gets one when the caller puts it into a layout. The widgets become
// children of the box through its layout.
QGroupBox *group(const QString &title, std::initializer_list<QWidget *> widgets, bool across = false)
{
    auto *box = new QGroupBox(title);
    auto *layout = new QBoxLayout(across ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom, box);
    for (QWidget *widget : widgets)
        layout->addWidget(widget);
    // The stretch takes up spare height, so that a short column stays at the top beside taller
    // groups.
    if (!across)
        layout->addStretch();
    return box;
}

// Puts the number fields next to a choice of unit, so that a change of unit can be watched in both
// length fields, the disabled one included.
QWidget *fields()
{
    auto *page = new QWidget;
    auto *form = new QFormLayout(page);
    auto *length = new LengthEdit;
    length->setRange(0, 30000);
    // Values are in millimetres whatever the unit: 3640 reads 364.00 in centimetres and 3.6400 in
    // metres.
    length->setValue(3640);
    auto *unit = new QComboBox;
    unit->addItems({u"ミリメートル"_s, u"センチメートル"_s, u"メートル"_s, u"インチ"_s});
    // The index is taken as the unit itself, so the entries above must keep the order of
    // LengthUnit, from 0 for millimetres to 3 for inches.
    QObject::connect(unit, &QComboBox::currentIndexChanged, unit, [](int index) { setLengthUnit(LengthUnit(index)); });
    auto *angle = new AngleEdit;
    angle->setValue(45);
    auto *off = new LengthEdit;
    off->setValue(910);
    off->setEnabled(false);
    auto *spin = new QSpinBox;
    spin->setValue(12);
    form->addRow(u"単位(&U)"_s, unit);
    form->addRow(u"幅(&W)"_s, length);
    form->addRow(u"回転(&R)"_s, angle);
    form->addRow(u"高さ"_s, off);
    form->addRow(u"分割数(&D)"_s, spin);
    form->addRow(u"名称(&N)"_s, new QLineEdit(u"リビング"_s));
    return page;
}

// Shows sliders with default settings, with ticks, with texts for values and disabled, and below
// them the dials in both forms used here.
QWidget *sliders()
{
    auto *page = new QWidget;
    auto *column = new QVBoxLayout(page);
    auto *plain = new SliderControl;
    plain->setValue(4);
    auto *hours = new SliderControl;
    hours->setRange(0, 96);
    hours->setTicks(6);
    hours->setValue(40);
    auto *texts = new SliderControl;
    texts->setRange(0, 3);
    texts->setTicks(1);
    // One text for each of the four values from 0 to 3, so the range and this list must change
    // together.
    texts->setValueTexts({u"なし"_s, u"弱"_s, u"中"_s, u"強"_s});
    auto *off = new SliderControl;
    off->setValue(7);
    off->setEnabled(false);
    for (SliderControl *slider : {plain, hours, texts, off})
        column->addWidget(slider);
    auto *dials = new QHBoxLayout;
    auto *direction = new AngleDial(AngleDial::Form::Circle);
    direction->setAngle(130);
    auto *elevation = new AngleDial(AngleDial::Form::HalfCircle);
    elevation->setAngle(35);
    auto *arc = new AngleDial(AngleDial::Form::Circle, 2);
    arc->setAngle(30);
    // This dial was made for two angles; the index 1 sets the second and leaves the 30 degrees of
    // the first.
    arc->setAngle(-60, 1);
    for (AngleDial *dial : {direction, elevation, arc})
        dials->addWidget(dial);
    column->addLayout(dials);
    return page;
}

// The picture buttons are joined in one radio group, with one switched on and one disabled. Below
// stand the standard Qt buttons, to show how the style draws them.
QWidget *buttons()
{
    auto *page = new QWidget;
    auto *column = new QVBoxLayout(page);
    auto *media = new QHBoxLayout;
    const std::pair<QString, QString> names[] = {{u"walk/record"_s, u"記録"_s},  {u"walk/rewind"_s, u"戻る"_s},
                                                 {u"walk/play"_s, u"再生"_s},    {u"walk/stop"_s, u"停止"_s},
                                                 {u"walk/forward"_s, u"進む"_s}, {u"missing"_s, u"日影計算"_s}};
    auto *choice = new ImageBtnImp(page);
    choice->SetButtonType(ImageBtnImp::Radio);
    for (const auto &[picture, name] : names) {
        auto *button = new PictureButton(picture, name);
        media->addWidget(button);
        choice->Add(button, 1);
    }
    media->addStretch();
    choice->SetState(2, ImageBtnImp::On);
    choice->SetState(1, ImageBtnImp::Disabled);
    column->addLayout(media);
    auto *check = new QCheckBox(u"影を表示(&S)"_s);
    check->setChecked(true);
    auto *partly = new QCheckBox(u"一部の光源"_s);
    // Without the third state a click could not bring the box back to partly checked.
    partly->setTristate(true);
    partly->setCheckState(Qt::PartiallyChecked);
    auto *radio = new QRadioButton(u"部屋ごと"_s);
    radio->setChecked(true);
    auto *progress = new QProgressBar;
    progress->setValue(60);
    // The type is spelled out because the pointers are of different classes, from which the
    // compiler can't deduce a common one.
    for (QWidget *widget :
         std::initializer_list<QWidget *>{check, partly, radio, new QRadioButton(u"家全体"_s), progress})
        column->addWidget(widget);
    auto *box = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel | QDialogButtonBox::Apply);
    column->addWidget(box);
    return page;
}

// Fills the list with enough rows to overflow its small minimum height and to show the states 0, 1
// and 2.
QWidget *lights()
{
    auto *list = new CheckListControl;
    list->setMinimumSize(440, 120);
    // The third text grows with every ninth lamp: 1 to 8 give 1, 9 to 17 give 2, 18 to 26 give 3.
    // The state is 2 for multiples of 7, else 0 for multiples of 3, else 1; so 21 gives 2, 6 gives
    // 0 and 8 gives 1.
    for (int i = 1; i <= 26; ++i)
        list->AddItem(u"ダウンライト%1"_s.arg(i), QString::number(i), QString::number(1 + i / 9),
                      i % 7 == 0 ? 2 : i % 3 != 0);
    list->SelectItem(u"8"_s);
    return list;
}

QWidget *panes()
{
    auto *split = new Split;
    split->setMinimumSize(220, 120);
    split->SetPaneCount(4);
    return split;
}

// Puts the two tab strips across all three columns and the groups below them. The wide list of
// lights takes two columns in the last row.
QWidget *controlsPage()
{
    auto *page = new QWidget;
    auto *grid = new QGridLayout(page);

    auto *floors = new Tab3DKV3(Tab3DKV3::Look::Floors);
    // An empty name stands for a gap of 8, not for a tab.
    for (const auto &floor : {u"　全体　"_s, u"　地下　"_s, QString(), u"　２階　"_s, u"１階屋根"_s, QString(),
                              u"　１階　"_s, u"１階外壁"_s, u"　敷地　"_s})
        floor.isEmpty() ? floors->AddGap(8) : floors->AddTab(floor);
    // Counted from 0 with the gaps, 6 and 7 in the list above are the first floor and its outer
    // walls.
    for (int tab : {0, 6, 7})
        floors->SetTabState(tab, Tab3DKV3::Lit);
    floors->SetTabState(1, Tab3DKV3::Disabled);
    floors->SelectTab(6);
    auto *folders = new Tab3DKV3(Tab3DKV3::Look::Palette);
    for (const auto &folder : {u"お気に入り"_s, u"履歴"_s, u"ソファ"_s, u"テーブル"_s, u"照明"_s, u"観葉植物"_s})
        folders->AddTab(folder);
    folders->SetTabState(3, Tab3DKV3::Lit);
    // The numbers are made from the tab, so that they differ between tabs: tab 2 gets 300 to 302,
    // tab 3 gets 400 to 402.
    for (int tab : {2, 3})
        for (int i = 0; i < 3; ++i)
            folders->AddSubItem(tab, (tab + 1) * 100 + i, u"分類%1"_s.arg(i + 1));
    folders->SelectTab(2);
    grid->addWidget(floors, 0, 0, 1, 3);
    grid->addWidget(folders, 1, 0, 1, 3);
    grid->addWidget(group(u"数値"_s, {fields()}), 2, 0);
    grid->addWidget(group(u"スライダー・角度"_s, {sliders()}), 2, 1);
    grid->addWidget(group(u"ボタン"_s, {buttons()}), 2, 2);
    grid->addWidget(group(u"光源の一覧"_s, {lights()}), 3, 0, 1, 2);
    grid->addWidget(group(u"分割"_s, {panes(), new SCL3DKV}, true), 3, 2);
    return page;
}

/// Thumbnails without files: the loader draws them.
QWidget *filesPage()
{
    auto *page = new QWidget;
    auto *row = new QHBoxLayout(page);
    auto *tree = new dir3dkv;
    // Returns at once; the folders on the way appear as their listings arrive through the event
    // loop.
    tree->setFolder(QDir::homePath());
    auto *files = new ThumbnailGrid;
    // The path is only a number written as text, and the loader turns it into a hue. Steps of 7
    // degrees set neighbours apart: 51 gives 357, 52 wraps round to 4. It uses nothing but its
    // arguments.
    files->setLoader([](const QString &path, const QSize &size) {
        QImage picture(size, QImage::Format_RGB32);
        picture.fill(QColor::fromHsv(path.toInt() * 7 % 360, 70, 225));
        return picture;
    });
    std::vector<ThumbnailGrid::Item> items;
    // So many entries show how the grid scrolls and loads; no file is opened for them.
    for (int i = 0; i < 5000; ++i)
        items.push_back({QString::number(i), u"フローリング %1"_s.arg(i)});
    files->setItems(std::move(items));
    files->setCurrentItem(3);
    row->addWidget(tree, 1);
    row->addWidget(files, 3);
    return page;
}

// Lists the pictures under the names by which Pictures::icon() finds them, so that a name can be
// read off here and used in code.
QWidget *picturesPage()
{
    auto *page = new QWidget;
    page->setAutoFillBackground(true);
    auto *grid = new QGridLayout(page);
    grid->setSpacing(4);
    constexpr int columns = 11;
    int at = 0;
    for (const QString &name : Pictures::names()) {
        auto *button = new QToolButton;
        button->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
        button->setIcon(Pictures::icon(name));
        button->setIconSize({24, 24});
        button->setAutoRaise(true);
        button->setText(name);
        button->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        QFont small = button->font();
        small.setPixelSize(9);
        button->setFont(small);
        // Fills row by row: with 11 columns, picture 12 lands in row 1, column 1, both counted
        // from 0.
        grid->addWidget(button, at / columns, at % columns);
        ++at;
    }
    auto *area = new QScrollArea;
    area->setWidgetResizable(true);
    // The scroll area takes over the page and will delete it.
    area->setWidget(page);
    return area;
}

} // namespace

int main(int argc, char **argv)
{
    // Stands before every widget, since Qt needs its application object first, and outlives the
    // window, which is destroyed before it.
    const Program program(argc, argv, {u"[画像の名前]"_s, u"部品と画像の一覧を表示します。"_s});

    QMainWindow window;
    window.setWindowTitle(u"部品と画像の一覧"_s);
    QMenu *menu = window.menuBar()->addMenu(u"編集(&E)"_s);
    Bar3DKV3 *bar = mainBar(&window);
    // The menu shares the bar's actions, so checking or disabling one shows in both places. Items
    // without an action and those that open a menu of their own are left out.
    for (int item = 0; item < bar->ItemCount(); ++item)
        if (bar->ItemAction(item) && !bar->ItemAction(item)->menu())
            menu->addAction(bar->ItemAction(item));
    window.addToolBar(bar);
    auto *shapes = new Bar3DKV3(u"基本形状"_s, &window);
    for (const char *name : {"ntfl", "ntwl", "nthl", "ntrf", "ntsp", "ntcb", "ntcl", "ntpo", "ntrg", "ntev", "ntpl",
                             "ntsw", "ntdm", "nttx"})
        shapes->AddButton(toolAction(&window, {name, u"形状", true}));
    window.addToolBar(Qt::RightToolBarArea, shapes);
    auto *pages = new QTabWidget;
    pages->addTab(controlsPage(), u"部品"_s);
    pages->addTab(filesPage(), u"ファイル"_s);
    pages->addTab(picturesPage(), u"画像"_s);
    window.setCentralWidget(pages);
    window.statusBar()->showMessage(u"図面上をドラッグして壁を作成します"_s);
    window.resize(1280, 860);
    window.show();

    // With a file name: a picture of each page, for looking at without a display.
    if (program.arguments().size() > 1) {
        // The wait lets the window come up first. Capturing by reference works because the window,
        // the pages and the program live until exec() has returned.
        QTimer::singleShot(800, &window, [&] {
            for (int page = 0; page < pages->count(); ++page) {
                pages->setCurrentIndex(page);
                // Handles events for at least 200 ms on each page, because folder listings arrive
                // through the event loop and would otherwise be missing from the picture.
                for (int i = 0; i < 20; ++i) {
                    QApplication::processEvents();
                    QThread::msleep(10);
                }
                // Pages are numbered from 1: the argument "out" gives out-1.png, out-2.png and
                // out-3.png.
                window.grab().save(u"%1-%2.png"_s.arg(program.arguments()[1]).arg(page + 1));
            }
            QApplication::quit();
        });
    }
    return program.exec();
}
