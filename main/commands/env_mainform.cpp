// The settings dialog. It only stores values and tells `settingsChanged`; the areas put them into force.

#include "controls/numberedit.h"
#include "main/commands/joystickpage.h"
#include "main/commands/settingspage.h"
#include "main/core/startsettings.h"
#include "main/foundation/events.h"
#include "main/foundation/settings.h"
#include "main/mainwindow/layouts.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/uistate/layers.h"
#include "platform/settings.h"
#include "platform/usersettings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
void generalPage(SettingsPage &page, MainWindow &)
{
    page.group(u"編集"_s);
    page.choice(
        Settings::Unit, u"長さの単位(&U):"_s,
        {{0, u"ミリメートル (mm)"_s}, {1, u"センチメートル (cm)"_s}, {2, u"メートル (m)"_s}, {3, u"インチ (inch)"_s}});
    page.number(Settings::MaxUndoLv, u"元に戻せる回数(&Z):"_s, 1, 999, u"回"_s);
    auto *floors = new QCheckBox(u"階層リストの動作を簡単なモード（フロア切替モード）にする"_s);
    floors->setObjectName("PartsLayerCheck");
    floors->setChecked(g_LayerMode == FloorLayers);
    // The mode is compared first, so that storing the page with an untouched box neither writes
    // the setting nor resets the layer lists.
    page.row({}, floors, [floors] {
        const LayerMode mode = floors->isChecked() ? FloorLayers : PartsLayers;
        if (mode == g_LayerMode)
            return;
        setSetting("Environment", "PartsLayerMode", mode);
        RX_MAIN::ResetLayerCombos(mode);
    });

    page.group(u"パレット"_s);
    page.check(Settings::PropView, u"パーツの詳しいプロパティを表示する"_s);

    page.group(u"サポート"_s);
    page.check(Settings::Logging, u"起動と終了の記録をログファイルに残す"_s);
}

void gridPage(SettingsPage &page, MainWindow &)
{
    page.group(u"グリッド"_s);
    // The field starts from the interval that the engine has at present, while the angle below
    // starts from its setting.
    page.decimal(Settings::GridInterval, u"間隔(&G):"_s, new LengthEdit, Qmi_GetGridInterval(), 1, 100000);
    page.note(u"尺モジュールは 910 mm、メーターモジュールは 1000 mm です。"_s);

    page.group(u"グリッド吸着"_s);
    page.number(Settings::GridDivideNum, u"間隔の分割数(&D):"_s, 1, 100, u"分割"_s);
    const double angle = Settings::UnitDegree.value().toDouble();
    page.decimal(Settings::UnitDegree, u"回転の単位(&R):"_s, new AngleEdit, angle, 0.1, 90);
}

void displayPage(SettingsPage &page, MainWindow &window)
{
    page.group(u"影"_s);
    QCheckBox *shadows = page.check(Settings::CastShadow, u"パース図に影を表示する(&H)"_s);
    // These four fields depend on the shadow box. The last one is worded the opposite way to its
    // setting, hence the swapped pair 0, 1: a ticked box means 0, shadows stay on while walking,
    // and an empty one means 1.
    page.dependOn(shadows, {page.slider(Settings::ShadowFactor, u"影の濃さ(&D):"_s, 255),
                            page.choice(Settings::ShadowBlurFactor, u"影のぼかし(&B):"_s,
                                        {{0, u"なし"_s}, {96, u"弱"_s}, {160, u"中"_s}, {255, u"強"_s}}),
                            page.check(Settings::CastInvisiblePartsShadow, u"非表示の屋根・天井も影を落とす"_s, 3),
                            page.check(Settings::DisableShadowInWalking, u"ウォークスルー中も影を表示する"_s, 0, 1)});

    page.group(u"描画"_s);
    page.check(Settings::AxisDisplay, u"座標軸を表示"_s);
    page.check(Settings::ForceModulation, u"すべてのテクスチャに光源の明るさを反映する"_s);
    page.number(Settings::LODPartsDepth, u"描画するパーツ階層の深さ(&L):"_s, 1, 1000, u"階層"_s);

    page.group(u"パース図のサイズ"_s);
    // The pane's present size is the proposal where no size has been stored, and the room is the
    // upper limit. With a pane 640 wide and nothing stored, the width field proposes 640.
    const QSize now = window.panes().pane(PanePerspective)->size(), room = window.panes().roomForPerspective();
    QCheckBox *fixed = page.check(Settings::FixPersSize, u"パース図を決まったサイズにする(&P)"_s);
    NumberEdit *width = page.number({"FixPersWidth", now.width()}, u"幅(&W):"_s, 100, room.width(), u"ピクセル"_s);
    NumberEdit *height = page.number({"FixPersHeight", now.height()}, u"高さ(&T):"_s, 63, room.height(), u"ピクセル"_s);
    page.note(u"幅は二面図と四面図のとき、高さは四面図のときに有効です。"_s);
    page.dependOn(fixed, {width, height});
    // The field pointers are captured by value because the callback outlives this function. With
    // the box unticked it leaves the stored sizes and the pane alone.
    page.whenStored([=, &window] {
        if (!fixed->isChecked())
            return;
        setSetting("Environment", "FixPersWidth", qRound(width->value())); // also where they are only proposed
        setSetting("Environment", "FixPersHeight", qRound(height->value()));
        fixPerspectiveSize(window);
    });
}

