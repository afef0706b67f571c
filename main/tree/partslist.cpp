/*
 * Collects the counted parts below a chosen root and writes them as a filled copy of a workbook
 * form, as CSV or as text in fixed columns. The dialog picks format, range and target; on OK its
 * done() calls output(), which checks the input, has partsList() gather the lines and hands them
 * to csvOf(), textOf() or cellsOf(). Those three only convert, while the dialog does the writing
 * and the warnings. The result of output() decides whether the dialog closes. Places and form of
 * the workbook are kept in the user's settings.
 */
#include "main/tree/partslist.h"

#include "HostUtil/partsattributes.h"
#include "controls/fielddialog.h"
#include "controls/maylose.h"
#include "main/foundation/openfile.h"
#include "main/foundation/product.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/tree/anyfile.h"
#include "office/programs.h"
#include "platform/codepage.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/usersettings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace Tree
{
namespace
{

// The pair goes first, so that a Windows line break becomes one space and not two.
QString oneLine(QString text) { return text.replace(u"\r\n"_s, u" "_s).replace(u'\r', u' ').replace(u'\n', u' '); }

/// The format has no quotes; they come in only where a reader would take the text for something else.
QString csvField(const QString &value)
{
    // A comma would start a new column, so it becomes a space. A text such as =A1 gets an
    // apostrophe in front, while -5 is a number and stays, as does a single sign.
    QString text = oneLine(value).replace(u',', u' ');
    bool isNumber = false;
    text.toDouble(&isNumber);
    if (!isNumber && text.size() > 1 && u"=+-@"_s.contains(text[0]))
        text.prepend(u'\'');
    // Quotes inside are doubled and the field is enclosed: 5" pipe becomes "5"" pipe".
    return text.contains(u'"') ? u'"' + text.replace(u'"', u"\"\""_s) + u'"' : text;
}

QString standardForm() { return userDataFolder() + u"/SAMPLE/集計表.xlsx"_s; }

QString Qmb_GetExcelPath()
{
    // A program that the user has set for this ending wins over the one the system names. An empty
    // result disables the spreadsheet output.
    const QString own = storedText("RunObject", ".xlsx");
    return own.isEmpty() ? office::programFor(standardForm()) : own;
}

class ATR_TOTAL : public FieldDialog
{
public:
    ATR_TOTAL();
    // OK closes the dialog only if output() agrees, so after a failed check or a refused overwrite
    // the entries are still there. Cancel passes straight through.
    void done(int result) override
    {
        if (result != Accepted || output())
            QDialog::done(result);
    }

private:
    // The values are the positions of the option buttons, and those of Scope also index the roots
    // in output(); the orders must stay the same.
    enum Output { Spreadsheet, Csv, Text };
    enum Scope { Whole, Level, Selection };
    QString path() const { return PathText->text().trimmed(); }
    void chooseOutput(int output);
    void browse();
    bool output();
    void Qmb_ExelLink(const PartsList &list);
    bool save(const QByteArray &content);
    bool write(const QString &file, const QByteArray &content);
    void warn(const QString &text, const QString &title = ProductTitle);

    int m_output = Csv, m_scope = Whole;
    ListPlaces m_places;
    QLineEdit *PathText = new QLineEdit;
};

// Rows and columns alternate, and the grid in the constructor relies on it. The same table serves
// for loading and for saving.
constexpr std::pair<const char *, int ListPlaces::*> PlaceSettings[] = {{"StartR", &ListPlaces::StartR},
                                                                        {"StartC", &ListPlaces::StartC},
                                                                        {"SumR", &ListPlaces::SumR},
                                                                        {"SumC", &ListPlaces::SumC}};

ATR_TOTAL::ATR_TOTAL() : FieldDialog(MainWindow::instance())
{
    setWindowTitle(u"パーツリスト出力"_s);
    const auto outputs = m_fields.options(
        {u"MS-Excel起動"_s, u"CSV形式で出力"_s, u"テキスト出力"_s}, [this] { return m_output; },
        [this](int output) { chooseOutput(output); });
    const auto scopes = m_fields.options(
        {u"全体を集計"_s, u"表示中の階層以下を集計"_s, u"選択中のパーツ以下を集計"_s}, [this] { return m_scope; },
        [this](int scope) { m_scope = scope; });
    auto *choices = new QHBoxLayout;
    for (const auto &[title, options] : {std::pair(u"出力形式"_s, outputs), {u"集計範囲"_s, scopes}}) {
        auto *column = new QVBoxLayout;
        for (QRadioButton *option : options)
            column->addWidget(option);
        choices->addWidget(framed(title, column));
    }
    const bool hasProgram = !Qmb_GetExcelPath().isEmpty();
    outputs[Spreadsheet]->setEnabled(hasProgram);
    // At the top level this range would be the same as the whole.
    scopes[Level]->setEnabled(EditSelection.CurrentParts != 0);
    scopes[Selection]->setEnabled(EditSelection.SelectedParts >= 0);
    chooseOutput(hasProgram ? Spreadsheet : Csv);

    auto *file = new QHBoxLayout;
    auto *label = new QLabel;
    auto *RefaCmd = new QPushButton;
    PathText->setObjectName(u"PathText"_s);
    PathText->setMinimumWidth(300);
    for (QWidget *widget : QList<QWidget *>{label, PathText, RefaCmd})
        file->addWidget(widget);
    connect(RefaCmd, &QPushButton::clicked, this, &ATR_TOTAL::browse);

    auto *grid = new QGridLayout;
    for (int i = 0; const auto &[name, member] : PlaceSettings) {
        // A missing setting leaves the default of ListPlaces, and one out of range is pulled in,
        // so 0 becomes 1.
        m_places.*member = std::clamp(storedNumber("ExcelLink", name).value_or(m_places.*member), 1, 32767);
        NumberEdit *field = m_fields.count(m_places.*member, 1, 32767);
        field->setUnitText(i % 2 ? u"列"_s : u"行"_s);
        // The four fields fill two lines: entries 0 and 1 the start, 2 and 3 the total, each line
        // labelled at its first field.
        if (i % 2 == 0)
            grid->addWidget(new QLabel(i ? u"合計 :"_s : u"開始 :"_s), i / 2, 0);
        grid->addWidget(field, i / 2, 1 + i % 2);
        ++i;
    }
    grid->addWidget(
        new QLabel(u"帳票マスター(.xlsx)の写しに、開始位置から名称・品番・金額・数量・小計を書き込みます。"_s), 2, 0, 1,
        4);
    grid->setColumnStretch(3, 1);
    QGroupBox *settings = framed(u"MS-Excel出力の環境設定"_s, grid);
    m_fields.onShow([=, this] {
        label->setText(m_output == Spreadsheet ? u"帳票マスター"_s : u"出力ﾌｧｲﾙ"_s);
        RefaCmd->setText(m_output == Spreadsheet ? u"参照"_s : u"設定"_s);
        settings->setEnabled(m_output == Spreadsheet);
    });
    auto *page = new QVBoxLayout;
    page->addLayout(choices);
    page->addLayout(file);
    page->addWidget(settings);
    setContent(page, true);
}

void ATR_TOTAL::chooseOutput(int output)
{
    // Changing the format replaces the path: the spreadsheet gets the stored form or the standard
    // one, the others start empty. A form is read while the other files are written, so a path
    // must not carry over.
    m_output = output;
    const QString form = storedText("ExcelLink", "File");
    PathText->setText(output != Spreadsheet ? QString() : form.isEmpty() ? standardForm() : form);
}

void ATR_TOTAL::browse()
{
    const QString file =
        m_output == Spreadsheet
            ? QFileDialog::getOpenFileName(this, u"帳票マスター選択"_s, path(), u"エクセルファイル (*.xlsx)"_s)
            : Etc_File::ShowSaveAnyFileDialog(this, m_output == Csv ? u"パーツリスト.csv"_s : u"パーツリスト.txt"_s);
    // Cancelling the file dialog returns an empty name and leaves the path alone.
    if (!file.isEmpty())
        PathText->setText(file);
}

/// Whether the dialog is done.
bool ATR_TOTAL::output()
{
    if (path().isEmpty()) {
        warn(u"ファイル名を入力してください"_s, u"ファイル名チェック"_s);
        return false;
    }
    if (!checkNumbers(this))
        return false;
    // Indexed by Scope; 0 is the root of the whole scene.
    const int roots[] = {0, EditSelection.CurrentParts, EditSelection.SelectedParts};
    const PartsList list = partsList(roots[m_scope]);
    if (list.empty()) {
        warn((m_scope == Whole ? QString() : u"指定した階層には"_s) + u"集計可能なパーツがありません。"_s);
        // With nothing to list, the dialog closes after the warning.
        return true;
    }
    if (m_output != Spreadsheet)
        return save(m_output == Csv ? csvOf(list) : textOf(list));
    // Stored before the workbook is made, so the choices are kept even if that fails.
    setSetting("ExcelLink", "File", path());
    for (const auto &[name, member] : PlaceSettings)
        setSetting("ExcelLink", name, m_places.*member);
    Qmb_ExelLink(list);
    // The dialog stays open after a spreadsheet, whether or not it worked; CSV and text close it
    // once saved.
    return false;
}

void ATR_TOTAL::Qmb_ExelLink(const PartsList &list)
{
    // Only the standard form is made when missing, and its folder before it. Another missing path
    // leads to the warning below.
    if (path() == standardForm() && !QFile::exists(path()) && QDir().mkpath(QFileInfo(path()).path()))
        office::writePartsListForm(path());
    QFile form(path());
    if (!form.open(QFile::ReadOnly) || form.size() == 0)
        return warn(u"ファイルが存在しません。"_s);
    const QByteArray book = office::filledWorkbook(form.readAll(), cellsOf(list, m_places));
    if (book.isEmpty())
        return warn(u"帳票マスターを読み込めません。\nExcel ブック形式(.xlsx)で保存したファイルを指定してください。"_s);
    // The user may go on working in the copy and save it, so none is ever written over.
    const QString folder = userDataFolder() + u"/パーツリスト"_s;
    const QString stem = folder + u"/パーツリスト_"_s + QDate::currentDate().toString(u"yyyyMMdd"_s);
    QDir().mkpath(folder);
    QString copy = stem + u".xlsx"_s;
    // The first copy of a day has no number, the next ones get _2, _3 and so on, up to the first
    // free name.
    for (int number = 2; QFile::exists(copy); ++number)
        copy = stem + u"_%1.xlsx"_s.arg(number);
    if (write(copy, book))
        RX_MAIN::OpenWithAssociatedApp(copy);
}

bool ATR_TOTAL::save(const QByteArray &content)
{
    // A bare name such as list.csv lands in the documents folder; filePath returns an absolute
    // path unchanged.
    const QString file = QDir(QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation)).filePath(path());
    // An empty file is replaced without asking. A refusal returns false and so keeps the dialog
    // open.
    if (QFileInfo(file).isFile() && QFileInfo(file).size() > 0 &&
        !mayLose(this, ProductTitle, u"ファイルが存在します。\n上書きしてもよろしいですか"_s))
        return false;
    return write(file, content);
}

bool ATR_TOTAL::write(const QString &file, const QByteArray &content)
{
    const bool written = replaceFile(file, content) == WriteResult::Done;
    if (!written)
        warn(u"パーツリストを書き込めませんでした。\n"_s + file);
    return written;
}

void ATR_TOTAL::warn(const QString &text, const QString &title)
{
    QMessageBox box(QMessageBox::Warning, title, text, QMessageBox::Ok, this);
    box.setTextFormat(Qt::PlainText);
    box.exec();
}

} // namespace

