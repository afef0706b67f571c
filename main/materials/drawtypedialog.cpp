// A part drawn in a special way for the time being: in one colour, grey, as wire frame or not at all.

#include "controls/fielddialog.h"
#include "engine/views.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/materials/materialdialogs.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

bool PartsDrawTypeDialog::Execute(int part)
{
    constexpr int InOneColor = 1; // the entries behind it are the types from -1 down
    const QStringList entries{
        u"親の階層に従う"_s, u"一時的に色を指定"_s,   u"通常色を使う"_s,        u"半透明"_s, u"グレー"_s, u"発光"_s,
        u"反転"_s,           u"ワイヤフレーム表示"_s, u"一時的に非表示にする"_s};
    int type = DrawnAsParent;
    Qmi_GetPartsDrawType(part, type);
    bool enabled = Qmi_GetPartsDrawTypeEnabled();
    int entry = type > 0 ? InOneColor : type < 0 && type >= DrawnNot ? 1 - type : 0;
    int color = type > 0 ? type : -1;

    FieldDialog dialog(MainWindow::instance());
    dialog.setWindowTitle(u"パーツ描画方法設定"_s);
    FieldSet &fields = dialog.fields();
    QGridLayout *all = fieldGrid(), *own = fieldGrid();
    addRow(all, {}, fields.check(u"パーツごとの描画色設定を有効にする"_s, enabled));
    addRow(own, u"色の描画方法："_s, fields.list(entries, [&] { return entry; }, [&](int chosen) { entry = chosen; }));
    addRow(own, u"一時的に色を設定する時の色インデックス："_s, fields.count(color, -1, Qmi_GetMaxColorNum() - 1));
    auto *content = new QVBoxLayout;
    content->addWidget(framed(u"全体設定："_s, all));
    content->addWidget(framed(u"選択中のパーツに関する設定："_s, own));
    dialog.setContent(content, true);
    if (!dialog.Execute())
        return false;
    Qmi_SetPartsDrawTypeEnabled(enabled);
    Qmi_SetPartsDrawType(part, entry == InOneColor ? color : entry == 0 ? int(DrawnAsParent) : 1 - entry);
    RX_MAIN::RedrawAllPanes();
    return true;
}
