#include "main/palette/modebuttons.h"

#include "companions/families.h"
#include "controls/picturebutton.h"
#include "controls/pictures.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/palette/palettepanel.h"
#include "main/uistate/uictl.h"

#include <QBoxLayout>
#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace
{
void showMode(QAbstractButton &button, MainMode mode, const std::function<void(bool)> &setMode)
{
    button.setChecked(g_MainMode == mode);
    button.setEnabled(setMode && (g_MainMode == mode || !RX_UICTL::isFrozenByMode()));
}

void followMode(QAbstractButton &button, MainMode mode, const std::function<void(bool)> &setMode)
{
    const auto show = [&button, mode, &setMode] { showMode(button, mode, setMode); };
    QObject::connect(&events(), &ProgramEvents::modeChanged, &button, show);
    QObject::connect(&paletteEvents(), &PaletteEvents::kindShown, &button, show);
    show();
}

class DiagnosisButtons : public PalettePage
{
public:
    explicit DiagnosisButtons(MainWindow &window)
    {
        auto *diagnose = new QPushButton(Pictures::icon(u"navi/diagnosis"_s), u"インテリア診断"_s);
        diagnose->setObjectName(u"PalDiagIntrBtn"_s);
        diagnose->setCheckable(true);
        followMode(*diagnose, ModeInteriorDiagnosis, g_SetInteriorDiagMode);
        connect(diagnose, &QPushButton::clicked, this, [diagnose] {
            g_SetInteriorDiagMode(g_MainMode != ModeInteriorDiagnosis);
            showMode(*diagnose, ModeInteriorDiagnosis, g_SetInteriorDiagMode);
        });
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

const AreaPalettePage diagnosis(PaletteKind::InteriorDiagnosis, makePage<DiagnosisButtons>);

const AreaCommands commands([](Actions &, MainWindow &) {
    for (const PaletteKind kind : {PaletteKind::Color, PaletteKind::Texture}) {
        auto *button = new PictureButton(u"palette/eyedropper"_s, u"スポイト"_s);
        button->setObjectName(u"WebExecCmd"_s);
        button->setTwoState(true);
        followMode(*button, ModeEyedropper, g_SpuitExecute);
        QObject::connect(button, &PictureButton::Click, button, [] { g_SpuitExecute(g_MainMode != ModeEyedropper); });
        palettePanel().addButton(kind, button);
    }
});
} // namespace
