// Attributes, linked files and the route of a part's motion.
#include "main/tree/partdialogs.h"

#include "HostUtil/partsattributes.h"
#include "controls/fielddialog.h"
#include "controls/maylose.h"
#include "controls/style.h"
#include "engine/blocks.h"
#include "engine/motion.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/foundation/openfile.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/parts/partslistform.h"
#include "main/tree/anyfile.h"
#include "main/tree/listbuttons.h"
#include "main/tree/partslist.h"
#include "main/uistate/uictl.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{

// The record is reached through the model, so parts that share a model also share their
// attributes. A negative result means that there is none.
int attributeOf(int part) { return Qmi_GetAttributeIndex(Qmi_GetPartsModelIndex(part)); }

/// Makes model and record where the part has none.
int ownAttribute(int part)
{
    // The model comes first because the record is attached to it. The index is read again at the
    // end, since either step may have changed it.
    if (Qmi_GetPartsModelIndex(part) < 0)
        Qmi_AddModel(part, Qmi_CreateModel());
    if (attributeOf(part) < 0)
        Qmi_AddAttribute(Qmi_GetPartsModelIndex(part), Qmi_CreateAttribute());
    return attributeOf(part);
}

/// The texts that a part brings from its catalogue come first wherever parts are described: a changed one takes its
/// place there, in all parts that share the model.
void replaceCatalogueTexts(int model, const AttributeText &former, const AttributeText &changed)
{
    // Only texts that differ from the trimmed former ones are replaced, so mere padding doesn't
    // count as a change. After a deletion the changed texts are all empty, which blanks each item
    // that had one.
    constexpr std::pair<int, QString AttributeText::*> items[] = {{ItemName, &AttributeText::name},
                                                                  {ItemNumber, &AttributeText::productNumber},
                                                                  {ItemPrice, &AttributeText::price},
                                                                  {ItemRemarks, &AttributeText::remarks}};
    for (int i = 0; i < Qmi_GetParentPartsNum(model); ++i) {
        // This is a copy; the changes reach the part only through the update at the end of the
        // loop.
        PartsAttributeBlock block = *GetPartsAttributeBlock(Qmi_GetModelParentPartsIndex(model, i));
        for (const auto &[item, text] : items)
            if (changed.*text != (former.*text).trimmed())
                SetPartsAttribute(block, item, changed.*text);
        // The second name went with the former name and would otherwise stay beside the new one.
        if (changed.name != former.name.trimmed())
            SetPartsAttribute(block, ItemSecondName, {});
        // Only the note Discontinued is cleared by a new price; other notes stay.
        if (changed.price != former.price.trimmed() && GetPartsAttribute(block, ItemPriceNote) == Discontinued)
            SetPartsAttribute(block, ItemPriceNote, {});
        UpdatePartsAttributeBlock(block, PartsInfoBlock);
    }
}

// Whatever the change does, including making a missing model or record, falls into one step of
// undo. Listeners are told after the step is complete.
void asStep(const QString &caption, const std::function<void()> &change)
{
    UndoRecord record(QME_UNDO_PARTS_PROPERTY, caption);
    change();
    record.keep();
    emit events().sceneChanged();
}

} // namespace

