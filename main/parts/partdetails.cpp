/*
 * Fills a group box with catalogue data that can only be read and with power data that can be
 * edited. The constructor builds the rows, and building the catalogue rows also collects the
 * product query that the maker's button needs. The power fields are then loaded from the part's
 * attribute block. Edits stay in the widgets and are only reported through the callback until the
 * power data are saved, which reads the block afresh and writes it back if a value differs.
 */
#include "main/parts/partdetails.h"

#include "HostUtil/partsattributes.h"
#include "companions/datacentre.h"
#include "controls/numberedit.h"
#include "engine/blocks.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{

constexpr int powerField(int n) { return PartsAttributeId(PartsFixedBlock, n); }
constexpr int CountedField = powerField(1), UnitFields[] = {powerField(5), powerField(7)};
constexpr std::pair<int, const char16_t *> PowerRows[] = {{powerField(2), u"消費電力(春・秋):"},
                                                          {powerField(3), u"(夏):"},
                                                          {powerField(4), u"(冬):"},
                                                          {powerField(8), u"待機電力:"},
                                                          {powerField(6), u"発電力:"}};

// A part without a block gets an empty one, so callers need no case of their own for it.
PartsAttributeBlock blockOfPart(int part) { return GetPartsAttributeBlock(part).value_or(PartsAttributeBlock()); }

/// With separators of thousands and the note, mostly "円"; what is no number stays as it is.
QString priceText(const QString &price, const QString &note)
{
    bool isNumber = false;
    // The separators go first, as the conversion would not take them: "12800" and "12,800" both
    // become "12,800" plus the note. A text such as "open", or an empty one, comes back without
    // the note. The copy leaves the caller's text alone.
    const double amount = QString(price).remove(u',').toDouble(&isNumber);
    return isNumber ? QLocale(QLocale::Japanese).toString(amount, 'f', 0) + note : price;
}

/// One to four, as many as it needs.
int decimalsOf(double watts)
{
    int decimals = 4;
    // Drops one zero at a time from four decimals: 12.5 starts as "12.5000" and ends as "12.5"
    // with one decimal, 0.125 stops at "0.125" with three. The lower limit keeps one decimal for
    // whole numbers, so 40 gives 1.
    for (QString text = QString::number(watts, 'f', decimals); decimals > 1 && text.endsWith(u'0'); text.chop(1))
        --decimals;
    return decimals;
}

/// The text comes from a service: it shows no pictures, and only its links into the web open.
QWidget *ShowAdPartsView(const QString &text)
{
    class View : public QTextBrowser
    {
        // An empty image answers every request, so nothing named in the text is read from disk or
        // elsewhere.
        QVariant loadResource(int, const QUrl &) override { return QImage(); }
    };
    auto *view = new View;
    view->setObjectName(u"QXAdPartsView1"_s);
    // The browser must not follow links itself; a click then only emits the signal, and the
    // handler below ignores schemes other than the two for the web.
    view->setOpenLinks(false);
    view->setText(text);
    view->setFixedHeight(view->fontMetrics().lineSpacing() * 4 + 12);
    QObject::connect(view, &QTextBrowser::anchorClicked, [](const QUrl &link) {
        if (link.scheme() == "http"_L1 || link.scheme() == "https"_L1)
            QDesktopServices::openUrl(link);
    });
    return view;
}

void focusBy(QKeyCombination keys, QWidget *field)
{
    // The field is the parent of the shortcut, so both go together.
    QObject::connect(new QShortcut(keys, field), &QShortcut::activated, field, qOverload<>(&QWidget::setFocus));
}

} // namespace

PartDetails::PartDetails(int part, const QLineEdit &name, const std::function<void()> &edited)
    : QGroupBox(u"詳細情報"_s), m_part(part), PowerCheck(new QCheckBox(u"電力集計対象にする(&T)"_s))
{
    auto *page = new QVBoxLayout(this);
    auto *columns = new QHBoxLayout;
    page->addLayout(columns);
    if (const QString advertised = AdvertisedParts(name.text()); !advertised.isEmpty())
        page->addWidget(ShowAdPartsView(advertised));
    // Has to run before the maker's button is set up, because it fills `m_product`, whose maker
    // decides whether that button is enabled.
    columns->addLayout(ShowDetailInfo(), 1);
    columns->addSpacing(8);
    auto *power = new QFormLayout;
    power->setLabelAlignment(Qt::AlignRight);
    columns->addLayout(power);
    power->addRow(PowerCheck);
    // `clicked` comes from the user and not from setChecked, so loading the stored state doesn't
    // count as an edit.
    connect(PowerCheck, &QCheckBox::clicked, this, edited);
    for (size_t i = 0; i < PowerText.size(); ++i) {
        NumberEdit *field = PowerText[i] = new NumberEdit;
        field->setObjectName(u"PowerText(%1)"_s.arg(i));
        field->setRange(0, 1e7);
        field->setUnitText(u"W"_s);
        power->addRow(QString::fromUtf16(PowerRows[i].second), field);
        connect(field, &QLineEdit::textEdited, this, edited);
        connect(field, &NumberEdit::valueEdited, this, [field, edited](double watts) {
            // The decimals follow what was typed, so an entry of 0.25 keeps both of its places.
            field->setDecimals(decimalsOf(watts));
            edited();
        });
    }
    auto *GoCGICmd = new QPushButton(u"メーカー情報ページへ(&O)..."_s);
    GoCGICmd->setAutoDefault(false);
    GoCGICmd->setEnabled(!m_product.maker.isEmpty() && hasProductPage());
    power->addRow(GoCGICmd);
    connect(GoCGICmd, &QPushButton::clicked, this, [this, &name] {
        // Read at the click, so a name changed in the meantime is the one passed on. The field is
        // held by reference and has to outlive this box.
        m_product.file = name.text();
        openProductPage(m_product);
    });
    RestoreDetail();
}