void walkOperation(SettingsPage &page)
{
    auto *list = new QComboBox;
    list->setObjectName("WalkOperationCombo");
    list->addItems({u"左クリックでそこまで進む、右クリックでそちらを見る（標準）"_s,
                    u"ドラッグ操作－クリックで動作開始、ダブルクリックでワープ"_s,
                    u"ドラッグ操作－ダブルクリックで動作開始、ワープ機能なし"_s});
    // Two settings make three choices, and WalkOperateMode wins. If it is 1, the first entry is
    // shown whatever WalkClickMode says; with 0 and 1 it is the second, with 0 and 0 the third.
    const auto on = [](const NumberSetting &mode) { return mode.value() == 1; };
    list->setCurrentIndex(on(Settings::WalkOperateMode) ? 0 : on(Settings::WalkClickMode) ? 1 : 2);
    page.row(u"操作方法(&M):"_s, list, [list] {
        Settings::WalkOperateMode.set(list->currentIndex() == 0);
        // The first entry leaves WalkClickMode untouched, so the kind of dragging chosen earlier
        // survives. From 0 and 1, choosing the first entry gives 1 and 1, not 1 and 0.
        if (list->currentIndex() > 0)
            Settings::WalkClickMode.set(list->currentIndex() == 1);
    });
}

void operationPage(SettingsPage &page, MainWindow &window)
{
    page.group(u"操作の説明を表示する"_s);
    page.check(Settings::ShowTwoViewDialog, u"２点指示視点設定時"_s);
    // The option is offered only where the menu entry for this display mode is visible.
    if (window.actions()["DispModeMenu(5)"]->isVisible())
        page.check(Settings::ShowSectionDialog, u"断面表示時"_s);
    page.check(Settings::ShowLinePathDialog, u"軌跡作成時"_s);
    page.check(Settings::InputPrompt, u"パーツ配置時"_s);

    page.group(u"ナビ"_s);
    page.dependOn(page.check(Settings::NaviViewChangeMode, u"インテリジェンスナビの代わりに固定ナビを使う"_s),
                  {page.check(Settings::LinkWithNavi1, u"ナビ切替と連動してウィンドウ分割状態を変える"_s),
                   page.check(Settings::LinkWithNavi2, u"ナビ切替と連動して視点位置を変える"_s)});

    page.group(u"ウォークスルー"_s);
    walkOperation(page);
    page.check(Settings::WalkSound, u"足音などの効果音を鳴らす"_s);
}

void filePage(SettingsPage &page, MainWindow &)
{
    page.group(u"開く・保存"_s);
    page.number(Settings::AutoSaveInterval, u"自動保存の間隔(&S):"_s, 0, 120, u"分"_s);
    page.note(u"0 にすると自動保存しません。自動保存は元のファイルを書き換えません。"_s);
    page.choice(Settings::LastFolder, u"最初に表示するフォルダー(&F):"_s,
                {{0, u"前回使ったフォルダー"_s}, {1, u"ドキュメント"_s}});

    page.group(u"3次元DXFの読み込み"_s);
    page.check(Settings::DxfFace, u"3D面とソリッドを読み込む"_s);
    page.check(Settings::DxfPoly, u"ポリラインを読み込む"_s);
    page.check(Settings::DxfMesh, u"ポリゴンメッシュを読み込む"_s);
    page.choice(Settings::DxfUnit, u"図面の長さの単位(&X):"_s,
                {{1, u"図面の指定に従う"_s}, {0, u"常にミリメートル"_s}});
}

