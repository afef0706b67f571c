#include "main/views/visionform.h"

#include "controls/slider.h"
#include "engine/views.h"
#include "main/core/changes.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/views/viewdialogs.h"

#include <QBoxLayout>
#include <QDialog>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace
{

constexpr int Strongest = 5, PerStep = 255 / Strongest;

void simulate(int vision, int cataract)
{
    const NoChange bookkeeping;
    Qmi_SetDrawOption(ColourVision, vision);
    Qmi_SetDrawOption(Cataract, cataract);
    RX_MAIN::RedrawPane(PanePerspective);
}

QGroupBox *addRow(QBoxLayout &column, const QString &title, bool on, const QString &about,
                  const QList<QWidget *> &choices)
{
    auto *box = new QGroupBox(title);
    box->setCheckable(true);
    box->setChecked(on);
    auto *row = new QHBoxLayout;
    for (QWidget *choice : choices)
        row->addWidget(choice);
    row->addStretch();
    auto *inside = new QVBoxLayout(box);
    inside->addWidget(new QLabel(about));
    inside->addLayout(row);
    column.addWidget(box);
    return box;
}

} // namespace

bool Env_SimForm::Execute(QWidget *owner)
{
    const int vision = Qmi_GetDrawOption(ColourVision), cataract = Qmi_GetDrawOption(Cataract);
    QDialog dialog(owner);
    dialog.setWindowTitle(u"色覚・白内障シミュレーション"_s);
    auto *column = new QVBoxLayout(&dialog);
    column->setSizeConstraint(QLayout::SetFixedSize);
    column->addWidget(new QLabel(u"シミュレーションしたい項目にチェックをつけてください。"_s));

    auto *typeP = new QRadioButton(u"&P型（1型）色覚"_s), *typeD = new QRadioButton(u"&D型（2型）色覚"_s);
    (vision == 1 ? typeP : typeD)->setChecked(true);
    QGroupBox *colours = addRow(*column, u"色覚シミュレーション"_s, vision > 0,
                                u"C型（一般色覚型）色覚と異なる色覚特性を持つ人の見え方をシミュレートします。\n"
                                "日本人男性の約20人に1人、女性の約500人に1人の割合で存在します。"_s,
                                {typeP, typeD});

    auto *strength = new SliderControl;
    strength->setRange(1, Strongest);
    strength->setPageStep(1);
    strength->setTicks(1);
    strength->setMinimumWidth(220);
    strength->setValueTexts({{}, u"弱め(+1)"_s, u"やや弱め(+2)"_s, u"中(+3)"_s, u"やや強め(+4)"_s, u"強め(+5)"_s});
    strength->setValue(qRound(double(cataract) / PerStep));
    QGroupBox *lens = addRow(*column, u"白内障シミュレーション"_s, cataract > 0,
                             u"白内障になった場合の見え方をシミュレートします。\n"
                             "白内障は水晶体が濁る病気です。黄～赤っぽく見えます。また、ぼやけて見えます。"_s,
                             {new QLabel(u"弱"_s), strength, new QLabel(u"強"_s)});

    auto *notice = new QLabel(u"※見え方には個人差があり、ディスプレイの種類や設定によっても差が出ます。"
                              "表示結果は、あくまでも参考としてください。"_s);
    notice->setWordWrap(true);
    column->addWidget(notice);
    auto *buttons = new QDialogButtonBox;
    buttons->addButton(u"OK"_s, QDialogButtonBox::AcceptRole)->setDefault(true);
    buttons->addButton(u"キャンセル"_s, QDialogButtonBox::RejectRole);
    column->addWidget(buttons);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);

    const auto show = [&] {
        simulate(!colours->isChecked() ? 0
                 : typeP->isChecked()  ? 1
                                       : 2,
                 lens->isChecked() ? strength->value() * PerStep : 0);
    };
    QObject::connect(colours, &QGroupBox::toggled, &dialog, show);
    QObject::connect(lens, &QGroupBox::toggled, &dialog, show);
    QObject::connect(typeP, &QRadioButton::toggled, &dialog, show);
    QObject::connect(strength, &SliderControl::valueChanged, &dialog, show);
    placeBesidePerspective(dialog);
    const bool accepted = dialog.exec() == QDialog::Accepted;
    if (!accepted)
        simulate(vision, cataract);
    return accepted;
}
