// The two questions before parts go back to their wizard.

#include "engine/scene.h"
#include "main/core/networkids.h"
#include "main/link/link.h"
#include "main/link/wizards.h"
#include "main/mainwindow/mainwindow.h"
#include "platform/usersettings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

std::vector<WizardDataEntry> WizListForm::LoadWizardDataList()
{
    std::vector<WizardDataEntry> entries;
    if (Qmi_GetWizardPartsNum() == 0)
        return entries;
    QSet<int> seen;
    for (int part = Qmi_GetTopPartsIndex(); part >= 0; part = Qmi_GetNextPartsIndex(part)) {
        const int id = Qmi_GetWizardID(part);
        if (id <= 0 || seen.contains(id))
            continue;
        seen.insert(id);
        if (const std::optional<WizardInfo> wizard = RX_WIZ::GetWizardInfo(id))
            entries.push_back({part, *wizard});
        else if (id == FloorPlanWizard && Link::instance()->runs(LinkFloorPlan))
            entries.push_back({part, {id, u"間取り"_s, {}}});
    }
    return entries;
}

std::optional<WizardDataEntry> WizListForm::GetEditWizardInfo()
{
    const std::vector<WizardDataEntry> entries = LoadWizardDataList();
    if (entries.size() < 2)
        return entries.empty() ? std::nullopt : std::optional(entries.front());

    QDialog dialog(MainWindow::instance());
    dialog.setWindowTitle(u"ウィザードデータ一覧"_s);
    auto *list = new QListWidget;
    list->setObjectName(u"WizardDataList"_s);
    for (const WizardDataEntry &entry : entries)
        list->addItem(
            u"%1データ　(%2:%3)"_s.arg(entry.wizard.name, QString::number(entry.part), Qmi_GetPartsName(entry.part)));
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    QPushButton *ok = buttons->button(QDialogButtonBox::Ok);
    ok->setEnabled(false);
    QObject::connect(list, &QListWidget::itemSelectionChanged, ok,
                     [=] { ok->setEnabled(!list->selectedItems().isEmpty()); });
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    auto *layout = new QVBoxLayout(&dialog);
    layout->addWidget(
        new QLabel(u"ウィザードデータが複数存在します。\nこのデータには以下のウィザードデータが含まれています。"_s));
    layout->addWidget(list);
    layout->addWidget(new QLabel(u"再編集するウィザードデータを選択してＯＫボタンを押してください。"_s));
    layout->addWidget(buttons);
    return dialog.exec() == QDialog::Accepted ? std::optional(entries[list->currentRow()]) : std::nullopt;
}

bool Wiz_AskForm::Execute(int part, const QString &header, bool olderData)
{
    if (!olderData && !settingNumber("Environment", "ShowWizardDeleteDialog", 1))
        return true;
    const QString text =
        olderData ? u"を再編集します\n\n注意：\n以前のバージョンで作成したデータの間取り再編集を行って再立体化\n"
                    u"すると、外壁、屋根、壁紙、床などの色・模様が最初の状態に戻ります。"_s
        : Qmi_GetWizardPartsID(part) ? u"に戻ります"_s
                                     : u"を再編集します\n(テクスチャや色情報等は削除されます。)"_s;
    QMessageBox box(QMessageBox::Question, u"確認"_s, header + text, QMessageBox::Yes | QMessageBox::No,
                    MainWindow::instance());
    box.setTextFormat(Qt::PlainText);
    box.setDefaultButton(QMessageBox::Yes);
    if (!olderData) {
        box.setCheckBox(new QCheckBox(u"次回からこのメッセージを表示しない"_s));
        QObject::connect(box.checkBox(), &QCheckBox::toggled,
                         [](bool hide) { setSetting("Environment", "ShowWizardDeleteDialog", !hide); });
    }
    return box.exec() == QMessageBox::Yes;
}