PartsList partsList(int root)
{
    PartsList list;
    // Identical parts come as one block whose merged count is the quantity. Commas leave the price
    // here, as csvField would turn 1,200 into 1 200.
    for (const PartsAttributeBlock &block : CollectPartsAttributeBlocks(root, OnlyCounted | MergeIdentical))
        list.push_back({GetPartsAttribute(block, ItemName), GetPartsAttribute(block, ItemNumber),
                        GetPartsAttribute(block, ItemPrice).remove(u','), GetPartsAttribute(block, ItemRemarks),
                        block.mergedCount});
    return list;
}

QByteArray csvOf(const PartsList &list)
{
    QString text = u"名称,品番,金額,数量\r\n"_s;
    // All four values go into one arg call, so a %1 inside a name isn't taken for a placeholder.
    for (const ListLine &line : list)
        text += u"%1,%2,%3,%4\r\n"_s.arg(csvField(line.name), csvField(line.number), csvField(line.price),
                                         QString::number(line.quantity));
    return toCp932(text);
}

QByteArray textOf(const PartsList &list)
{
    const auto columns = [](const ListLine &line) {
        // Padding comes after the conversion, so widths count bytes: 名称 takes four and gets 44
        // spaces in a column of 48. Longer text isn't cut and pushes the rest to the right.
        const auto column = [](const QString &text, int width) {
            return toCp932(oneLine(text)).leftJustified(width) + "  ";
        };
        return QByteArray(column(line.name, 48) + column(line.number, 48) + column(line.price, 16) +
                          column(line.remarks, 144));
    };
    // The headings pass through the same columns as the data; their quantity of 0 isn't printed.
    QByteArray text = columns({u"名称"_s, u"品番"_s, u"金額"_s, u"備考"_s, 0}) + toCp932(u"数量\r\n"_s);
    for (const ListLine &line : list)
        text += ' ' + columns(line) + QByteArray::number(line.quantity) + "\r\n";
    return text;
}

