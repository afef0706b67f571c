/*
 * Builds a settings page out of widgets that show stored values, and writes back those that the
 * user has changed. A group() comes first, as it makes the form that the following rows go into.
 * The methods for a single setting fill their widget and hand it to bind(), which adds it through
 * row() together with a callback in m_stores. store() runs these callbacks in the order in which
 * they were added. alignFields() measures the captions that exist by then, so it belongs after the
 * last row.
 */
#include "main/commands/settingspage.h"

#include "controls/numberedit.h"
#include "controls/slider.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

static constexpr int FieldWidth = 130;

SettingsPage::SettingsPage() : m_column(new QVBoxLayout(this)) { m_column->addStretch(); }

void SettingsPage::group(const QString &title)
{
    auto *frame = new QGroupBox(title);
    m_form = new QFormLayout(frame);
    m_form->setFieldGrowthPolicy(QFormLayout::ExpandingFieldsGrow);
    // The stretch from the constructor has to stay last to keep the frames at the top. With one
    // frame and the stretch count() is 2, so the next frame goes in at 1.
    m_column->insertWidget(m_column->count() - 1, frame);
}

void SettingsPage::row(const QString &caption, QWidget *field, std::function<void()> store)
{
    if (caption.isEmpty())
        m_form->addRow(field);
    else
        m_form->addRow(caption, field);
    m_stores.push_back(std::move(store));
}

void SettingsPage::note(const QString &text)
{
    auto *label = new QLabel(text);
    label->setWordWrap(true);
    label->setForegroundRole(QPalette::PlaceholderText);
    m_form->addRow(label);
}

// `shown` starts as what the filled widget gives back, not as the stored value, so the field must
// have its value before this call. A stored 500 in a field that ends at 300 shows 300; store()
// finds 300 again and leaves the 500 alone. The exchange remembers the last value, so a second
// store() without an edit writes nothing.
void SettingsPage::bind(const auto &setting, const QString &caption, QWidget *field, auto value)
{
    field->setObjectName(setting.name);
    row(caption, field, [setting, value, shown = value()]() mutable {
        if (const auto now = value(); std::exchange(shown, now) != now)
            setting.set(now);
    });
}

QCheckBox *SettingsPage::check(const NumberSetting &setting, const QString &caption, int on, int off)
{
    auto *box = new QCheckBox(caption);
    // Any number but 0 counts as set. With `on` 0 and `off` 1, a stored 1 gives true == false, and
    // the box is clear.
    box->setChecked((setting.peek() != 0) == (on != 0));
    bind(setting, {}, box, [=] { return box->isChecked() ? on : off; });
    return box;
}

QComboBox *SettingsPage::choice(const NumberSetting &setting, const QString &caption,
                                const QList<std::pair<int, QString>> &values)
{
    auto *list = new QComboBox;
    for (const auto &[value, text] : values)
        list->addItem(text, value);
    const int present = setting.peek();
    // Taken in 64 bits, because the difference of two distant ints can overflow. For a stored 30
    // among 10, 20 and 40 the distances are 20, 10 and 10; the first of equals wins, so 20 is
    // shown.
    const auto distance = [present](const auto &value) { return std::abs(qint64(value.first) - present); };
    const auto nearest = std::ranges::min_element(values, {}, distance);
    list->setCurrentIndex(int(nearest - values.begin()));
    bind(setting, caption, list, [list] { return list->currentData().toInt(); });
    return list;
}

NumberEdit *SettingsPage::number(const NumberSetting &setting, const QString &caption, int least, int most,
                                 const QString &unit)
{
    auto *field = new NumberEdit;
    field->setRange(least, most);
    field->setUnitText(unit);
    field->setValue(std::clamp(setting.peek(), least, most));
    field->setFixedWidth(FieldWidth);
    bind(setting, caption, field, [field] { return qRound(field->value()); });
    return field;
}

