#include "main/materials/surfacefields.h"

#include "controls/slider.h"

#include <QBoxLayout>
#include <QGroupBox>
#include <QLabel>

using namespace Qt::StringLiterals;

QWidget *pageOf(std::initializer_list<QWidget *> frames)
{
    auto *column = new QVBoxLayout(new QWidget);
    for (QWidget *frame : frames)
        column->addWidget(frame);
    column->addStretch();
    return column->parentWidget();
}

QWidget *reflectionPage(FieldSet &fields, FieldSet::Get<bool> isStandard, FieldSet::Set<bool> setStandard,
                        QWidget *brightness, QWidget *highlight, QWidget *emission)
{
    auto *row = static_cast<QHBoxLayout *>(highlight->layout());
    const int slider = row->indexOf(highlight->findChild<SliderControl *>());
    row->insertWidget(slider + 1, new QLabel(u"鋭"_s));
    row->insertWidget(slider, new QLabel(u"鈍"_s));

    QGridLayout *reflection = fieldGrid(), *glow = fieldGrid();
    addRow(reflection, {},
           fields.either(
               u"標準(&D)"_s, u"カスタム(&C)"_s, [=] { return !isStandard(); },
               [=](bool custom) { setStandard(!custom); }));
    addRow(reflection, u"明るさ(&E):"_s, brightness);
    addRow(reflection, u"ﾊｲﾗｲﾄ(&H):"_s, highlight);
    addRow(glow, u"発光(&M):"_s, emission);
    for (QGridLayout *grid : {reflection, glow})
        grid->setColumnMinimumWidth(0, CaptionWidth);
    fields.onShow([=] {
        brightness->setEnabled(!isStandard());
        highlight->setEnabled(!isStandard());
    });
    return pageOf({framed(u"反射"_s, reflection), framed(u"発光"_s, glow)});
}
