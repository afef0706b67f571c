/*
 * Describes each toolbar as a constant table of rows and turns such a table into a bar.
 * makeToolbar() gets the title and the rows from toolbar() and walks through them in order, adding
 * one thing to the bar for each row. The order of the rows matters beyond the looks: a Drop row
 * refers to what was added just before it, a Spin row to the List row above it, and the numbers in
 * MainToolbarItem to positions in the main table.
 */
#include "main/mainwindow/toolbars.h"

#include "controls/pictures.h"

#include <span>

namespace
{

// One row of a table. Fields left out keep their empty defaults, so {Gap} and {Line} need nothing
// but their kind. For a button, `action` is the key under which Actions finds it.
struct Item {
    enum Kind { Button, Gap, Line, Drop, List, Spin };
    Kind kind = Button;
    const char *action = ""; // of a drop-down: the array that it offers
    const char *picture = "";
    const char *tip = "";
};

using enum Item::Kind;

// The numbers of the items are fixed: the view list is item 41.
constexpr Item mainItems[] = {
    {Button, "SelectButton", "htsl", "選択"},
    {Gap},
    {Button, "UndoButton", "htud", "元に戻す"},
    {Gap},
    {Button, "UndoMenu(1)", "htrd", "やり直し"},
    {Gap},
    {Button, "DeleteMenu", "htdt", "削除"},
    {Gap},
    {Button, "OpenMenu", "htop", "開く"},
    {Gap},
    {Button, "WriteMenu(0)", "htsv", "上書き保存"},
    {Gap},
    {Button, "PrintPersMenu", "htpr", "パース図印刷"},
    {Line},
    {Button, "AllViewMenu(0)", "htfv", "家または選択パーツの全体を画面に表示"},
    {Gap},
    {Button, "BothViewChange(1)", "htzi", "拡大：クリックした部分を拡大"},
    {Gap},
    {Button, "BothViewChange(2)", "htzo", "縮小：クリックした部分を縮小"},
    {Line},
    {Button, "AlignToGridMenu", "htgf", "グリッド吸着"},
    {Gap},
    {Button, "GridModeMenu", "htgr", "グリッド表示"},
    {Line},
    {Gap},
    {Gap},
    {Button, "SplitAMenu(2)", "htps", "パース図表示"},
    {Gap},
    {Button, "SplitAMenu(0)", "ht2v", "二面図表示"},
    {Gap},
    {Button, "SplitAMenu(1)", "ht4v", "四面図表示"},
    {Line},
    {Button, "PartsDispButton", "htfl", "屋根・天井の状態設定"},
    {Drop, "PartsDispModeSelect", "", "屋根・天井の表示を選ぶ"},
    {Gap},
    {Button, "WallDispButton", "htfw", "壁表示"},
    {Drop, "WallDispModeSubMenu", "", "壁の表示を選ぶ"},
    {Gap},
    {Button, "DispModeMenu(6)", "htim", "色覚・白内障シミュレーション"},
    {Line},
    {Button, "RegisterView", "htvr", "視点登録"},
    {List, "", "", "視点"},
    {Spin, "", "", "前後の視点"},
    {Line},
    {Button, "MeasureMenu", "htms", "メジャー"},
    {Gap},
    {Button, "EditAttributeSubMenu(0)", "htpp", "プロパティ"},
    {Gap},
    {Button, "OpenWebPageMenu(0)", "htqa", "サポート情報ページ"},
    {Gap},
};

constexpr Item modelingItems[] = {
    {Button, "ModelCreate(0)", "ntfl", "床・天井"},
    {Button, "ModelCreate(1)", "ntwl", "壁"},
    {Button, "OpenWindowMode", "nthl", "壁穴あけモード"},
    {Button, "ModelCreate(2)", "ntrf", "屋根"},
    {Button, "ModelCreate(3)", "ntsp", "球"},
    {Button, "ModelCreate(4)", "ntcb", "直方体"},
    {Button, "ModelCreate(5)", "ntcl", "円柱・円錐"},
    {Button, "ModelCreate(6)", "ntpo", "角柱・角錐"},
    {Button, "ModelCreate(7)", "ntrg", "輪"},
    {Button, "ModelCreate(8)", "ntev", "回転体"},
    {Button, "ModelCreate(9)", "ntpl", "押し出し"},
    {Button, "ModelCreate(10)", "ntsw", "掃引体"},
    {Button, "ModelPlugIn(0)", "ntdm", "３Ｄ多角形"},
    {Button, "ModelPlugIn(1)", "nttx", "３Ｄ文字生成"},
};

// These rows have no tip, so an empty text goes to both the picture and the button.
constexpr Item frontBackItems[] = {
    {Button, "FrontBackButton(0)", "s4frnt"},
    {Button, "FrontBackButton(1)", "s4back"},
};

constexpr Item leftRightItems[] = {
    {Button, "LeftRightButton(0)", "s4left"},
    {Button, "LeftRightButton(1)", "s4rght"},
};

constexpr Item planMouseItems[] = {
    {Button, "ScrollButton", "scscrl", "スクロール"},
    {Button, "CameraDragButton", "scdrag"},
    {Button, "ViewTwoPointMenu", "sc2pnt", "立つ位置と見る方向を決める"},
};

constexpr Item topPathItems[] = {
    {Button, "LeadMenu(0)", "scpath", "軌跡作成"},
};

constexpr Item perspectiveItems[] = {
    {Button, "PerspectiveViewChange(0)", "ssscrl", "移動：パース図ドラッグで左右・上下移動"},
    {Button, "PerspectiveViewChange(8)", "ssrtat", "回転：パース図ドラッグで見ているものを回転"},
    {Button, "PerspectiveViewChange(4)", "sszoom", "ズーム:パース図ドラッグで近づく・遠ざかる"},
    {Gap},
    {Button, "AllViewMenu(0)", "ssflvw", "家または選択パーツの全体を画面に表示"},
    {Button, "SelectButton", "ssslct", "選択"},
};

constexpr Item perspectiveLightItems[] = {
    {Button, "LightMoveButton", "ssligt", "光源移動"},
};

// The span does not own its rows. It may be returned and kept because the tables above are
// constants that live as long as the program.
struct Toolbar {
    const char *title;
    std::span<const Item> items;
};

Toolbar toolbar(ToolbarId id)
{
    switch (id) {
    case ToolbarId::Main:
        return {"ツールバー", mainItems};
    case ToolbarId::Modeling:
        return {"基本形状", modelingItems};
    case ToolbarId::FrontBack:
        return {"正面・背面", frontBackItems};
    case ToolbarId::LeftRight:
        return {"左側面・右側面", leftRightItems};
    case ToolbarId::PlanMouse:
        return {"図面のマウス操作", planMouseItems};
    case ToolbarId::TopPath:
        return {"軌跡", topPathItems};
    case ToolbarId::Perspective:
        return {"パース図のマウス操作", perspectiveItems};
    case ToolbarId::PerspectiveLight:
        return {"光源", perspectiveLightItems};
    }
    // Only a number outside the enumeration gets here. It yields a null title and no rows, hence a
    // bar without items.
    return {};
}

} // namespace

