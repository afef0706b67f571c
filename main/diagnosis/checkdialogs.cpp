// The three windows of the interior check.

#include "companions/preferencedb.h"
#include "main/diagnosis/interiorcheck.h"
#include "platform/usersettings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
class CheckDialog : public QDialog
{
public:
    explicit CheckDialog(QWidget *owner) : QDialog(owner)
    {
        setWindowTitle(u"インテリア診断"_s);
        auto *all = new QVBoxLayout(this);
        all->addLayout(content, 1);
        all->addWidget(buttons);
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    }

    QVBoxLayout *const content = new QVBoxLayout;
    QDialogButtonBox *const buttons = new QDialogButtonBox;
};

QString entryText(const PreferenceDB &family, int person)
{
    QStringList styles;
    for (int i = 0; i < family.StyleCount(person); ++i)
        styles += family.Style(person, i);
    const QString name = family.Name(person);
    return name + (name.endsWith(u"さん") ? QString() : u"さん"_s) +
           (styles.isEmpty() ? QString() : u" (%1)"_s.arg(styles.join(u'、')));
}

void fill(QListWidget &list, PreferenceDB &family)
{
    const QString remembered = storedText("Others", "SelectedFamily");
    family.Load();
    list.clear();
    int chosen = -1;
    for (int person = 0; person < family.Count(); ++person) {
        list.addItem(entryText(family, person));
        if (chosen < 0 && family.Name(person).compare(remembered, Qt::CaseInsensitive) == 0)
            chosen = person;
    }
    list.setCurrentRow(std::max(chosen, 0));
}
} // namespace

void Diag_ICGuide::Execute(QWidget *owner)
{
    if (storedNumber("Environment", "ICDiagGuideNoMoreShow") == 1)
        return;
    CheckDialog dialog(owner);
    auto *noMore = new QCheckBox(u"次回からこのメッセージを表示しない(&N)"_s);
    dialog.content->addWidget(new QLabel(
        u"このウィンドウの[OK]ボタンを押したのち、\nインテリアコーディネート診断を行う部屋を\nクリックしてください。"_s));
    dialog.content->addWidget(noMore);
    dialog.buttons->addButton(QDialogButtonBox::Ok)->setFocus();
    if (dialog.exec() == QDialog::Accepted)
        setSetting("Environment", "ICDiagGuideNoMoreShow", noMore->isChecked());
}

std::optional<QString> Diag_ICProfileSelect::Execute(QWidget *owner)
{
    CheckDialog dialog(owner);
    PreferenceDB family;
    auto *list = new QListWidget;
    list->setObjectName(u"ProfileList"_s);
    dialog.content->addWidget(new QLabel(u"どなたの好みで診断しますか？"_s));
    dialog.content->addWidget(list);
    dialog.content->addWidget(
        new QLabel(u"このリストに名前がない場合は、「１人追加」\nボタンをクリックし、好みを登録してください。"_s));
    QPushButton *add = dialog.buttons->addButton(u"１人追加"_s, QDialogButtonBox::ActionRole);
    QPushButton *next = dialog.buttons->addButton(u"次へ(&N) >"_s, QDialogButtonBox::AcceptRole);
    dialog.buttons->addButton(QDialogButtonBox::Cancel);
    next->setDefault(true);
    const auto refill = [&] {
        fill(*list, family);
        next->setEnabled(list->count() > 0);
    };
    QObject::connect(list, &QListWidget::itemActivated, &dialog, &QDialog::accept);
    QObject::connect(add, &QPushButton::clicked, &dialog, [&] {
        const bool added = HouseholdWizDialog(&dialog, AddPerson) > 0;
        refill();
        if (added)
            dialog.accept();
    });
    refill();
    if (dialog.exec() != QDialog::Accepted)
        return {};
    setSetting("Others", "SelectedFamily", family.Name(list->currentRow()));
    return family.PersonName(list->currentRow());
}

void Diag_ICResult::Execute(QWidget *owner, const InteriorVerdict &verdict)
{
    constexpr QSize largest(640, 420);
    CheckDialog dialog(owner);
    if (!verdict.picture.isNull()) {
        auto *picture = new QLabel;
        picture->setObjectName(u"DrawGraphArea"_s);
        picture->setAlignment(Qt::AlignCenter);
        picture->setPixmap(QPixmap::fromImage(verdict.picture.scaled(verdict.picture.size().boundedTo(largest),
                                                                     Qt::KeepAspectRatio, Qt::SmoothTransformation)));
        dialog.content->addWidget(picture);
    }
    auto *text = new QPlainTextEdit(verdict.text);
    text->setObjectName(u"DiagResultText"_s);
    text->setReadOnly(true);
    text->setMinimumSize(440, 150);
    dialog.content->addWidget(text);
    dialog.buttons->addButton(u"閉じる"_s, QDialogButtonBox::AcceptRole)->setDefault(true);
    dialog.exec();
}
