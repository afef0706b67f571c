// The two dialogs of the settings menu that tell how new shapes and parts are placed.

#include "controls/fielddialog.h"
#include "main/foundation/events.h"
#include "main/foundation/grid.h"
#include "main/mainwindow/mainwindow.h"
#include "main/shapes/creationsettings.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QGroupBox>
#include <QLabel>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace
{

QLabel *remark(const QString &text, int indent = 0)
{
    auto *label = new QLabel(text);
    label->setForegroundRole(QPalette::PlaceholderText);
    label->setIndent(indent);
    return label;
}

void showAllocateBaseForm(QWidget *owner)
{
    const struct {
        QString title, axis, lower, upper;
    } planes[] = {
        {u"Y-Z平面 (側面図での配置)"_s, u"Ｘ"_s, u"左"_s, u"右"_s},
        {u"X-Z平面 (正面図での配置)"_s, u"Ｙ"_s, u"手前"_s, u"奥"_s},
        {u"X-Y平面 (上面図での配置)"_s, u"Ｚ"_s, u"下"_s, u"上"_s},
    };
    int type = g_AllocateType;
    Vec3 base = g_BasePlane;
    glm::ivec3 sides = g_BaseDir;

    FieldDialog dialog(owner);
    dialog.setObjectName(u"AllocateBaseForm"_s);
    dialog.setWindowTitle(u"配置基準位置の設定"_s);
    FieldSet &fields = dialog.fields();
    auto *ways = new QVBoxLayout;
    for (QRadioButton *way : fields.options(
             {u"配置基準面上に配置"_s, u"他のオブジェクトにくっつけて配置"_s}, [&] { return type; },
             [&](int chosen) { type = chosen; }))
        ways->addWidget(way);
    ways->addWidget(remark(u"（他のオブジェクトが無い場合は、 配置基準面に配置）"_s, 18));
    auto *band = new QHBoxLayout;
    for (int axis = 0; axis < 3; ++axis) {
        QGridLayout *grid = fieldGrid();
        addRow(grid, planes[axis].axis, fields.length(base[axis]));
        addRow(grid, u"方向"_s,
               fields.either(
                   planes[axis].lower, planes[axis].upper, [&, axis] { return sides[axis] > 0; },
                   [&, axis](bool upper) { sides[axis] = upper ? 1 : -1; }));
        band->addWidget(framed(planes[axis].title, grid), 1);
    }
    auto *content = new QVBoxLayout;
    content->addWidget(framed(u"パーツの配置方法"_s, ways));
    content->addLayout(band);
    content->addWidget(remark(u"（形状の新規作成時の基準面としても利用）"_s));
    dialog.setContent(content, false);
    if (!dialog.Execute())
        return;
    g_AllocateType = AllocateType(type);
    g_BasePlane = base;
    g_BaseDir = sides;
    MDL_MAIN::SaveAllocateBase();
    RX_MAIN::RedrawAllPanes();
}

void showModelCreateDefaultForm(QWidget *owner)
{
    constexpr double Highest = 100000, Thickest = 1000;
    const QString inPerspective = u"パース図でも この設定を使う"_s;
    ShapeCreationDefaults values = g_CreationDefaults;

    FieldDialog dialog(owner);
    dialog.setObjectName(u"ModelCreateDefaultForm"_s);
    dialog.setWindowTitle(u"新規形状作成方法の設定"_s);
    FieldSet &fields = dialog.fields();
    const auto rules = fields.options(
        {u"高さ固定"_s, u"壁のデフォルト高さと同じ"_s, u"底面の長い辺と同じ"_s, u"底面の短い辺と同じ"_s,
         u"底面の辺の長さの平均値"_s},
        [&] { return int(values.ModelDefaultHeightSW); },
        [&](int rule) { values.ModelDefaultHeightSW = HeightRule(rule); });
    NumberEdit *fixed = fields.length(values.ModelDefaultHeight, smallestLength(), Highest);
    fixed->setAccessibleName(rules.first()->text());
    fields.onShow([&] { fixed->setEnabled(values.ModelDefaultHeightSW == HeightRule::Fixed); });
    QGridLayout *heights = fieldGrid(), *walls = fieldGrid(), *slabs = fieldGrid();
    heights->addWidget(rules.first(), 0, 0);
    heights->addWidget(fixed, 0, 1, Qt::AlignLeft);
    for (QRadioButton *rule : rules.mid(1))
        addRow(heights, {}, rule);
    addRow(walls, u"高さ"_s, fields.length(values.WallDefaultHeight, smallestLength(), Highest));
    addRow(walls, u"厚さ"_s, fields.length(values.WallDefaultThickness, smallestLength(), Thickest));
    addRow(walls, {}, fields.check(inPerspective, values.UseDefaultOnPerse[0]));
    addRow(slabs, u"厚さ"_s, fields.length(values.FloorDefaultHeight, smallestLength(), Thickest));
    addRow(slabs, {}, fields.check(inPerspective, values.UseDefaultOnPerse[1]));

    auto *band = new QHBoxLayout;
    band->addWidget(framed(u"壁の高さ／厚さ"_s, walls));
    band->addWidget(framed(u"床／天井の厚さ"_s, slabs));
    auto *content = new QVBoxLayout;
    content->addWidget(framed(u"３面図ドラッグ時の高さ"_s, heights));
    content->addLayout(band);
    dialog.addButton(u"配置基準位置の設定..."_s, [&] { showAllocateBaseForm(&dialog); });
    dialog.setContent(content, true);
    if (!dialog.Execute())
        return;
    g_CreationDefaults = values;
    MDL_MAIN::SaveCreationDefaults();
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    actions.on("ModelCreateDefaultMenu", [&window] { showModelCreateDefaultForm(&window); });
    actions.on("AllocateBaseSet", [&window] { showAllocateBaseForm(&window); });
});

} // namespace