NumberEdit *SettingsPage::decimal(const TextSetting &setting, const QString &caption, NumberEdit *field, double present,
                                  double least, double most)
{
    field->setRange(least, most);
    field->setValue(std::clamp(present, least, most));
    field->setFixedWidth(FieldWidth);
    // Twelve significant digits drop the noise of binary fractions: 0.1 + 0.2 is stored as 0.3.
    // The decimal point doesn't depend on the locale.
    bind(setting, caption, field, [field] { return QString::number(field->value(), 'g', 12); });
    return field;
}

QWidget *SettingsPage::slider(const NumberSetting &setting, const QString &caption, int most)
{
    auto *slider = new SliderControl;
    slider->setRange(0, most);
    slider->setSingleStep(5);
    slider->setPageStep(most / 8);
    slider->setTicks(0);
    slider->setValue(setting.peek());
    slider->setFixedWidth(220);
    bind(setting, caption, slider, [slider] { return slider->value(); });
    return slider;
}

void SettingsPage::folders(const QString &name, const QStringList &present, int most,
                           std::function<void(const QStringList &)> store)
{
    auto *list = new QListWidget;
    list->setObjectName(name);
    list->addItems(present);
    list->setTextElideMode(Qt::ElideMiddle);
    list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    list->setFixedHeight(62); // four such lists share a page of a small screen
    auto *add = new QPushButton(u"追加..."_s), *remove = new QPushButton(u"削除"_s);
    const auto update = [=] {
        // A list that comes with more than `most` folders keeps them; it just can't grow.
        add->setEnabled(list->count() < most);
        remove->setEnabled(list->currentItem());
    };
    update();
    connect(list, &QListWidget::currentRowChanged, this, update);
    connect(add, &QPushButton::clicked, this, [=, this] {
        const QString folder = QFileDialog::getExistingDirectory(this, u"フォルダーの追加"_s, QDir::homePath());
        // A cancelled dialog gives an empty name.
        if (!folder.isEmpty() && list->findItems(folder, Qt::MatchExactly).isEmpty())
            list->addItem(folder);
        // Adding need not change the current row, so the list's signal alone wouldn't disable the
        // button at the limit.
        update();
    });
    connect(remove, &QPushButton::clicked, this, [=] {
        // Deleting an item also takes it out of the list.
        delete list->currentItem();
        update();
    });

    auto *field = new QWidget;
    auto *grid = new QGridLayout(field);
    grid->setContentsMargins({});
    grid->addWidget(list, 0, 0, 2, 1);
    grid->addWidget(add, 0, 1);
    grid->addWidget(remove, 1, 1);
    row({}, field, [list, store, shown = present]() mutable {
        QStringList folders;
        for (int i = 0; i < list->count(); ++i)
            folders += list->item(i)->text();
        if (std::exchange(shown, folders) != folders)
            store(folders);
    });
}

void SettingsPage::dependOn(QCheckBox *box, const QList<QWidget *> &fields)
{
    // Captions are looked up in the current form, so this has to come before the next group(). A
    // row without a caption gives null. The state is set here as well, since `toggled` reports
    // later changes only.
    for (QWidget *field : fields)
        for (QWidget *part : {field, m_form->labelForField(field)})
            if (part) {
                part->setEnabled(box->isChecked());
                connect(box, &QCheckBox::toggled, part, &QWidget::setEnabled);
            }
}

void SettingsPage::alignFields()
{
    QList<QLabel *> captions = findChildren<QLabel *>();
    // addRow() makes the field the buddy of its caption. Notes have no buddy, and their long text
    // would widen the column for all.
    captions.removeIf([](const QLabel *label) { return !label->buddy(); });
    int widest = 0;
    for (const QLabel *caption : captions)
        widest = std::max(widest, caption->sizeHint().width());
    for (QLabel *caption : captions)
        caption->setMinimumWidth(widest);
}

void SettingsPage::store() const
{
    for (const auto &store : m_stores)
        store();
}
