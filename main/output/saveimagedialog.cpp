/*
 * Asks for the path, type and size of a picture and gives them back as one order.
 * ShowSaveImageDialog works on a copy, runs the dialog on it and writes the result back only when
 * it was accepted. Inside the dialog, m_type, m_size and the flags hold the choice; the fields
 * read and set them through small functions, and m_fields.show() follows where a change came from
 * elsewhere. File name and type depend on each other: a known ending typed by the user sets the
 * type, and a chosen type rewrites a known ending.
 */
#include "main/output/saveimagedialog.h"

#include "controls/fielddialog.h"
#include "controls/savefiledialog.h"
#include "formats/picturetype.h"
#include "main/output/viewpicture.h"
#include "platform/newfile.h"
#include "platform/usersettings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
constexpr int Smallest = 8, Largest = 3200;
// The position in this table is the type used throughout the dialog. The stereo file must stay
// last, since a view without perspective simply gets a list that is shorter by one.
constexpr struct {
    const char16_t *caption, *ending;
} fileTypes[] = {{u"ビットマップファイル (*.bmp)", u"bmp"},
                 {u"JPEGファイル (*.jpg)", u"jpg"},
                 {u"PNGファイル (*.png)", u"png"},
                 {u"3D画像ファイル (*.mpo)", u"mpo"}};
constexpr int StereoType = 3;

/// -1 for an ending that is none of them.
int typeOf(const QString &path)
{
    // Case does not matter and jpeg counts as jpg, so "plan.JPEG" gives type 1.
    const QString ending = QFileInfo(path).suffix().toLower().replace(u"jpeg"_s, u"jpg"_s);
    for (int type = 0; type <= StereoType; ++type)
        if (ending == QStringView(fileTypes[type].ending))
            return type;
    return -1;
}

class SaveImageDialog : public FieldDialog
{
public:
    SaveImageDialog(QWidget *owner, QSize pane, const std::function<QImage(QSize)> &draw, bool perspective,
                    const ImageOrder &order);
    ImageOrder order() const;
    void done(int result) override;

private:
    QWidget *fileRow();
    QLabel *preview(const std::function<QImage(QSize)> &draw);
    QGroupBox *sizeBox();
    QString path() const;
    void setType(int type);
    void setSide(Qt::Orientation side, int pixels);
    void browse();

    const QSize m_pane;
    const bool m_perspective;
    QLineEdit *m_file = new QLineEdit;
    QStringList m_types;
    QSize m_size;
    int m_type;
    // m_byNumbers keeps the size list on its last entry even if the typed numbers happen to equal
    // a listed size.
    bool m_keepShape = true, m_anaglyph, m_byNumbers = false;
};

SaveImageDialog::SaveImageDialog(QWidget *owner, QSize pane, const std::function<QImage(QSize)> &draw, bool perspective,
                                 const ImageOrder &order)
    : FieldDialog(owner), m_pane(pane), m_perspective(perspective), m_size(order.size),
      m_type(std::max(typeOf(order.path), 0)), m_anaglyph(order.kind == ImageOrder::Anaglyph)
{
    setWindowTitle(u"イメージ保存"_s);
    // The bool counts as 0 or 1: three types for other views, four for a perspective.
    for (int type = 0; type < StereoType + perspective; ++type)
        m_types << QString::fromUtf16(fileTypes[type].caption);
    m_file->setText(order.path);

    QGridLayout *file = fieldGrid();
    addRow(file, u"ファイル名(&N)"_s, fileRow());
    addRow(file, u"ファイルの種類(&T)"_s,
           m_fields.list(m_types, [this] { return m_type; }, [this](int type) { setType(type); }));
    if (perspective) {
        QCheckBox *anaglyph = m_fields.check(u"赤青メガネ用のアナグリフ画像にする(&G)"_s, m_anaglyph);
        file->addWidget(anaglyph, file->rowCount(), 1);
        m_fields.onShow([=, this] { anaglyph->setEnabled(m_type != StereoType); });
    }

    auto *row = new QHBoxLayout;
    row->addWidget(preview(draw));
    row->addWidget(sizeBox());
    auto *content = new QVBoxLayout;
    content->addLayout(file);
    content->addSpacing(6);
    content->addLayout(row);
    setContent(content, true);
    const QFileInfo name(order.path);
    // Selects the name without folder and ending, so that typing replaces just that. For
    // "/a/plan.png" the selection starts at 11 - 8 = 3 and is 4 long.
    m_file->setSelection(int(order.path.size() - name.fileName().size()), int(name.completeBaseName().size()));
}