QFormLayout *PartDetails::ShowDetailInfo()
{
    enum { Colour = 3, Note = 8, Material = 9 };
    const PartsAttributeBlock block = blockOfPart(m_part);
    // A block with strings is read without fallback, so an item it lacks is not filled from
    // elsewhere. Without strings the query's name stays empty, and the item's name goes where the
    // second name would be.
    const bool extended = !block.strings.isEmpty();
    const auto text = [&](int item) { return GetPartsAttributeEx(block, item, extended ? WithoutFallback : 0); };
    // Trimming removes the space that is left over when one of the two is empty.
    const auto both = [&](int first, int second) { return (text(first) + u' ' + text(second)).trimmed(); };
    m_product = {text(ItemMaker),
                 text(ItemNumber),
                 extended ? text(ItemName) : QString(),
                 text(extended ? ItemSecondName : ItemName),
                 {}};
    // For a discontinued product the note takes the place of the price, whatever amount is stored.
    const QString price =
        text(ItemPriceNote) == Discontinued ? text(ItemPriceNote) : priceText(text(ItemPrice), text(ItemPriceNote));
    QPalette readOnly = palette();
    readOnly.setColor(QPalette::Base, readOnly.color(QPalette::Window));
    auto *rows = new QFormLayout;
    const std::pair<QString, QString> lines[] = {{u"メーカー名"_s, m_product.maker},
                                                 {u"名称"_s, both(ItemName, ItemSecondName)},
                                                 {u"色・材質"_s, both(Colour, Material)},
                                                 {u"型番"_s, m_product.number},
                                                 {u"価格"_s, price}};
    for (const auto &[label, value] : lines) {
        auto *field = new QLineEdit(value);
        // The row count is taken before the row is added, so the names run from URLText(0) to
        // URLText(4).
        field->setObjectName(u"URLText(%1)"_s.arg(rows->rowCount()));
        field->setReadOnly(true);
        // The Tab key passes over these fields; a click still allows their text to be selected and
        // copied.
        field->setFocusPolicy(Qt::ClickFocus);
        field->setCursorPosition(0);
        rows->addRow(label, field);
    }
    // At this point the last row is the price. Once the remarks are added it no longer is, so this
    // has to stay before them.
    focusBy(Qt::ALT | Qt::Key_1, rows->itemAt(rows->rowCount() - 1, QFormLayout::FieldRole)->widget());
    auto *remarks = new QPlainTextEdit(both(Note, ItemRemarks));
    remarks->setReadOnly(true);
    remarks->setFocusPolicy(Qt::ClickFocus);
    remarks->setPalette(readOnly);
    remarks->setFrameShape(QFrame::NoFrame);
    remarks->setFixedHeight(fontMetrics().lineSpacing() * 2 + 8);
    rows->addRow(u"備考"_s, remarks);
    focusBy(Qt::ALT | Qt::Key_2, remarks);
    return rows;
}

void PartDetails::RestoreDetail()
{
    const PartsAttributeBlock block = blockOfPart(m_part);
    PowerCheck->setChecked(GetPartsAttributeVar(block, CountedField).toInt() != 0);
    for (size_t i = 0; i < PowerText.size(); ++i) {
        const double watts = GetPartsAttributeVar(block, PowerRows[i].first).toDouble();
        // The decimals come first, so the field already has the places the value needs when it
        // arrives.
        PowerText[i]->setDecimals(decimalsOf(watts));
        PowerText[i]->setValue(watts);
    }
}

void PartDetails::SavePowerData() const
{
    PartsAttributeBlock block = blockOfPart(m_part);
    // Each comparison is made before the new value goes into the block; afterwards the two would
    // be equal and no change would be noticed.
    bool changed = PowerCheck->isChecked() != (GetPartsAttributeVar(block, CountedField).toInt() != 0);
    SetPartsAttributeVar(block, CountedField, int(PowerCheck->isChecked()));
    for (size_t i = 0; i < PowerText.size(); ++i) {
        changed |= PowerText[i]->value() != GetPartsAttributeVar(block, PowerRows[i].first).toDouble();
        SetPartsAttributeVar(block, PowerRows[i].first, PowerText[i]->value());
    }
    // A missing unit is filled in, but that doesn't count as a change: it is stored only together
    // with an edited value.
    for (const int unit : UnitFields)
        if (GetPartsAttribute(block, unit).isEmpty())
            SetPartsAttribute(block, unit, u"W"_s);
    if (changed)
        UpdatePartsAttributeBlock(block, PartsFixedBlock);
}
