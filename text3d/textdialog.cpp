/*
 * Lets the user enter a 3D text and shows the result while it is being edited. The fields
 * themselves hold the state, apart from the colour and the settings at the opening; settings()
 * gathers them anew for the preview, the character sets and the caller. A change of font first
 * refills the character sets and then redraws the preview, other changes just redraw it. accept()
 * checks the entries and keeps the window open when one is refused, so a caller should read
 * settings() after exec() has returned Accepted.
 */
#include "text3d/textdialog.h"

#include "controls/fullfields.h"
#include "controls/pictures.h"
#include "text3d/textpreview.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{

// The writing system decides whether a font offers the set; the code is what the list carries as
// item data and what ends up in the settings. The default sample serves sets without one of their
// own.
struct CharacterSet {
    int code;
    QFontDatabase::WritingSystem system;
    const char *name, *sample = "AaBbYyZz";
};
// The list in the dialog follows this order. Code 0 must stay in the table, because settings()
// gives 0 when the font supports none of the sets and updatePreview() looks that up.
constexpr CharacterSet characterSets[] = {
    {128, QFontDatabase::Japanese, "日本語", "Aaあぁアァ亜宇"},
    {0, QFontDatabase::Latin, "欧文"},
    {238, QFontDatabase::Latin, "中央ヨーロッパ言語", "AaBbAaOo"},
    {161, QFontDatabase::Greek, "ギリシャ語", "AaBbΑαΒβ"},
    {204, QFontDatabase::Cyrillic, "キリル言語", "AaBbБбФф"},
    {134, QFontDatabase::SimplifiedChinese, "簡体字中国語"},
    {136, QFontDatabase::TraditionalChinese, "繁体字中国語", "中文字型範例"},
    {129, QFontDatabase::Korean, "ハングル"},
    {163, QFontDatabase::Vietnamese, "ベトナム語"},
    {222, QFontDatabase::Thai, "タイ語"},
    {177, QFontDatabase::Hebrew, "ヘブライ語"},
    {178, QFontDatabase::Arabic, "アラビア語"},
    {2, QFontDatabase::Symbol, "シンボル", "Symbol"},
};

/// The number at the beginning of the field; it may be typed in full-width digits, and a unit may follow.
std::optional<double> typedNumber(const QComboBox &field)
{
    // At most two digits of exponent, and 31 characters in all, keep the value within the range of
    // a double.
    static const QRegularExpression number(uR"(^\s*[-+]?([0-9]+\.?[0-9]*|\.[0-9]+)([eE][-+]?[0-9]{1,2})?)"_s);
    // Normalizing turns full-width digits, commas and spaces into plain ones, so it must come
    // before the commas are removed. " １２０mm" becomes " 120mm" and gives 120, "1,000" gives 1000,
    // and "abc" gives nothing.
    const QString text = field.currentText().normalized(QString::NormalizationForm_KC).remove(u',');
    const QRegularExpressionMatch match = number.match(text.left(31));
    return match.hasMatch() ? std::optional(match.captured().toDouble()) : std::nullopt;
}

QComboBox *editableList(const char *name, const QStringList &entries, const QString &text)
{
    auto *list = new QComboBox;
    list->setObjectName(name);
    list->setEditable(true);
    list->setInsertPolicy(QComboBox::NoInsert);
    list->addItems(entries);
    // A text that is not among the entries gives index -1, which empties the field. The text is
    // therefore set afterwards, so that a font missing here keeps its name.
    list->setCurrentIndex(list->findText(text));
    list->setEditText(text);
    return list;
}

QComboBox *lengthList(const char *name, const QString &entries, double value)
{
    // Seven digits are enough to show the largest length, 1000000, without an exponent.
    QComboBox *list = editableList(name, entries.split(u' '), QString::number(value, 'g', 7));
    list->setCompleter(nullptr); // it would make 50 of a typed 5
    list->setMinimumContentsLength(7);
    return list;
}

// Bitmap fonts are left out, since the solids are made from outlines.
QStringList outlineFonts()
{
    QStringList names = QFontDatabase::families();
    names.removeIf([](const QString &name) { return !QFontDatabase::isSmoothlyScalable(name); });
    return names;
}

