#include "main/parts/partslistform.h"

#include "controls/style.h"
#include "engine/scene.h"
#include "main/views/smalldialog.h"

#include <QListWidget>

using namespace Qt::StringLiterals;

static int pickPart(QWidget *owner, int first)
{
    auto *list = new QListWidget;
    list->setFont(fixedPitchFont()); // the numbers line up
    list->setUniformItemSizes(true);
    for (int part = first; part >= 0; part = Qmi_GetNextPartsIndex(part)) {
        const QString name = Qmi_GetPartsName(part).simplified();
        const QString text = u"%1 | "_s.arg(part, 4) + (part == 0 && name.isEmpty() ? u"最上層"_s : name);
        (new QListWidgetItem(text, list))->setData(Qt::UserRole, part);
    }
    SmallDialog dialog(owner, u"パーツ選択"_s, {list}, u"OK"_s);
    dialog.resize(360, 460);
    dialog.ok->setEnabled(false);
    QObject::connect(list, &QListWidget::itemSelectionChanged, &dialog,
                     [&] { dialog.ok->setEnabled(!list->selectedItems().isEmpty()); });
    QObject::connect(list, &QListWidget::itemDoubleClicked, &dialog, &QDialog::accept);
    return dialog.exec() == QDialog::Accepted ? list->currentItem()->data(Qt::UserRole).toInt() : -1;
}

int PartsListForm::selectPartsIndex(QWidget *owner) { return pickPart(owner, Qmi_GetTopPartsIndex()); }

int PartsListForm::selectPartsIndexWithoutRoot(QWidget *owner)
{
    return pickPart(owner, Qmi_GetNextPartsIndex(Qmi_GetTopPartsIndex()));
}
