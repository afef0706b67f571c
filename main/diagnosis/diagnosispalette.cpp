// The palette's page of the interior check.

#include "companions/families.h"
#include "controls/pictures.h"
#include "main/core/palettepages.h"
#include "main/diagnosis/interiorcheck.h"
#include "main/mainwindow/mainwindow.h"
#include "main/palette/modebuttons.h"

#include <QBoxLayout>
#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace
{
class DiagnosisPalette : public PalettePage
{
public:
    explicit DiagnosisPalette(MainWindow &window)
    {
        auto *diagnose = new QPushButton(Pictures::icon(u"navi/diagnosis"_s), u"インテリア診断"_s);
        diagnose->setObjectName(u"PalDiagIntrBtn"_s);
        diagnose->setCheckable(true);
        followMode(*diagnose, ModeInteriorDiagnosis);
        connect(diagnose, &QPushButton::clicked, this, SetInteriorDiagMode);
        auto *family = new QPushButton(u"家族の好みを登録..."_s);
        family->setObjectName(u"PalDiagIntrRegBtn"_s);
        connect(family, &QPushButton::clicked, this, [&window] { HouseholdWizDialog(&window, ChangePersons); });

        auto *guide = new QLabel(u"部屋のインテリアが、家族の好みに合っているかを診断します。"_s);
        guide->setWordWrap(true);
        auto *layout = new QHBoxLayout(this);
        layout->addWidget(diagnose);
        layout->addWidget(family);
        layout->addWidget(guide, 1);
    }
};

const AreaPalettePage page(PaletteKind::InteriorDiagnosis, makePage<DiagnosisPalette>);
} // namespace