void showAbout(QWidget *owner)
{
    QMessageBox box(QMessageBox::NoIcon, u"３Ｄ文字作成プラグインのバージョン情報"_s,
                    u"３Ｄ文字作成プラグイン Version 1.1\n文字の輪郭から立体のパーツを作ります。"_s, QMessageBox::Ok,
                    owner);
    box.setIconPixmap(owner->windowIcon().pixmap(48));
    box.exec();
}

} // namespace

CQw3DCharDlg::CQw3DCharDlg(const TextSettings &settings) : m_atOpening(settings), m_color(settings.color)
{
    setWindowTitle(u"３Ｄ文字生成プラグイン"_s);
    setWindowIcon(Pictures::icon(u"shape/text"_s));
    // The order matters: filling the character sets and drawing the preview both read all fields
    // through settings(), so these must exist first. The signals are connected after that and
    // cannot reach a half-built window.
    addFields();
    fillCharacterSets();
    updatePreview();
    m_text->selectAll();
    m_text->setFocus();

    limitText(m_text, TextSettings::LongestText);
    connect(m_text, &QPlainTextEdit::textChanged, this, &CQw3DCharDlg::updatePreview);
    // Must be connected before updatePreview(), as slots run in the order of their connection; the
    // preview then sees the character sets of the new font.
    connect(m_font, &QComboBox::currentTextChanged, this, &CQw3DCharDlg::fillCharacterSets);
    for (QComboBox *list : {m_font, m_characterSet, m_height, m_thickness})
        connect(list, &QComboBox::currentTextChanged, this, &CQw3DCharDlg::updatePreview);
    for (QCheckBox *check : {m_bold, m_italic})
        connect(check, &QCheckBox::toggled, this, &CQw3DCharDlg::updatePreview);
    connect(m_colorButton, &QPushButton::clicked, this, &CQw3DCharDlg::chooseColor);
}

void CQw3DCharDlg::addFields()
{
    auto *page = new QVBoxLayout(this);
    auto *grid = new QGridLayout;
    grid->setColumnStretch(4, 1);
    page->addLayout(grid);
    const auto addRow = [grid](int row, const QString &caption, QWidget *field, int columns) {
        auto *label = new QLabel(caption);
        label->setBuddy(field);
        grid->addWidget(label, row, 0, row == 0 ? Qt::AlignTop : Qt::Alignment());
        grid->addWidget(field, row, 1, 1, columns);
    };
    const auto addCheck = [grid](int row, const QString &caption, bool on) {
        auto *check = new QCheckBox(caption);
        check->setChecked(on);
        grid->addWidget(check, row, 3);
        return check;
    };

    addRow(0, u"文字(&C):"_s, m_text = new QPlainTextEdit(m_atOpening.text), 4);
    m_text->setLineWrapMode(QPlainTextEdit::NoWrap);
    // Tab moves on to the next field instead of entering a tab into the text.
    m_text->setTabChangesFocus(true);
    m_text->setFixedHeight(5 * fontMetrics().lineSpacing());
    // The default face name counts as no choice and is replaced by the Japanese font found on this
    // system. Any other name stays, even if the font is not installed.
    const bool unchosen = m_atOpening.faceName.isEmpty() || m_atOpening.faceName == TextSettings().faceName;
    addRow(1, u"フォント(&F):"_s,
           m_font = editableList("font", outlineFonts(), unchosen ? japaneseFaceName() : m_atOpening.faceName), 4);
    m_font->lineEdit()->setMaxLength(TextSettings::LongestFaceName);
    m_font->setMaxVisibleItems(20);
    addRow(2, u"文字セット(&R):"_s, m_characterSet = new QComboBox, 3);
    m_characterSet->setObjectName("characterSet");
    grid->addWidget(m_sample = new QLabel, 2, 4);
    m_sample->setAlignment(Qt::AlignCenter);
    m_sample->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed); // the window keeps its size whatever the font
    m_sample->setFixedHeight(36);
    addRow(3, u"文字高(&H):"_s, m_height = lengthList("height", u"50 100 500 1000 5000"_s, m_atOpening.height), 1);
    addRow(4, u"文字厚(&T):"_s, m_thickness = lengthList("thickness", u"10 50 100 500 1000"_s, m_atOpening.thickness),
           1);
    for (const int row : {3, 4})
        grid->addWidget(new QLabel(u"mm"_s), row, 2);
    grid->setColumnMinimumWidth(2, 48);
    m_bold = addCheck(3, u"太字(&B)"_s, m_atOpening.bold);
    m_italic = addCheck(4, u"斜体(&I)"_s, m_atOpening.italic);
    grid->addWidget(m_colorButton = new QPushButton(u"色(&L)..."_s), 3, 4, Qt::AlignHCenter);
    // Otherwise the button would become the default while it has the focus and take Enter away
    // from OK.
    m_colorButton->setAutoDefault(false);

    page->addWidget(m_preview = new TextPreview, 1);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    page->addWidget(buttons);
    QPushButton *about =
        buttons->addButton(u"3D文字作成プラグインのバージョン情報(&A)..."_s, QDialogButtonBox::ResetRole);
    about->setFlat(true);
    about->setAutoDefault(false);
    buttons->button(QDialogButtonBox::Ok)->setDefault(true);
    connect(about, &QPushButton::clicked, this, [this] { showAbout(this); });
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    new QShortcut(Qt::CTRL | Qt::Key_Return, this, this, &QDialog::accept); // Enter alone begins a line of the text
}