QWidget *SaveImageDialog::fileRow()
{
    auto *button = new QPushButton(u"参照(&B)..."_s);
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, &SaveImageDialog::browse);
    connect(m_file, &QLineEdit::textChanged, this, [this](const QString &text) {
        // An unknown or unoffered ending leaves the type alone, so half-typed names do no harm to
        // the choice. The fields are refreshed only when the type really changed.
        if (const int type = typeOf(text); type >= 0 && type < m_types.size() && std::exchange(m_type, type) != type)
            m_fields.show();
    });
    auto *widget = new QWidget;
    auto *row = new QHBoxLayout(widget);
    row->setContentsMargins({});
    row->addWidget(m_file, 1);
    row->addWidget(button);
    widget->setFocusProxy(m_file);
    return widget;
}

QLabel *SaveImageDialog::preview(const std::function<QImage(QSize)> &draw)
{
    auto *label = new QLabel;
    label->setFixedSize(300, 210);
    label->setAlignment(Qt::AlignCenter);
    // `drawn` lives on in the function between calls and saves needless drawing. At a pixel ratio
    // of 1, both 640×480 and 1024×768 fit the label as 280×210, so changing between them draws
    // nothing.
    m_fields.onShow([=, this, drawn = QSize()]() mutable {
        // A very flat size such as 3200×8 would shrink to a height of 0; at least one pixel is
        // kept.
        const QSize size = m_size.scaled(label->size() * devicePixelRatioF(), Qt::KeepAspectRatio).expandedTo({1, 1});
        if (std::exchange(drawn, size) == size)
            return;
        QPixmap picture = QPixmap::fromImage(draw(size));
        picture.setDevicePixelRatio(devicePixelRatioF());
        label->setPixmap(picture);
    });
    return label;
}

QGroupBox *SaveImageDialog::sizeBox()
{
    const auto within = [this](int side) { return m_pane.scaled(side, side, Qt::KeepAspectRatio); };
    // The first entry is the pane itself, reduced only if it exceeds the limit, and the last is
    // the pane fitted to the limit. A pane of 1200×800 gives 1200×800 and 3200×2133.
    const QList<QSize> sizes{
        m_pane.boundedTo(within(Largest)), {640, 480}, {1024, 768}, {1600, 1200}, {1920, 1080}, within(Largest)};
    QStringList captions;
    for (QSize size : sizes)
        captions << u"%1×%2"_s.arg(size.width()).arg(size.height());
    captions.first() = u"画面と同じ"_s;
    captions.last() = u"縦横比固定で最大サイズ"_s;

    QGridLayout *grid = fieldGrid();
    addRow(grid, u"サイズ(&S)"_s,
           m_fields.list(
               captions << u"数値指定"_s,
               [=, this] { return int(m_byNumbers ? sizes.size() : std::ranges::find(sizes, m_size) - sizes.begin()); },
               [=, this](int entry) {
                   m_byNumbers = entry == sizes.size();
                   // The entry for typed numbers lies beyond the list, so value() falls back to
                   // the present size and keeps it.
                   m_size = sizes.value(entry, m_size);
               }));
    for (const Qt::Orientation side : {Qt::Horizontal, Qt::Vertical}) {
        auto *edit = new NumberEdit;
        edit->setRange(Smallest, Largest);
        edit->setUnitText(u"ピクセル"_s);
        addRow(grid, side == Qt::Horizontal ? u"幅(&W)"_s : u"高さ(&H)"_s,
               m_fields.number(
                   edit, [=, this] { return side == Qt::Horizontal ? m_size.width() : m_size.height(); },
                   [=, this](double pixels) { setSide(side, int(pixels)); }));
    }
    grid->addWidget(m_fields.check(u"画面の縦横比を保つ(&K)"_s, m_keepShape), grid->rowCount(), 1);
    grid->setRowStretch(grid->rowCount(), 1);
    return framed(u"出力サイズ"_s, grid);
}

