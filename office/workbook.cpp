/*
 * Fills cells into an .xlsx by editing its XML in memory, and separately writes a new form with
 * libxlsxwriter. For filling, the zip becomes a map from paths to contents, firstSheet finds the
 * path of the sheet, Sheet parses and changes it, and the map is zipped again. Contents that no
 * step touches are carried over byte for byte. Failure travels as emptiness: an unreadable zip
 * gives an empty map, so the sheet has no data element and the result is empty.
 */
#include "office/workbook.h"

#include <QDomDocument>
#include <QFile>
#include <QMap>
#include <QRegularExpression>
#include <archive.h>
#include <archive_entry.h>
#include <map>
#include <memory>
#include <xlsxwriter.h>

using namespace Qt::StringLiterals;

namespace office
{
namespace
{

using Package = QMap<QString, QByteArray>;
// In bytes, 256 MiB, for the unpacked contents of all entries together; a small zip can expand to
// far more than its own size.
constexpr qsizetype LargestPackage = 256 << 20;

// All or nothing: a read error, a cut-off archive or too much content gives an empty package,
// never a part of one.
Package unpacked(const QByteArray &zip)
{
    const std::unique_ptr<archive, decltype(&archive_read_free)> reader(archive_read_new(), archive_read_free);
    archive_read_support_format_zip(reader.get());
    if (archive_read_open_memory(reader.get(), zip.constData(), size_t(zip.size())) != ARCHIVE_OK)
        return {};
    Package package;
    qsizetype total = 0;
    archive_entry *entry = nullptr;
    int status = 0;
    while ((status = archive_read_next_header(reader.get(), &entry)) == ARCHIVE_OK) {
        if (archive_entry_filetype(entry) != AE_IFREG)
            continue;
        // The entry is made even for a file without bytes, so that one is packed again too.
        QByteArray &content = package[QString::fromUtf8(archive_entry_pathname(entry))];
        char piece[16384];
        while (const la_ssize_t size = archive_read_data(reader.get(), piece, sizeof piece)) {
            // A negative size is a read error. The total is checked before the piece is stored.
            if (size < 0 || (total += size) > LargestPackage)
                return {};
            content.append(piece, size);
        }
    }
    // The loop also stops at errors; only the end-of-archive status means that everything was
    // read.
    return status == ARCHIVE_EOF ? package : Package();
}

// Entries are written in the order of the map's keys, which puts "[Content_Types].xml" before
// "_rels/" and "xl/". An empty result means failure.
QByteArray packed(const Package &package)
{
    QByteArray zip;
    const std::unique_ptr<archive, decltype(&archive_write_free)> writer(archive_write_new(), archive_write_free);
    archive_write_set_format_zip(writer.get());
    // Keeps the last block from being padded, so the bytes end where the zip ends.
    archive_write_set_bytes_in_last_block(writer.get(), 1);
    const auto append = [](archive *, void *to, const void *bytes, size_t size) {
        static_cast<QByteArray *>(to)->append(static_cast<const char *>(bytes), qsizetype(size));
        return la_ssize_t(size);
    };
    // After the first failure nothing more is written, but the loop goes on and frees each entry
    // it makes.
    bool sound = archive_write_open(writer.get(), &zip, nullptr, append, nullptr) == ARCHIVE_OK;
    for (auto file = package.begin(); file != package.end(); ++file) {
        archive_entry *entry = archive_entry_new();
        archive_entry_set_pathname(entry, file.key().toUtf8().constData());
        archive_entry_set_mode(entry, AE_IFREG | 0644);
        archive_entry_set_size(entry, file->size());
        sound = sound && archive_write_header(writer.get(), entry) == ARCHIVE_OK &&
                archive_write_data(writer.get(), file->constData(), size_t(file->size())) == file->size();
        archive_entry_free(entry);
    }
    // Closing writes the zip's directory, so it has to come before `zip` is returned, and its own
    // failure counts as well.
    return archive_write_close(writer.get()) == ARCHIVE_OK && sound ? zip : QByteArray();
}

// Parsed without namespace processing: names keep their prefixes, which is why firstSheet can ask
// for "r:id".
QDomDocument parsed(const QByteArray &xml)
{
    QDomDocument document;
    document.setContent(xml);
    return document;
}

// An empty tag takes every child element. A null parent gives an empty list, so a sheet without
// "cols" needs no special case.
QList<QDomElement> childrenOf(const QDomElement &parent, const QString &tag = {})
{
    QList<QDomElement> children;
    for (QDomElement child = parent.firstChildElement(tag); !child.isNull(); child = child.nextSiblingElement(tag))
        children.append(child);
    return children;
}

const QString Relations = u"xl/_rels/workbook.xml.rels"_s;

// The first sheet is the first one listed in workbook.xml, whatever its file is called. Its r:id,
// say "rId1", leads to the relation with that Id, and a target "worksheets/sheet1.xml" becomes
// "xl/worksheets/sheet1.xml". A target with a leading slash counts from the root of the package
// and only loses the slash.
QString firstSheet(const Package &package)
{
    const QDomDocument book = parsed(package[u"xl/workbook.xml"_s]), relations = parsed(package[Relations]);
    const QString id = book.documentElement().firstChildElement(u"sheets"_s).firstChildElement().attribute(u"r:id"_s);
    for (const QDomElement &relation : childrenOf(relations.documentElement()))
        if (const QString target = relation.attribute(u"Target"_s); relation.attribute(u"Id"_s) == id)
            return target.startsWith(u'/') ? target.mid(1) : u"xl/"_s + target;
    return {};
}

/// The list of the cells with formulas would be wrong now; a spreadsheet program makes it anew.
void dropCalculationChain(Package &package)
{
    // Matches one self-closing element that mentions the chain, as [^<>] can't run into a
    // neighbour. The content type and the relation have to go along with the file, or the package
    // would name something it doesn't contain.
    static const QRegularExpression mention(u"<[^<>]*calcChain[^<>]*/>"_s);
    if (package.remove(u"xl/calcChain.xml"_s))
        for (const QString &name : {u"[Content_Types].xml"_s, Relations})
            package[name] = QString::fromUtf8(package[name]).remove(mention).toUtf8();
}

// Letters are digits from 1 to 26, without a zero: "AB12" gives 1 * 26 + 2 = 28. Three characters
// are enough, because the last column of the format is XFD. Expects capital letters.
int columnOf(const QString &address)
{
    int column = 0;
    for (const QChar letter : address.left(3))
        if (letter.isLetter())
            column = column * 26 + letter.unicode() - u'A' + 1;
    return column;
}

/// What a formula becomes when it is filled so far down and to the right.
QString filledOn(const QString &formula, int rows, int columns)
{
    // Quoted texts and sheet names come first among the alternatives, so a reference inside them
    // is swallowed and not shifted. The conditions around the last alternative keep out parts of
    // longer names, functions like "LOG10(" and sheet names before "!".
    static const QRegularExpression reference(
        u"\"[^\"]*\"|'[^']*'|(?<![\\w.$])(\\$?)([A-Z]{1,3})(\\$?)([0-9]+)(?![\\w.(!])"_s,
        QRegularExpression::UseUnicodePropertiesOption);
    QString result;
    qsizetype end = 0;
    for (const QRegularExpressionMatch &match : reference.globalMatch(formula)) {
        if (match.capturedLength(4) == 0) // a text, or the name of a sheet
            continue;
        // A "$" pins its part. Filled 3 down and 1 to the right, "$A1+B$2" becomes "$A4+C$2".
        const int column = columnOf(match.captured(2)) + (match.capturedLength(1) ? 0 : columns);
        const int row = match.captured(4).toInt() + (match.capturedLength(3) ? 0 : rows);
        result += formula.mid(end, match.capturedStart() - end) + match.captured(1) +
                  cellAddress(1, column).chopped(1) + match.captured(3) + QString::number(row);
        end = match.capturedEnd();
    }
    return result + formula.mid(end);
}

// Indexes a worksheet's XML by row and column. The elements in the index are handles to the nodes
// of the document, so a change to one changes the document. Call set as often as needed and xml at
// the end: cells and rows that are new hang in the index only until xml puts them into the tree.
class Sheet
{
public:
    explicit Sheet(const QByteArray &xml)
        : m_document(parsed(xml)), m_data(m_document.documentElement().firstChildElement(u"sheetData"_s)),
          m_columns(childrenOf(m_document.documentElement().firstChildElement(u"cols"_s)))
    {
        QDomElement sheet = m_document.documentElement();
        // The used range, like "spans" on the rows below, is optional and could be wrong once
        // cells are added.
        sheet.removeChild(sheet.firstChildElement(u"dimension"_s));
        int row = 0;
        for (QDomElement line : childrenOf(m_data)) {
            // The number is optional: a row without one follows the row before it, so after row 5
            // comes 6. Cells without an address are counted the same way.
            row = line.attribute(u"r"_s, QString::number(row + 1)).toInt();
            line.removeAttribute(u"spans"_s);
            m_rows[row].element = line;
            int column = 0;
            for (QDomElement cell : childrenOf(line, u"c"_s)) {
                column = cell.hasAttribute(u"r"_s) ? columnOf(cell.attribute(u"r"_s)) : column + 1;
                m_rows[row].cells[column] = cell;
                if (!cell.firstChildElement(u"f"_s).isNull()) // without a result, the form's formulas are worked out
                    cell.removeChild(cell.firstChildElement(u"v"_s));
            }
        }
    }
    bool isSound() const { return !m_data.isNull(); }

