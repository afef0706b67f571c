// The dialogs in which a family registers its tastes.

#include "companions/families.h"
#include "controls/maylose.h"
#include "platform/library.h"
#include "platform/usersettings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
const QString Everything = u"すべて"_s; // in the place of a name: no recommendation

/// How each of `styleNames` feels, in words and in three colours.
struct Mood {
    QStringView words;
    QRgb colours[3];
};
// In the order of styleNames and as many, nine: PersonDialog uses one index for both, and a style
// without a mood would read past the end.
constexpr Mood moods[] = {
    {u"かわいらしく、甘く", {0xF6C9D3, 0xFDF1DC, 0xBFE0D6}},
    {u"木のぬくもり、やさしく", {0xD9BE94, 0xF3ECDD, 0x9DB27C}},
    {u"上品で、優雅に", {0xC9B3CF, 0xEFE4E4, 0xB79C86}},
    {u"明るく、楽しく", {0xF2A341, 0xF7E27A, 0x5FAFD7}},
    {u"畳と障子、落ち着き", {0xB9B77B, 0xEFE9D8, 0x6B4A36}},
    {u"渋く、大人らしく", {0x7C7A78, 0xB8B0A6, 0x4E5A66}},
    {u"籐と緑、くつろぎ", {0x7A4B2A, 0xC9985A, 0x4F7445}},
    {u"重厚で、伝統的に", {0x5A2E22, 0x8C2F39, 0xC4A35A}},
    {u"すっきり、シャープに", {0x25282C, 0xF4F5F6, 0x9AA3AD}},
};

QIcon swatch(const Mood &mood, QSize size)
{
    QPixmap picture(size * 2);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(QColor(0, 0, 0, 50), 2));
    // An icon of 72 × 32 is drawn as 144 × 64: side 60, step 40. The circles start at 2, 42 and
    // 82, each covering 20 pixels of the one before, and the last ends at 142, which leaves room
    // for the pen.
    const int side = picture.height() - 4, step = (picture.width() - 4 - side) / 2;
    for (int at = 0; at < 3; ++at) {
        painter.setBrush(QColor(mood.colours[at]));
        painter.drawEllipse(2 + at * step, 2, side, side);
    }
    painter.end();
    return picture;
}

void followName(const QString &former, const QString &name)
{
    // A new person is remembered at once; an existing one passes on its new name just when it was
    // the remembered one.
    if (former.isEmpty() || storedText("Others", "SelectedFamily") == former)
        setSetting("Others", "SelectedFamily", name);
}

/// Changes the file as it is now, for another program may share it. Without a former name the person is new; without
/// a new name, deleted.
bool storePerson(QWidget *owner, const QString &former, const QString &name, const QStringList &styles)
{
    qdHouseholdWiz household(libraryFolder());
    household.Load();
    // A person whom another program has deleted since the dialog opened is not found, and is
    // appended again.
    const auto person = std::ranges::find(household.persons, former, &tagFAMILYDATA::Name);
    // Deleting removes all persons of that name, while a change touches the first and keeps the
    // answers in Choice and SelectChoice. Removal invalidates the iterator, which is not used
    // after it.
    if (name.isEmpty())
        household.persons.removeIf([&](const tagFAMILYDATA &other) { return other.Name == former; });
    else if (person == household.persons.end())
        household.persons.append({name, styles});
    else
        *person = {name, styles, person->Choice, person->SelectChoice};
    // The remembered name follows after a successful save alone; else it could name someone who is
    // not in the file.
    if (!household.savePersons()) {
        QMessageBox::warning(owner, owner->windowTitle(),
                             u"登録内容を保存できませんでした。\n次のフォルダーに書き込めるか確認してください。\n"_s +
                                 libraryFolder());
        return false;
    }
    followName(former, name.isEmpty() ? Everything : name);
    return true;
}