// The position of a row in its table counts from zero and includes gaps, lines and drop arrows: in
// the main table RegisterView is row 40, the list 41 and the spin button 42. A row put in or taken
// out before these shifts them, and ViewListItem and ViewSpinItem must then change too.
Bar3DKV3 *makeToolbar(ToolbarId id, Actions &actions, QWidget *parent)
{
    const Toolbar data = toolbar(id);
    auto *bar = new Bar3DKV3(QString::fromUtf8(data.title), parent);
    // Number of the latest list box, which a Spin row passes on so that the two work together. It
    // is -1 until a List row has been met, so the List row has to come first.
    int list = -1;
    for (const Item &item : data.items) {
        const QString tip = QString::fromUtf8(item.tip);
        switch (item.kind) {
        case Button: {
            QAction *action = actions[item.action];
            // An action can stand on more than one bar: SelectButton is in the main table with
            // "htsl" and in the perspective table with "ssslct". The picture belongs to the
            // action, so the bar made first decides it and later bars leave it alone.
            if (action->icon().isNull())
                action->setIcon(Pictures::icon(QStringLiteral("toolbar/") + QLatin1String(item.picture), tip));
            bar->AddButton(action, tip);
            break;
        }
        case Gap:
            bar->AddSpace();
            break;
        case Line:
            bar->AddSeparator();
            break;
        case Drop:
            // The arrow belongs to the item added last, so a Drop row must directly follow its
            // button, as WallDispModeSubMenu follows WallDispButton; a gap between them would get
            // the arrow instead.
            bar->AddDropArrow(bar->ItemCount() - 1, actions.all(item.action), tip);
            break;
        case List:
            list = bar->AddListBox(tip);
            break;
        case Spin:
            bar->AddSpinButton(list, tip);
            break;
        }
    }
    return bar;
}