    // Replaces the cell, or makes it along with its row. Setting the same cell again replaces the
    // earlier content and keeps its style.
    void set(const Cell &cell)
    {
        QDomElement &place = m_rows[cell.row].cells[cell.column];
        // Has to happen while the old cell still has its formula.
        handOnFormula(place, cell.row, cell.column);
        QDomElement element = m_document.createElement(u"c"_s);
        // A cell of the form keeps its look; a new one takes that of its column.
        element.setAttribute(u"s"_s, place.isNull() ? columnStyle(cell.column) : place.attribute(u"s"_s, u"0"_s));
        place.parentNode().removeChild(place);
        place = element;
        // The format wants the formula before the value.
        if (!cell.formula.isEmpty())
            add(element, u"f"_s, cell.formula);
        if (cell.number) {
            // 15 significant digits hide binary noise: 0.1 + 0.2 is written as 0.3.
            add(element, u"v"_s, QString::number(*cell.number, 'g', 15));
        } else {
            // Control characters that XML 1.0 can't hold would make the sheet unreadable. Tab and
            // line feed stay; carriage return goes.
            static const QRegularExpression noXml(u"[\\x00-\\x08\\x0b-\\x1f\\x{fffe}\\x{ffff}]"_s);
            // The text stands in the cell itself, so the table of shared strings needs no change.
            element.setAttribute(u"t"_s, u"inlineStr"_s);
            add(element.appendChild(m_document.createElement(u"is"_s)), u"t"_s, QString(cell.text).remove(noXml));
        }
    }

