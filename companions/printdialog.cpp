#include "companions/printdialog.h"

#include "controls/savefiledialog.h"
#include "platform/files.h"
#include "platform/newfile.h"

#include <QPrinter>
#include <QPrinterInfo>
#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
constexpr double Inch = 25.4, PictureDpi = 250;
constexpr int LongestSide = 4200; // pixels
constexpr std::pair<const char16_t *, QPageSize::PageSizeId> papers[] = {
    {u"A3", QPageSize::A3},    {u"A4", QPageSize::A4},    {u"A5", QPageSize::A5},
    {u"B4", QPageSize::JisB4}, {u"B5", QPageSize::JisB5}, {u"はがき", QPageSize::Postcard}};
constexpr int scales[] = {10, 20, 30, 50, 100, 200, 300, 500};
/// Both sides of a drawing are multiples of it, so that its lines can be as heavy as in a pane at an exact scale.
constexpr int LineWeight = 4;
} // namespace

std::optional<PrintDialog::Setup> PrintDialog::s_last;

PrintDialog::PrintDialog(QWidget *owner, const QString &caption, const QImage &preview, const QString &name,
                         const std::optional<Drawing> &drawing)
    : FieldDialog(owner), m_preview(preview), m_name(name), m_drawing(drawing),
      m_setup(s_last ? *s_last : Setup{.printer = QPrinterInfo::defaultPrinterName()}),
      m_landscape(preview.width() > preview.height())
{
    setWindowTitle(caption);
    const QStringList printers = QPrinterInfo::availablePrinterNames() << QString();
    if (!printers.contains(m_setup.printer))
        m_setup.printer = printers.first();
    QStringList paperNames;
    for (const auto &paper : papers)
        paperNames << QString::fromUtf16(paper.first);

    QGridLayout *grid = fieldGrid();
    addRow(grid, u"プリンター(&N)"_s,
           m_fields.list(
               printers.first(printers.size() - 1) << u"PDFファイルに出力"_s,
               [=, this] { return int(printers.indexOf(m_setup.printer)); },
               [=, this](int entry) { m_setup.printer = printers[entry]; }));
    addRow(grid, u"用紙サイズ(&S)"_s,
           m_fields.list(paperNames, [this] { return m_setup.paper; }, [this](int entry) { m_setup.paper = entry; }));
    addRow(grid, u"用紙の向き"_s, m_fields.either(u"縦"_s, u"横"_s, m_landscape));
    NumberEdit *margin = m_fields.count(m_setup.margin, 0, 40), *percent = m_fields.count(m_setup.percent, 10, 100),
               *copies = m_fields.count(m_copies, 1, 99);
    margin->setUnitText(u"mm"_s);
    percent->setUnitText(u"%"_s);
    if (m_drawing) {
        QStringList captions{u"用紙に合わせる"_s};
        for (const int scale : scales)
            captions << u"1:%1"_s.arg(scale);
        addRow(grid, u"縮尺(&L)"_s,
               m_fields.list(
                   captions,
                   [this] {
                       const auto found = std::ranges::find(scales, scale());
                       return found != std::end(scales) ? int(found - scales) + 1 : 0;
                   },
                   [this](int entry) {
                       m_setup.scale = entry > 0 ? scales[entry - 1] : 0;
                       m_hasChosenScale = true;
                   }));
    }
    addRow(grid, u"余白(&M)"_s, margin);
    addRow(grid, u"大きさ(&Z)"_s, percent);
    addRow(grid, u"部数(&C)"_s, copies);
    grid->setRowStretch(grid->rowCount(), 1);

    auto *shown = new QLabel;
    shown->setFixedSize(340, 340);
    shown->setAlignment(Qt::AlignCenter);
    shown->setBackgroundRole(QPalette::Mid);
    shown->setAutoFillBackground(true);
    m_fields.onShow([=, this] {
        shown->setPixmap(sheet());
        copies->setEnabled(!m_setup.printer.isEmpty());
        percent->setEnabled(scale() == 0);
    });
    auto *row = new QHBoxLayout;
    row->addWidget(shown);
    row->addSpacing(8);
    row->addLayout(grid);
    auto *content = new QVBoxLayout;
    content->addLayout(row);
    setContent(content, true);
}

QPageLayout PrintDialog::page() const
{
    return {QPageSize(papers[m_setup.paper].second), m_landscape ? QPageLayout::Landscape : QPageLayout::Portrait, {}};
}

QSizeF PrintDialog::room() const
{
    return page().fullRect(QPageLayout::Millimeter).size() - 2 * QSizeF(m_setup.margin, m_setup.margin);
}

int PrintDialog::scale() const
{
    if (!m_drawing)
        return 0;
    const QSizeF room = this->room(), shown = m_drawing->shown;
    const auto fits = [&](int scale) {
        return scale == 0 || (shown.width() <= room.width() * scale && shown.height() <= room.height() * scale);
    };
    if (m_setup.scale && (m_hasChosenScale || fits(*m_setup.scale)))
        return *m_setup.scale;
    const auto largest = std::ranges::find_if(scales, fits);
    return largest != std::end(scales) ? *largest : 0;
}