void Atr_SetForm::Mdl_AttrSetLoad(int part)
{
    // Each row makes its own field through the default initialiser. The dialog owns the fields
    // once the page is set, so they can still be read after it closes but not after it is
    // destroyed.
    struct Row {
        const char *name;
        QString label;
        QString AttributeText::*text;
        int length;
        QLineEdit *field = new QLineEdit;
    };
    const Row rows[] = {{"AtrNameText", u"名称"_s, &AttributeText::name, 48},
                        {"AtrNoText", u"型番"_s, &AttributeText::productNumber, 48},
                        {"AtrMnyText", u"金額"_s, &AttributeText::price, 16},
                        {"AtrBikouText", u"備考"_s, &AttributeText::remarks, 1000}};
    AttributeText text;
    bool counted = false;
    const bool present = Qmi_GetAttribute(attributeOf(part), text, counted) >= 0;

    FieldDialog dialog(MainWindow::instance());
    dialog.setWindowTitle(u"パーツ属性設定"_s);
    QGridLayout *grid = fieldGrid();
    for (const Row &row : rows) {
        row.field->setObjectName(QString::fromLatin1(row.name));
        row.field->setMinimumWidth(360);
        addRow(grid, row.label, row.field);
    }
    auto *AtrSw = new QCheckBox(u"集計対象"_s);
    const auto restore = [&] {
        for (const Row &row : rows) {
            const QString known = (text.*row.text).trimmed(); // what another program has written may be longer
            // The limit must be set before the text, because a QLineEdit cuts what it is given to
            // its present limit. A known name of 60 characters raises the limit from 48 to 60 and
            // survives an OK.
            row.field->setMaxLength(std::max(row.length, int(known.size())));
            row.field->setText(known);
        }
        AtrSw->setChecked(counted);
    };
    restore();
    // One above Accepted, so the result of exec tells cancel, OK and deletion apart.
    constexpr int Deleted = QDialog::Accepted + 1;
    dialog.addButton(u"元に戻す"_s, restore);
    dialog.addButton(u"削除"_s, [&] { dialog.done(Deleted); })->setEnabled(present);
    auto *page = new QVBoxLayout;
    page->addLayout(grid);
    page->addWidget(AtrSw);
    dialog.setContent(page, true);

    const int result = dialog.exec();
    AttributeText typed;
    for (const Row &row : rows)
        typed.*row.text = row.field->text().trimmed();
    // A deletion ignores what was typed. OK makes a step only if something differs; the comparison
    // is with the untrimmed record, so one with padding is written anew without it.
    if (result == Deleted)
        asStep(u"属性設定"_s, [&] {
            // The record goes first; the catalogue texts are then blanked through the model, which
            // is still there.
            Qmi_DelAttributeInf(attributeOf(part));
            replaceCatalogueTexts(Qmi_GetPartsModelIndex(part), text, {});
        });
    else if (result == QDialog::Accepted && (typed != text || AtrSw->isChecked() != counted))
        asStep(u"属性設定"_s, [&] {
            Qmi_SetAttribute(ownAttribute(part), typed, AtrSw->isChecked());
            replaceCatalogueTexts(Qmi_GetPartsModelIndex(part), text, typed);
        });
}

void Tree::editLinkedFiles(int part)
{
    RX_MAIN::ShowCommandGuide("SetObject");
    QStringList former;
    for (int i = 0; i < Qmi_GetObjectNum(attributeOf(part)); ++i)
        former += Qmi_GetObject(attributeOf(part), i).trimmed();

    FieldDialog dialog(MainWindow::instance());
    dialog.setWindowTitle(u"リンクファイルの設定"_s);
    ListButtons files(new QListWidget, {420, 200});
    files.list->addItems(former);
    files.add(u"追加(&A)"_s, [&] {
        const QString path = Etc_File::ShowOpenAnyFileDialog(&dialog);
        if (path.isEmpty())
            return;
        // A path that is already listed isn't added twice; its row is selected instead. Either way
        // the search below finds at least one item.
        if (files.list->findItems(path, Qt::MatchExactly).isEmpty())
            files.list->addItem(path);
        files.list->setCurrentItem(files.list->findItems(path, Qt::MatchExactly).front());
    });
    // Deleting a QListWidgetItem also takes it out of its list.
    files.addForRow(u"削除(&D)"_s, [&] { delete files.list->currentItem(); });
    const auto open = [&] { openLinkedFile(files.list->currentItem()->text(), &dialog); };
    files.addForRow(u"確認"_s, open);
    files.list->setCurrentRow(0);
    QObject::connect(files.list, &QListWidget::itemDoubleClicked, &dialog, open);
    auto *page = new QVBoxLayout;
    page->addLayout(files.layout);
    dialog.setContent(page, true);

    const bool accepted = dialog.Execute();
    RX_UICTL::ShowStatusMessage({});
    QStringList paths;
    for (int i = 0; i < files.list->count(); ++i)
        paths += files.list->item(i)->text();
    if (accepted && paths != former)
        asStep(u"リンクファイルの設定"_s, [&] {
            // The whole list is written anew from number 0, so a removed file leaves no gap:
            // without B, the files A, B, C become A at 0 and C at 1. An emptied list doesn't call
            // ownAttribute and so makes no record.
            Qmi_DelObejectInf(attributeOf(part));
            for (int i = 0; i < paths.size(); ++i)
                Qmi_SetObject(ownAttribute(part), i, paths[i]);
        });
}