    /// Rows and cells have to stand in their order.
    QByteArray xml()
    {
        // Appending a node that is already in the tree moves it to the end. Doing so in the
        // ascending order of the maps sorts old and new ones together.
        for (auto &[number, row] : m_rows) {
            if (row.element.isNull())
                row.element = m_document.createElement(u"row"_s);
            row.element.setAttribute(u"r"_s, number);
            m_data.appendChild(row.element);
            for (auto &[column, cell] : row.cells) {
                cell.setAttribute(u"r"_s, cellAddress(number, column));
                row.element.appendChild(cell);
            }
        }
        // With -1 no line breaks or indentation are added.
        return m_document.toByteArray(-1);
    }

private:
    struct Row {
        // Null for a row the form doesn't have, until xml makes it.
        QDomElement element;
        std::map<int, QDomElement> cells;
    };
    /// A formula that was filled into many cells stands only in the first. Before that one goes, the others get theirs.
    void handOnFormula(const QDomElement &first, int firstRow, int firstColumn)
    {
        const QDomElement shared = first.firstChildElement(u"f"_s);
        // Cells further down the group have the same "si" but no text. Replacing one of those, or
        // a cell without a shared formula, affects no other.
        if (shared.attribute(u"t"_s) != u"shared" || shared.text().isEmpty())
            return;
        for (auto &[row, line] : m_rows)
            for (auto &[column, cell] : line.cells) {
                const QDomElement formula = cell.firstChildElement(u"f"_s);
                if (formula == shared || formula.attribute(u"t"_s) != u"shared" ||
                    formula.attribute(u"si"_s) != shared.attribute(u"si"_s))
                    continue;
                cell.removeChild(formula);
                // If D2 holds "B2*C2" for the group, D5 gets "B5*C5" as a formula of its own.
                add(cell, u"f"_s, filledOn(shared.text(), row - firstRow, column - firstColumn));
            }
    }
    void add(QDomNode parent, const QString &tag, const QString &text)
    {
        parent.appendChild(m_document.createElement(tag)).appendChild(m_document.createTextNode(text));
    }
    QString columnStyle(int column) const
    {
        // The ranges count from 1 and include both ends. Columns outside them have style 0, the
        // default.
        for (const QDomElement &range : m_columns)
            if (range.attribute(u"min"_s).toInt() <= column && column <= range.attribute(u"max"_s).toInt())
                return range.attribute(u"style"_s, u"0"_s);
        return u"0"_s;
    }