// Sets one side and, if the shape is kept, works out the other from the pane. With a pane of
// 1200×800 the shape is 1.5, so a width of 800 gives a height of 533. The limits win over the
// shape: a height of 3000 would need 4500 and gets 3200.
void SaveImageDialog::setSide(Qt::Orientation side, int pixels)
{
    const bool width = side == Qt::Horizontal;
    m_byNumbers = true;
    (width ? m_size.rwidth() : m_size.rheight()) = pixels;
    const double shape = double(m_pane.width()) / m_pane.height();
    if (m_keepShape)
        (width ? m_size.rheight() : m_size.rwidth()) =
            std::clamp(qRound(width ? pixels / shape : pixels * shape), Smallest, Largest);
}

void SaveImageDialog::setType(int type)
{
    // Set before the text, so that the textChanged handler finds the type already in place and
    // does not refresh again.
    m_type = type;
    // Only a known ending is replaced: "plan.bmp" becomes "plan.jpg", while "plan.v2" stays and
    // gets its ending in path().
    if (const QString name = m_file->text(); typeOf(name) >= 0)
        m_file->setText(name.first(name.lastIndexOf(u'.') + 1) + QString::fromUtf16(fileTypes[type].ending));
}

QString SaveImageDialog::path() const
{
    // A name without a folder is taken to lie in the image folder. "plan" with type PNG becomes
    // "plan.png"; "plan.jpeg" already suits JPEG and stays.
    const QString typed = QDir(imageFolder()).absoluteFilePath(m_file->text().trimmed());
    return typeOf(typed) == m_type ? typed : typed + u'.' + QString::fromUtf16(fileTypes[m_type].ending);
}

void SaveImageDialog::browse()
{
    // Goes in as the present type and comes back as the one picked. Overwriting is not asked here,
    // because mayWrite asks once the dialog is closed.
    QString filter = m_types[m_type];
    const QString chosen = QFileDialog::getSaveFileName(this, windowTitle(), asProposed(path()), m_types.join(u";;"_s),
                                                        &filter, QFileDialog::DontConfirmOverwrite);
    if (chosen.isEmpty())
        return;
    m_type = std::max(0, int(m_types.indexOf(filter)));
    // Comes after the filter's type on purpose: through textChanged, a known ending in the new
    // name overrides the filter.
    m_file->setText(chosen);
    m_fields.show();
}

ImageOrder SaveImageDialog::order() const
{
    return {path(), m_size,
            m_type == StereoType          ? ImageOrder::StereoFile
            : m_anaglyph && m_perspective ? ImageOrder::Anaglyph
                                          : ImageOrder::Plain};
}

// Cancelling always closes. Accepting needs a name before the ending, an existing folder and a
// path that is not itself a folder; otherwise the base class is not called and the dialog stays
// open.
void SaveImageDialog::done(int result)
{
    const QFileInfo file(path());
    if (result != Accepted || (!file.completeBaseName().isEmpty() && file.dir().exists() && !file.isDir()))
        return FieldDialog::done(result);
    QMessageBox::warning(this, windowTitle(), u"保存先のフォルダーとファイル名を確認してください。"_s);
    m_file->setFocus();
}
} // namespace

bool Etc_File::ShowSaveImageDialog(QWidget *owner, QSize pane, const std::function<QImage(QSize)> &draw,
                                   bool perspective, ImageOrder &order)
{
    ImageOrder first = order;
    const QFileInfo file(order.path);
    first.path = folderToSaveIn({file.path(), imageFolder()}) + u'/' + file.fileName(); // elsewhere after a failure
    // Shrinks to the limit but never enlarges: 4000×2000 becomes 3200×1600. That equals the first
    // entry of the size list, which is therefore shown as chosen.
    first.size = order.size.scaled(order.size.boundedTo({Largest, Largest}), Qt::KeepAspectRatio);
    SaveImageDialog dialog(owner, pane, draw, perspective, first);
    if (!dialog.Execute())
        return false;
    order = dialog.order();
    setSetting("Directories", "ImageDir", QFileInfo(order.path).path());
    keepPictureEnding(order.path);
    return true;
}