// A person without a name is a new one. The dialog stores by itself in accept() and closes with
// Accepted only when that worked. m_styles holds the styles in the order of picking.
class PersonDialog : public QDialog
{
public:
    PersonDialog(QWidget *owner, const tagFAMILYDATA &person) : QDialog(owner), m_former(person.Name)
    {
        setWindowTitle(u"家族の好みの登録"_s);
        m_name->setText(person.Name);
        m_name->setMaxLength(40);
        m_name->setPlaceholderText(u"例: お母さん"_s);
        auto *form = new QFormLayout;
        form->addRow(u"お名前(&N):"_s, m_name);

        auto *grid = new QGridLayout;
        for (int at = 0; at < styleNames().size(); ++at) {
            auto *style = new QToolButton;
            style->setText(styleNames()[at] + u'\n' + moods[at].words.toString());
            style->setIconSize({72, 32});
            style->setIcon(swatch(moods[at], style->iconSize()));
            style->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
            style->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
            style->setMinimumSize(168, 92);
            style->setCheckable(true);
            // Set before the signal is connected: choose() would call showState(), which uses
            // m_register, and that has no value until its button is made below.
            style->setChecked(person.Style.contains(styleNames()[at]));
            connect(style, &QToolButton::toggled, this, [this, at](bool on) { choose(styleNames()[at], on); });
            grid->addWidget(style, at / 3, at % 3);
            m_buttons += style;
            // Styles start in the order of the buttons, each once: シック, 和, シック from the file
            // becomes 和, シック. A style that has no button is dropped at the next registration.
            if (style->isChecked())
                m_styles += styleNames()[at];
        }

        auto *buttons = new QDialogButtonBox;
        m_register = buttons->addButton(u"登録"_s, QDialogButtonBox::AcceptRole);
        m_register->setDefault(true);
        buttons->addButton(u"キャンセル"_s, QDialogButtonBox::RejectRole);
        connect(buttons, &QDialogButtonBox::accepted, this, &PersonDialog::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        connect(m_name, &QLineEdit::textChanged, this, &PersonDialog::showState);

        auto *layout = new QVBoxLayout(this);
        layout->addLayout(form);
        layout->addWidget(new QLabel(u"好きなインテリアのスタイルを、3つまで選んでください。"_s));
        layout->addLayout(grid);
        layout->addWidget(m_chosen);
        layout->addWidget(buttons);
        layout->setSizeConstraint(QLayout::SetFixedSize);
        showState();
    }

    void accept() override
    {
        // An empty name would mean deletion to storePerson; showState() keeps the button disabled
        // for it.
        const QString name = m_name->text().trimmed();
        // The former name is let through, or the person would clash with itself. FindProfile also
        // searches the filters, so their names are refused too.
        if (name == Everything || (name != m_former && qdHouseholdWiz(libraryFolder()).FindProfile(name))) {
            QMessageBox::warning(this, windowTitle(),
                                 u"「%1」はすでに使われています。別の名前にしてください。"_s.arg(name));
            m_name->selectAll();
            m_name->setFocus();
        } else if (storePerson(this, m_former, name, m_styles)) {
            QDialog::accept();
        }
    }

private:
    void choose(const QString &style, bool on)
    {
        // Removed first, so that no style is listed twice; one that is picked again goes to the
        // end.
        m_styles.removeAll(style);
        if (on)
            m_styles += style;
        showState();
    }

    void showState()
    {
        // With three chosen, the other six are disabled; the chosen ones stay enabled so that one
        // can be given up.
        for (QToolButton *button : std::as_const(m_buttons))
            button->setEnabled(button->isChecked() || m_styles.size() < MostStyles);
        m_chosen->setText(u"選んだスタイル: "_s + (m_styles.isEmpty() ? u"なし"_s : m_styles.join(u'、')));
        m_register->setEnabled(!m_styles.isEmpty() && !m_name->text().trimmed().isEmpty());
    }

    const QString m_former;
    QStringList m_styles;
    QLineEdit *const m_name = new QLineEdit;
    QLabel *const m_chosen = new QLabel;
    QList<QToolButton *> m_buttons;
    QPushButton *m_register;
};

// m_household is what the list shows. Changes go through storePerson, which loads a copy of its
// own, so fill() must follow a change to read the file again and keep rows and indexes of persons
// in step.
class HouseholdDialog : public QDialog
{
public:
    explicit HouseholdDialog(QWidget *owner) : QDialog(owner)
    {
        setWindowTitle(u"家族の好みの変更・削除"_s);
        m_list->setHeaderLabels({u"お名前"_s, u"好きなスタイル"_s});
        m_list->setRootIsDecorated(false);
        m_list->setColumnWidth(0, 140);
        connect(m_list, &QTreeWidget::itemDoubleClicked, this, &HouseholdDialog::change);

        auto *buttons = new QDialogButtonBox(Qt::Vertical);
        const auto button = [&](const QString &text, void (HouseholdDialog::*command)()) {
            QPushButton *added = buttons->addButton(text, QDialogButtonBox::ActionRole);
            connect(added, &QPushButton::clicked, this, command);
            return added;
        };
        button(u"追加(&A)..."_s, &HouseholdDialog::add);
        m_forPerson = {button(u"変更(&E)..."_s, &HouseholdDialog::change),
                       button(u"削除(&D)"_s, &HouseholdDialog::remove)};
        buttons->addButton(u"閉じる"_s, QDialogButtonBox::RejectRole);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

        auto *layout = new QHBoxLayout(this);
        layout->addWidget(m_list);
        layout->addWidget(buttons);
        resize(520, 240);
        fill(0);
    }

    // Counts added persons, not changes or deletions.
    int registered = 0;

private:
    void fill(qsizetype row)
    {
        m_household.Load();
        m_list->clear();
        for (const tagFAMILYDATA &person : std::as_const(m_household.persons))
            new QTreeWidgetItem(m_list, {person.Name, person.Style.join(u'、')});
        // After the last of three is deleted, row 2 becomes 1. With no persons it is -1, for which
        // topLevelItem gives null, and nothing is current.
        m_list->setCurrentItem(m_list->topLevelItem(int(std::min(row, m_household.persons.size() - 1))));
        for (QPushButton *button : std::as_const(m_forPerson))
            button->setEnabled(!m_household.persons.isEmpty());
    }

    // Without a current row, which gives -1, the first counts; value() then yields an empty person
    // if the list has none.
    int row() const { return std::max(m_list->currentIndex().row(), 0); }

    void add()
    {
        if (PersonDialog(this, {}).exec() == Accepted) {
            ++registered;
            // The size before reading again is the index of the appended person.
            fill(m_household.persons.size());
        }
    }

    void change()
    {
        PersonDialog(this, m_household.persons.value(row())).exec();
        // row() is evaluated before fill() clears the list.
        fill(row());
    }

    void remove()
    {
        const QString name = m_household.persons.value(row()).Name;
        if (mayLose(this, windowTitle(), u"「%1」の登録を削除しますか？"_s.arg(name)))
            storePerson(this, name, {}, {});
        fill(row());
    }

    qdHouseholdWiz m_household{libraryFolder()};
    QTreeWidget *const m_list = new QTreeWidget;
    QList<QPushButton *> m_forPerson;
};
} // namespace

int HouseholdWizDialog(QWidget *owner, int mode)
{
    // Gives 1 or 0 for the one new person; another mode shows the list and gives the number added
    // there.
    if (mode == AddPerson)
        return PersonDialog(owner, {}).exec() == QDialog::Accepted;
    HouseholdDialog dialog(owner);
    dialog.exec();
    return dialog.registered;
}