    // Declared first because the members below are initialized from it.
    QDomDocument m_document;
    QDomElement m_data;
    const QList<QDomElement> m_columns;
    std::map<int, Row> m_rows;
};

} // namespace

QString cellAddress(int row, int column)
{
    QString address = QString::number(row);
    // The reverse of columnOf. Subtracting 1 makes up for the missing zero: 28 gives B, then 27 /
    // 26 = 1 gives A, so "AB"; 26 gives Z and stops.
    for (; column > 0; column = (column - 1) / 26)
        address.prepend(QChar(u'A' + (column - 1) % 26));
    return address;
}

QByteArray filledWorkbook(const QByteArray &form, const std::vector<Cell> &cells)
{
    Package package = unpacked(form);
    const QString name = firstSheet(package);
    Sheet sheet(package.value(name));
    if (!sheet.isSound())
        return {};
    // When a cell comes twice, the later one wins.
    for (const Cell &cell : cells)
        sheet.set(cell);
    package[name] = sheet.xml();
    dropCalculationChain(package);
    return packed(package);
}

bool writePartsListForm(const QString &path)
{
    lxw_workbook *book = workbook_new(QFile::encodeName(path).constData());
    if (!book)
        return false;
    lxw_worksheet *sheet = workbook_add_worksheet(book, "集計表");
    lxw_format *title = workbook_add_format(book), *head = workbook_add_format(book),
               *amount = workbook_add_format(book), *total = workbook_add_format(book);
    for (lxw_format *format : {title, head, total})
        format_set_bold(format);
    format_set_font_size(title, 18);
    format_set_bg_color(head, 0xDCE8F4);
    format_set_align(head, LXW_ALIGN_CENTER);
    format_set_num_format(amount, "#,##0");
    format_set_num_format(total, "\"¥\"#,##0");
    format_set_bottom(total, LXW_BORDER_DOUBLE);

    // libxlsxwriter counts rows and columns from 0, unlike Cell: (6, 3) is D7 and (8, 1) is B9.
    worksheet_set_column(sheet, 0, 0, 2, nullptr);
    worksheet_write_string(sheet, 2, 1, "パーツ集計表", title);
    worksheet_write_string(sheet, 6, 2, "合計金額", head);
    // A blank cell exists only for its format, which filledWorkbook keeps when it puts the total
    // there.
    worksheet_write_blank(sheet, 6, 3, total);
    const std::pair<const char *, double> columns[] = {
        {"名称", 36}, {"品番", 20}, {"金額", 14}, {"数量", 8}, {"小計", 14}};
    lxw_col_t column = 1;
    for (const auto &[caption, width] : columns) {
        // From column D on the format belongs to the whole column, where columnStyle finds it for
        // the lines filled in later.
        worksheet_set_column(sheet, column, column, width, column >= 3 ? amount : nullptr);
        worksheet_write_string(sheet, 8, column++, caption, head);
    }
    constexpr int PaperA4 = 9;
    worksheet_set_paper(sheet, PaperA4);
    // One page wide, and as many pages high as it takes.
    worksheet_fit_to_pages(sheet, 1, 0);
    // Only closing writes the file. It also frees the book with its sheet and formats.
    return workbook_close(book) == LXW_NO_ERROR;
}

} // namespace office
