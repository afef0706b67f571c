/*
 * Looks up the installed versions of Lumadecor and its converter, runs that converter, and lets
 * the user edit the parameters of a part for it. Export3DLMInfo::Update has to run before the
 * other members can tell or do anything. The dialog works on a local copy whose members the fields
 * change by reference; whenever the fields are shown again, the onShow functions bring dependent
 * controls up to date. Only OK writes the copy back.
 */
#include "main/commands/lumadecor.h"

#include "controls/fielddialog.h"
#include "controls/slider.h"
#include "platform/childprocess.h"
#include "platform/folders.h"
#include "platform/settings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

bool Export3DLMInfo::IsVersionKeyName(const QString &name)
{
    // The prefix has 7 letters and the rest must be a number that rounds to more than 1:
    // "3DLMXEL5" passes, "3DLMXEL1" doesn't. Without a number the rest counts as 0 and fails.
    return name.startsWith(u"3DLMXEL") && std::rint(name.mid(7).toDouble()) > 1;
}

void Export3DLMInfo::Update()
{
    // The names are appended below, so without this a second call would list each version twice.
    Clear();
    const QString maker = u"Software\\Quillmar"_s;
    // The root is switched for the search only. There must be no way out before it is set to 1
    // again, or later readers of settings would look in the wrong place.
    Qmi_RegSetDefaultRoot(0);
    if (const RegKey products = Qmi_RegOpenKey(maker)) {
        QString name;
        for (int i = 0; Qmi_RegEnumKeyString(products, i, name); ++i)
            if (IsVersionKeyName(name) &&
                Qmi_RegCheckValue(Qmi_RegOpenKey(maker + u'\\' + name), u"InstallDirectory"_s))
                m_versions += name;
    }
    Qmi_RegSetDefaultRoot(1);
    m_converter = findProgram(Converter);
}

// With `wait` the call returns after the converter has ended; otherwise the process is detached
// and may outlive this program.
void Export3DLMInfo::Export(const QStringList &arguments, bool wait) const
{
    if (!m_converter.isEmpty() && wait)
        runAndWait(m_converter, arguments);
    else if (!m_converter.isEmpty())
        QProcess::startDetached(m_converter, arguments);
}

namespace
{
constexpr QRgb presets[] = {qRgb(238, 192, 128), qRgb(204, 230, 230), qRgb(240, 192, 128), qRgb(245, 128, 64),
                            qRgb(250, 64, 51),   qRgb(245, 128, 64),  qRgb(240, 192, 128), qRgb(235, 230, 192),
                            qRgb(255, 255, 255), qRgb(204, 230, 230), qRgb(179, 204, 235), qRgb(153, 179, 240),
                            qRgb(128, 128, 245), qRgb(77, 77, 250),   qRgb(51, 51, 255)};

QWidget *colorChoice(FieldDialog &dialog, QColor &color)
{
    QStringList names;
    for (const QRgb preset : presets)
        names += QColor(preset).name();
    auto *row = new QWidget;
    auto *layout = new QHBoxLayout(row);
    auto *number = new QLabel; // as Lumadecor counts colours
    // Red is the lowest byte: the colour 245, 128, 64 gives 245 + 32768 + 4194304 = 4227317.
    dialog.fields().onShow([&color, number] {
        number->setText(QString::number(color.red() + 256 * color.green() + 65536 * color.blue()));
    });
    layout->setContentsMargins({});
    // A colour that isn't among the 15 presets is found at position 15, which is just the entry
    // その他 behind them. Choosing that entry leaves the colour as it is. A preset that stands twice
    // is shown at its first place.
    layout->addWidget(dialog.fields().list(
        names << u"その他"_s, [&color] { return int(std::ranges::find(presets, color.rgb()) - presets); },
        [&color](int i) { color = i < std::ssize(presets) ? QColor(presets[i]) : color; }));
    auto *palette = new QPushButton(u"ﾊﾟﾚｯﾄ(&C)..."_s);
    QObject::connect(palette, &QPushButton::clicked, &dialog, [&] {
        // A cancelled palette gives an invalid colour, and the present one is kept.
        if (const QColor chosen = QColorDialog::getColor(color, &dialog); chosen.isValid())
            color = chosen;
        dialog.fields().show();
    });
    layout->addWidget(number);
    layout->addWidget(palette);
    return row;
}

NumberEdit *numberField(FieldSet &fields, int &value, int most, const QString &name, const QString &unit)
{
    NumberEdit *edit = fields.count(value, 0, most);
    edit->setUnitText(unit);
    edit->setNameInWarning(name);
    return edit;
}

// Field and slider share one value. Moving the slider writes it and shows all fields again; onShow
// carries it to the slider. `value` and `fields` are held by reference and so must live as long as
// the row.
QWidget *withSlider(FieldSet &fields, int &value, int most, const QString &name, const QString &unit)
{
    NumberEdit *edit = numberField(fields, value, most, name, unit);
    auto *slider = new SliderControl;
    slider->setRange(0, most);
    fields.onShow([&value, slider] { slider->setValue(value); });
    QObject::connect(slider, &SliderControl::Scroll, [&value, &fields, slider] {
        value = slider->value();
        fields.show();
    });
    auto *row = new QWidget;
    auto *layout = new QHBoxLayout(row);
    layout->setContentsMargins({});
    layout->addWidget(edit);
    layout->addWidget(slider, 1);
    row->setFocusProxy(edit);
    return row;
}
} // namespace

