/*
 * Shows the parts in a modal list and returns the index of the chosen one. Both entry points share
 * one function and differ only in the part at which the walk through the scene begins. While the
 * dialog is open, each choice is also selected in the engine to mark it in the panes;
 * EditSelection is left alone and serves afterwards to restore the marking.
 */
#include "main/parts/partslistform.h"

#include "controls/style.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/views/smalldialog.h"
#include "main/views/viewdialogs.h"

#include <QListWidget>

using namespace Qt::StringLiterals;

static int pickPart(QWidget *owner, int first)
{
    auto *list = new QListWidget;
    list->setFont(fixedPitchFont()); // the numbers line up
    list->setUniformItemSizes(true);
    for (int part = first; part >= 0; part = Qmi_GetNextPartsIndex(part)) {
        const QString name = Qmi_GetPartsName(part).simplified();
        // The index is padded to four places, so 7 and 120 end in the same column. Part 0 gets a
        // caption if it has no name.
        const QString text = u"%1 | "_s.arg(part, 4) + (part == 0 && name.isEmpty() ? u"最上層"_s : name);
        (new QListWidgetItem(text, list))->setData(Qt::UserRole, part);
    }
    SmallDialog dialog(owner, u"パーツ選択"_s, {list}, u"OK"_s);
    dialog.resize(360, 460);
    // Nothing is chosen yet, and accepting needs a current item to read.
    dialog.ok->setEnabled(false);
    // Many parts have the same name, so the house shows which one it is.
    const auto mark = [](int part) {
        Qmi_SelectParts(part);
        RX_MAIN::RedrawAllPanes();
    };
    QObject::connect(list, &QListWidget::itemSelectionChanged, &dialog, [&] {
        const QList<QListWidgetItem *> chosen = list->selectedItems();
        dialog.ok->setEnabled(!chosen.isEmpty());
        mark(chosen.isEmpty() ? -1 : chosen[0]->data(Qt::UserRole).toInt());
    });
    QObject::connect(list, &QListWidget::itemDoubleClicked, &dialog, &QDialog::accept);
    placeBesidePerspective(dialog);
    const bool accepted = dialog.exec() == QDialog::Accepted;
    // Done after OK as well as after cancelling: the caller gets an index, not a changed
    // selection. The part comes first, then the shape if one was selected.
    mark(EditSelection.SelectedParts);
    if (EditSelection.SelectedShape >= 0)
        Qmi_SelectShape(EditSelection.SelectedModel, EditSelection.SelectedShape);
    return accepted ? list->currentItem()->data(Qt::UserRole).toInt() : -1;
}

int PartsListForm::selectPartsIndex(QWidget *owner) { return pickPart(owner, Qmi_GetTopPartsIndex()); }

int PartsListForm::selectPartsIndexWithoutRoot(QWidget *owner)
{
    // One step past the top part, so the list begins with the part that follows it.
    return pickPart(owner, Qmi_GetNextPartsIndex(Qmi_GetTopPartsIndex()));
}
