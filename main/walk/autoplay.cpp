// "自動再生": the user picks a path, or the one round the house, and it plays.

#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/views/smalldialog.h"
#include "main/walk/linepath.h"
#include "main/walk/paths.h"
#include "main/walk/playback.h"
#include "main/walk/rotation.h"
#include "main/walk/walking.h"

#include <QCheckBox>
#include <QLabel>
#include <QListWidget>

using namespace Qt::StringLiterals;

namespace Walk
{
namespace
{

int g_PlayWalkIndex = 0; // the row that was chosen last in this design

void LocusForm(QWidget *owner)
{
    Viw_LinePath::EndLinePath();
    const int round = renewRoundPath();
    auto *list = new QListWidget;
    const auto add = [list](const QString &text, int lead) {
        auto *item = new QListWidgetItem(text, list);
        item->setData(Qt::UserRole, lead);
        return item;
    };
    add(u"目の高さで家の周りを一周する"_s, round);
    add(u"----------------------------"_s, round)->setFlags(Qt::NoItemFlags);
    for (const ViewName &path : paths())
        if (path.index != round)
            add(path.name, path.index);
    list->setCurrentRow(g_PlayWalkIndex < list->count() ? g_PlayWalkIndex : 0);

    auto *label = new QLabel(u"再生する軌跡(&T):"_s);
    label->setBuddy(list);
    auto *repeat = new QCheckBox(u"繰り返し再生(&R)"_s);
    repeat->setChecked(repeats());
    SmallDialog dialog(owner, u"自動再生"_s, {label, list, repeat}, u"OK"_s);
    dialog.resize(340, 340);
    QObject::connect(list, &QListWidget::itemDoubleClicked, &dialog, &QDialog::accept);
    const bool accepted = dialog.exec() == QDialog::Accepted;

    stopRotation();
    const int row = std::max(list->currentRow(), 0);
    if (accepted) {
        g_PlayWalkIndex = row;
        ReplaceCombBox(list->item(row)->data(Qt::UserRole).toInt());
        setRepeat(repeat->isChecked());
        RePlayWalkThrough();
    } else if (!isWalking()) {
        startWalking();
    }
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    actions.on("AutoPlayMenu", [&window] { LocusForm(&window); });
    QObject::connect(&events(), &ProgramEvents::sceneInitialized, &window, [] { g_PlayWalkIndex = 0; });
});

} // namespace
} // namespace Walk