bool Prt_3DLMParamSetForm::Execute(QWidget *owner, LumadecorParameters &parameters)
{
    // Declared before the dialog, since the fields refer to it until the dialog is gone.
    LumadecorParameters values = parameters;
    FieldDialog dialog(owner);
    dialog.setWindowTitle(u"３Ｄルマデコール互換用パラメータ設定"_s);
    FieldSet &fields = dialog.fields();

    auto *switches = new QVBoxLayout;
    // The order of the captions decides which element of `switches` each one changes, and there
    // must not be more of them than the array has elements.
    for (int i = 0; const QString &caption :
                    {u"模様の自動更新(&T)"_s, u"他の形状に影を落とさない(&O)"_s, u"この形状に影を落とさない(&H)"_s,
                     u"裏側の面を持つ(&R)"_s, u"配置不可(&I)"_s, u"照明器具のシェード(&A)"_s})
        switches->addWidget(fields.check(caption, values.switches[i++]));

    // Unlike the other fields this one isn't tied to `values`; its text is fetched after OK.
    auto *name = new QLineEdit(values.lightName);
    NumberEdit *length = numberField(fields, values.length, 10000, u"線光源の長さ"_s, u"mm"_s);
    QGridLayout *grid = fieldGrid();
    addRow(grid, u"光源名(&N):"_s, name);
    addRow(grid, u"光源の色(&K):"_s, colorChoice(dialog, values.color));
    addRow(grid, u"光源の種類"_s,
           fields.either(
               u"点光源(&P)"_s, u"線光源(&L)"_s, [&] { return values.lineLight; },
               [&](bool line) { values.length = (values.lineLight = line) ? 1000 : 0; }));
    addRow(grid, u"長さ(&M):"_s, length);
    addRow(grid, u"放射種類(&J):"_s, fields.either(u"全方向"_s, u"スポット"_s, values.spot));
    addRow(grid, u"明るさ(&B):"_s, withSlider(fields, values.brightness, 100000, u"明るさ"_s, u"cd"_s));
    QWidget *spot = withSlider(fields, values.spotAngle, 180, u"スポット"_s, u"度"_s);
    QWidget *cut = withSlider(fields, values.cutAngle, 180, u"カット角"_s, u"度"_s);
    addRow(grid, u"スポット(&S):"_s, spot);
    addRow(grid, u"カット角(&U):"_s, cut);
    QGroupBox *light = framed(u"光源"_s, grid);
    // Spot and cut-off angle matter only for a spotlight, the length only for a line light.
    // Disabled fields keep their values.
    fields.onShow([&] {
        light->setEnabled(values.hasLight);
        length->setEnabled(values.lineLight);
        spot->setEnabled(values.spot);
        cut->setEnabled(values.spot);
    });

    auto *content = new QVBoxLayout;
    content->addWidget(framed(u"各種設定"_s, switches));
    // Stands outside the group that it switches, or it couldn't be ticked again once the group is
    // disabled.
    content->addWidget(fields.check(u"光源を持つ(&G)"_s, values.hasLight));
    content->addWidget(light);
    content->addWidget(
        new QLabel(u"ここでの設定は、データを変換して３Ｄルマデコールで開いたときにだけ有効になります。"_s));
    dialog.setContent(content, true);
    if (!dialog.Execute())
        return false;
    values.lightName = name->text();
    parameters = values;
    return true;
}