void CQw3DCharDlg::fillCharacterSets()
{
    // Without this, clearing the list and adding the first entry would each redraw the preview
    // halfway through.
    const QSignalBlocker quiet(m_characterSet);
    // Asks for the family that fontOf() chooses, so the list fits the font the sample is drawn
    // with.
    const auto systems = QFontDatabase::writingSystems(fontOf(settings(), 1).families().first());
    m_characterSet->clear();
    for (const CharacterSet &set : characterSets)
        if (systems.contains(set.system))
            m_characterSet->addItem(QString::fromUtf8(set.name), set.code);
}

void CQw3DCharDlg::chooseColor()
{
    // A cancelled colour dialog returns an invalid colour, and the old one stays.
    if (const QColor color = QColorDialog::getColor(m_color, this, u"文字の色"_s); color.isValid())
        m_color = color.rgb();
    updatePreview();
}

void CQw3DCharDlg::updatePreview()
{
    const TextSettings now = settings();
    // The result can be used unchecked: each code in the list comes from the table, and an empty
    // list gives 0, which is in the table too.
    const auto set = std::ranges::find(characterSets, now.characterSet, &CharacterSet::code);
    m_sample->setFont(fontOf(now, 20));
    m_sample->setText(QString::fromUtf8(set->sample));
    QPixmap swatch(m_colorButton->iconSize());
    swatch.fill(QColor(now.color));
    m_colorButton->setIcon(swatch);
    m_preview->setText(now);
}

TextSettings CQw3DCharDlg::settings() const
{
    // The editor separates lines with LF, the settings with CR LF. A text of 1000 line ends thus
    // grows to 2000 characters.
    return {.text = m_text->toPlainText().replace(u'\n', u"\r\n"_s),
            .faceName = m_font->currentText(),
            .bold = m_bold->isChecked(),
            .italic = m_italic->isChecked(),
            .height = usableLength(typedNumber(*m_height).value_or(m_atOpening.height)),
            .thickness = usableLength(typedNumber(*m_thickness).value_or(m_atOpening.thickness)),
            .characterSet = m_characterSet->currentData().toInt(),
            .color = m_color};
}

// Refuses at the first entry that is wrong, with a message and the focus on that field, and
// returns without calling QDialog::accept(), so exec() goes on. Numbers out of range are not
// refused, because settings() limits them.
void CQw3DCharDlg::accept()
{
    // Has to come before the checks, or those characters would be missing from the text that is
    // counted and returned.
    QGuiApplication::inputMethod()->commit(); // characters that are still being converted
    const auto refuse = [this](QWidget *field, const QString &text) {
        QMessageBox::warning(this, windowTitle(), text);
        field->setFocus();
    };
    if (m_text->toPlainText().size() > TextSettings::LongestText)
        return refuse(m_text, u"%1 文字以内で入力してください。"_s.arg(TextSettings::LongestText));
    for (QComboBox *field : {m_height, m_thickness})
        if (!typedNumber(*field)) {
            // Selected, so that the next key replaces the wrong entry.
            field->lineEdit()->selectAll();
            return refuse(field, u"数字を入力してください。"_s);
        }
    QDialog::accept();
}