/// A list that stands in the key "Directories" as STEM0, STEM1 …
void folderList(SettingsPage &page, const QString &stem, int most, std::function<void(int count)> stored = {})
{
    // Reading stops at the first number without a value, so the numbers must have no gaps: with
    // STEM0 and STEM2 but no STEM1, only STEM0 is read. The size is tested first, so nothing is
    // read beyond the permitted count.
    QStringList present;
    for (QString folder; present.size() < most &&
                         !(folder = storedText("Directories", stem + QString::number(present.size()))).isNull();)
        present += folder;
    // Everything is captured by value, for the callback runs when the page is stored, long after
    // the parameters of this function are gone.
    page.folders(stem, present, most, [=](const QStringList &folders) {
        const RegKey key = Qmi_RegOpenKey(u"Directories"_s);
        // Every place up to the limit is either written or deleted. When three folders shrink to
        // two, STEM2 has to go, or the next reading would bring the removed folder back.
        for (int i = 0; i < most; ++i)
            if (i < folders.size())
                Qmi_RegSetValueString(key, stem + QString::number(i), folders[i]);
            else
                Qmi_RegDeleteValue(key, stem + QString::number(i));
        // An empty std::function throws when it is called, and the palette lists pass none.
        if (stored)
            stored(int(folders.size()));
    });
}

void foldersPage(SettingsPage &page, MainWindow &)
{
    page.group(u"ファイルの検索パス"_s);
    page.note(u"データに含まれていない画像を、次のフォルダーから順に探します。"_s);
    folderList(page, u"SearchPath"_s, 50, [](int count) {
        // The folders themselves are already written here, and the count follows before the search
        // paths are loaded again.
        setSetting("Directories", "SearchPathNum", count);
        RX_MAIN::LoadSearchPaths();
    });
    // The first pair spells out its type and the others take it over. Each stem must stay as it
    // is, since the stored values are found by it.
    for (const auto &[stem, title] : {std::pair{u"ColorLibDir"_s, u"色"_s},
                                      {u"TextureLibDir"_s, u"テクスチャ"_s},
                                      {u"PartsLibDir"_s, u"パーツ"_s}}) {
        page.group(title + u"パレットのフォルダー"_s);
        folderList(page, stem, 10);
    }
}

class Env_MainForm : public QDialog
{
public:
    explicit Env_MainForm(MainWindow &window) : QDialog(&window)
    {
        setWindowTitle(u"環境設定"_s);
        auto *tabs = new QTabWidget;
        // One loop calls all the page functions, so they must share one signature; that is why
        // even pages that need no window take it. The order here is the order of the tabs.
        for (const auto &[title, fill] : {std::pair{u"全般"_s, &generalPage},
                                          {u"ファイル"_s, &filePage},
                                          {u"グリッド"_s, &gridPage},
                                          {u"表示"_s, &displayPage},
                                          {u"操作"_s, &operationPage},
                                          {u"フォルダー"_s, &foldersPage},
                                          {u"ジョイスティック"_s, &joystickPage}}) {
            m_pages += new SettingsPage;
            fill(*m_pages.last(), window);
            m_pages.last()->alignFields();
            tabs->addTab(m_pages.last(), title);
        }
        auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
        connect(buttons->addButton(u"適用(&A)"_s, QDialogButtonBox::ApplyRole), &QPushButton::clicked, this,
                &Env_MainForm::Env_UpdateGrid);
        connect(buttons, &QDialogButtonBox::accepted, this, [this] {
            if (Env_UpdateGrid())
                accept();
        });
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        auto *column = new QVBoxLayout(this);
        column->addWidget(tabs);
        column->addWidget(buttons);
        setMinimumWidth(540);
    }

private:
    bool Env_UpdateGrid()
    {
        // The numbers are checked before anything is stored. A refusal therefore leaves the
        // settings as they were, and OK keeps the dialog open.
        if (!checkNumbers(this))
            return false;
        {
            // The block ends the grouping before settingsChanged is sent, so the listeners run
            // only after every page has been stored.
            const SettingsTogether together;
            for (const SettingsPage *page : std::as_const(m_pages))
                page->store();
        }
        emit events().settingsChanged();
        return true;
    }

    // In the order of the tabs. The tab widget owns the pages, so they are not deleted here.
    QList<SettingsPage *> m_pages;
};

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    // The dialog is built anew for each call, so its fields start from the present values, and it
    // is destroyed once exec returns.
    actions.on("EnvMenu(0)", [&window] { Env_MainForm(window).exec(); });
});
} // namespace