std::vector<office::Cell> cellsOf(const PartsList &list, const ListPlaces &places)
{
    using office::cellAddress;
    // Five neighbouring columns: from StartC 2, the name is in 2, the number in 3, the price in 4,
    // the quantity in 5 and the amount in 6.
    const int name = places.StartC, price = name + 2, quantity = name + 3, amount = name + 4;
    std::vector<office::Cell> cells;
    int row = places.StartR;
    double total = 0;
    for (const ListLine &line : list) {
        bool priced = false;
        // The normalisation turns full-width digits and commas into plain ones, so it must come
        // before the commas are removed: １，２００ becomes 1200.
        const double typed = line.price.normalized(QString::NormalizationForm_KC).remove(u',').toDouble(&priced);
        priced = priced && std::isfinite(typed);
        const double each = priced ? std::nearbyint(typed) : 0;
        cells.push_back({row, name, line.name});
        cells.push_back({row, name + 1, line.number});
        // A price that isn't a number leaves its cell out, and the line adds 0 to the total.
        if (priced)
            cells.push_back({row, price, {}, each});
        cells.push_back({row, quantity, {}, line.quantity});
        // The cell carries both the computed value and the formula for it.
        cells.push_back(
            {row, amount, {}, each * line.quantity, cellAddress(row, price) + u'*' + cellAddress(row, quantity)});
        total += each * line.quantity;
        ++row;
    }
    // The list must not be empty, or the range would end above its start; output() sees to that.
    // With StartR 5 and three lines, row ends at 8: the sum covers 5 to 7 and stands in row 9,
    // after a blank one.
    const QString sum = u"SUM(%1:%2)"_s.arg(cellAddress(places.StartR, amount), cellAddress(row - 1, amount));
    cells.push_back({row + 1, amount, {}, total, sum});
    cells.push_back({places.SumR, places.SumC, {}, total, sum});
    return cells;
}

void exportPartsList() { ATR_TOTAL().exec(); }

} // namespace Tree