QRectF PrintDialog::placeOnPaper() const
{
    QRectF place({}, QSizeF(m_preview.size()).scaled(room(), Qt::KeepAspectRatio) * m_setup.percent / 100);
    if (scale() > 0) {
        const QSize whole = (room() * PictureDpi / Inch / LineWeight).toSize();
        place.setSize(QSizeF(whole * LineWeight) * Inch / PictureDpi);
    }
    place.moveCenter(page().fullRect(QPageLayout::Millimeter).center());
    return place;
}

QPixmap PrintDialog::sheet() const
{
    const QSizeF paper = page().fullRect(QPageLayout::Millimeter).size();
    const double scale = 316 * devicePixelRatioF() / std::max(paper.width(), paper.height());
    QPixmap sheet((paper * scale).toSize());
    sheet.fill(Qt::white);
    const QRect place = QTransform::fromScale(scale, scale).mapRect(placeOnPaper()).toRect();
    const auto real = realSize();
    QPainter painter(&sheet);
    painter.drawImage(place, (real ? m_drawing->preview(*real, 2 * place.size()) : m_preview)
                                 .scaled(place.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    painter.scale(scale, scale);
    sayScale(painter);
    painter.end();
    sheet.setDevicePixelRatio(devicePixelRatioF());
    return sheet;
}

void PrintDialog::done(int result)
{
    if (result == Accepted) {
        if (!checkNumbers(this))
            return;
        if (m_drawing)
            m_setup.scale = scale();
        s_last = m_setup;
        if (m_setup.printer.isEmpty()) {
            const QString proposed = folderToSaveIn({}) + u'/' + m_name + u".pdf"_s;
            m_file = SaveFileDialog(this, u"PDFファイルに出力"_s, proposed, {u"PDFファイル (*.pdf)"_s}).ask();
            if (m_file.isEmpty())
                return;
        }
    }
    FieldDialog::done(result);
}

std::optional<QSizeF> PrintDialog::realSize() const
{
    return scale() > 0 ? std::optional(placeOnPaper().size() * scale()) : std::nullopt;
}

void PrintDialog::sayScale(QPainter &painter) const
{
    if (scale() == 0)
        return;
    constexpr double Part = 0.1; // of a millimetre, since the size of letters is a whole number
    QFont font = painter.font();
    font.setPixelSize(35);
    painter.setFont(font);
    const QString text = u"縮尺 1:%1（%2）"_s.arg(scale()).arg(QString::fromUtf16(papers[m_setup.paper].first));
    painter.save();
    painter.translate(placeOnPaper().bottomLeft());
    painter.scale(Part, Part);
    QRect box = painter.fontMetrics().boundingRect(text).adjusted(-10, -6, 10, 6);
    box.moveBottomLeft({0, 0});
    painter.fillRect(box, Qt::white);
    painter.drawText(box, Qt::AlignCenter, text);
    painter.restore();
}

QSize PrintDialog::printSize() const
{
    if (scale() > 0)
        return (placeOnPaper().size() * PictureDpi / Inch / LineWeight).toSize() * LineWeight;
    const QSize size = (placeOnPaper().size() * PictureDpi / Inch).toSize();
    return size.scaled(size.boundedTo({LongestSide, LongestSide}), Qt::KeepAspectRatio).expandedTo({1, 1});
}

bool PrintDialog::paint(QPagedPaintDevice &device, const QImage &picture) const
{
    QPainter painter;
    if (picture.isNull() || !painter.begin(&device))
        return false;
    painter.setRenderHints(QPainter::SmoothPixmapTransform | QPainter::LosslessImageRendering);
    painter.scale(device.logicalDpiX() / Inch, device.logicalDpiY() / Inch);
    painter.drawImage(placeOnPaper(), picture);
    sayScale(painter);
    return painter.end();
}

bool PrintDialog::print(const QImage &picture) const
{
    if (m_setup.printer.isEmpty()) {
        QBuffer file;
        file.open(QIODevice::WriteOnly);
        QPdfWriter writer(&file);
        writer.setTitle(m_name);
        writer.setPageLayout(page());
        return paint(writer, picture) && replaceFile(m_file, file.data()) == WriteResult::Done;
    }
    const QPrinterInfo chosen = QPrinterInfo::printerInfo(m_setup.printer);
    if (chosen.isNull())
        return false;
    QPrinter printer(chosen, QPrinter::HighResolution);
    printer.setDocName(m_name);
    printer.setFullPage(true);
    printer.setPageSize(page().pageSize());
    printer.setPageOrientation(page().orientation());
    printer.setCopyCount(m_copies);
    return paint(printer, picture) && printer.printerState() != QPrinter::Error;
}

int Qmi_ShowCommonPrintDialog(QWidget *owner, const QImage &picture, const QString &caption, const QString &name)
{
    PrintDialog dialog(owner, caption, picture, name);
    return !dialog.Execute() ? 0 : dialog.print(picture) ? 1 : -1;
}
