/*
 * Shows a hint about moving and sizing parts, unless the setting has switched it off. showOnce
 * asks Execute until a dialog has really appeared; a switched-off hint leaves the flag unset, so
 * the setting is read again at the next call.
 */
#include "main/furnishing/propguide.h"

#include "controls/pictures.h"
#include "main/foundation/settings.h"
#include "main/mainwindow/mainwindow.h"

#include <QCheckBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

static bool shown = false;
// The flag is static, so it is cleared whenever this callback runs.
static const AreaCommands commands([](Actions &, MainWindow &) { shown = false; });

bool Prt_PropGuide::GetShowGuideFromRegistry() { return Settings::InputPrompt.value() == 1; }

bool Prt_PropGuide::Execute()
{
    if (!GetShowGuideFromRegistry())
        return false;
    QDialog dialog(MainWindow::instance());
    dialog.setWindowTitle(u"確認"_s);
    auto *picture = new QLabel;
    picture->setPixmap(Pictures::icon(u"palette/parts"_s).pixmap(56));
    auto *text = new QLabel(u"置いたパーツは、ドラッグで移動、ハンドルで回転できます。\n\n"
                            u"パーツをダブルクリックすると「パーツのプロパティ」が開き、\n"
                            u"位置・向き・大きさを数値で指定できます。"_s);
    auto *hide = new QCheckBox(u"次回からこのメッセージを表示しない(&N)"_s);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);

    auto *grid = new QGridLayout(&dialog);
    grid->setSizeConstraint(QLayout::SetFixedSize);
    grid->setSpacing(16);
    grid->addWidget(picture, 0, 0, Qt::AlignTop);
    grid->addWidget(text, 0, 1);
    grid->addWidget(hide, 1, 1);
    grid->addWidget(buttons, 2, 0, 1, 2);
    dialog.exec();
    // Stored however the dialog was closed, not just after OK.
    Settings::InputPrompt.set(!hide->isChecked());
    return true;
}

// Once the flag is set, the short circuit keeps Execute from running.
void Prt_PropGuide::showOnce() { shown = shown || Execute(); }