void Tree::editRoute(int part)
{
    RX_MAIN::ShowCommandGuide("ModelRoute");
    // A working copy. The buttons change only this, and the part's own route is touched after OK.
    std::vector<int> route = Qmi_GetActionRoute(part);
    FieldDialog dialog(MainWindow::instance());
    dialog.setWindowTitle(u"動作伝播ルートの設定"_s);
    ListButtons targets(new QListWidget, {320, 220});
    targets.list->setFont(fixedPitchFont());
    QPushButton *clear = nullptr;
    // Rebuilds the list from the route, so a row's number is also its index in the route. It uses
    // the clear button, which is null until made further down, so the first call must come after
    // that.
    const auto show = [&](int row) {
        targets.list->clear();
        for (const int target : route)
            targets.list->addItem(u"%1 | "_s.arg(target, 4) + Qmi_GetPartsName(target).simplified());
        // After the last of three rows is removed, row 2 is asked for and row 1 selected. An empty
        // route gives -1, no row.
        targets.list->setCurrentRow(std::min(row, targets.list->count() - 1));
        clear->setEnabled(!route.empty());
    };
    targets.add(u"追加(&A)..."_s, [&] {
        const int target = PartsListForm::selectPartsIndex(&dialog);
        if (target < 0)
            return;
        // A repeated target is reported first; the loop is tested only for new ones. An empty text
        // means that the target is accepted.
        const QString refusal = std::ranges::count(route, target) ? u"すでに登録されています。"_s
                                : Qmi_checkLoopActionRoute(part, target)
                                    ? u"\n動作の伝播がループするので登録できません。"_s
                                    : QString();
        if (refusal.isEmpty()) {
            route.push_back(target);
            // One past the last row, which show brings back to the part just added.
            return show(int(route.size()));
        }
        QMessageBox box(QMessageBox::Warning, u"動作伝播経路の追加"_s,
                        u"パーツ%1(%2)は、"_s.arg(target).arg(Qmi_GetPartsName(target)) + refusal, QMessageBox::Ok,
                        &dialog);
        // Part names are free text; without this, one that looks like markup would be shown as
        // formatted text.
        box.setTextFormat(Qt::PlainText);
        box.exec();
    });
    targets.addForRow(u"削除(&D)"_s, [&] {
        // The list still holds the old rows here, so its current row is the right index both for
        // erasing and for the selection afterwards.
        route.erase(route.begin() + targets.list->currentRow());
        show(targets.list->currentRow());
    });
    clear = targets.add(u"クリア(&C)"_s, [&] {
        if (!mayLose(&dialog, u"動作伝播経路のクリア"_s, u"動作伝播経路を全て削除します。\nよろしいですか。"_s))
            return;
        route.clear();
        show(-1);
    });
    show(-1);
    auto *page = new QVBoxLayout;
    page->addWidget(new QLabel(u"クリックしたとき一緒に動くパーツ"_s));
    page->addLayout(targets.layout);
    dialog.setContent(page, true);
    // Must come after setContent, as only buttons that already belong to the dialog are found. The
    // mnemonic of (&A) is Alt+A; taking the key alone drops the Alt.
    for (QPushButton *button :
         dialog.findChildren<QPushButton *>()) // its letter alone leads to it, and doesn't press it
        if (const QKeySequence key = QKeySequence::mnemonic(button->text()); !key.isEmpty())
            QObject::connect(new QShortcut(key[0].key(), button), &QShortcut::activated, button,
                             qOverload<>(&QWidget::setFocus));

    const bool accepted = dialog.Execute();
    RX_UICTL::ShowStatusMessage({});
    // The order counts as well: the same parts in another order are a change.
    if (accepted && route != Qmi_GetActionRoute(part))
        asStep(u"動作伝播ルート設定"_s, [&] {
            Qmi_clearActionRoute(part);
            for (const int target : route)
                Qmi_addActionRoute(part, target);
        });
}

// The selection is read inside each function, when the command runs, and not when it is
// registered.
static const AreaCommands commands([](Actions &actions, MainWindow &) {
    actions.on("SetAttributeMenu", [] { Atr_SetForm::Mdl_AttrSetLoad(EditSelection.SelectedParts); });
    actions.on("SetObjectMenu", [] { Tree::editLinkedFiles(EditSelection.SelectedParts); });
    actions.on("RouteMenu", [] { Tree::editRoute(EditSelection.SelectedParts); });
    actions.on("EditAttributeSubMenu(6)", [] { Prt_OriginExForm::Execute(Prt_OriginExForm::SelectedPart); });
    actions.on("StartPointMenu", [] { Prt_OriginExForm::Execute(Prt_OriginExForm::CurrentLevel); });
    actions.on("SensorMenu", Tree::editSensors);
    actions.on("ObjectRelEnvMenu", Tree::editAssociations);
    actions.on("ExportDataMenu(0)", Tree::exportPartsList);
});
