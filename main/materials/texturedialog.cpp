#include "main/materials/texturedialog.h"

#include "controls/commandbutton.h"
#include "engine/shapes.h"
#include "main/core/picturebrowser.h"
#include "main/mainwindow/mainwindow.h"
#include "main/materials/fileselectform.h"
#include "main/materials/textures.h"
#include "platform/files.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
constexpr int PictureSide = 104, MostRepeats = 30, LongestName = 14;

QComboBox *choice(FieldSet &fields, const QStringList &entries, int &value)
{
    return fields.list(entries, [&value] { return value; }, [&value](int chosen) { value = chosen; });
}

bool isRound(const MappingPage &page) { return page.method == CylinderMethod || page.method == SphereMethod; }
} // namespace

TextureDialog::TextureDialog(const char *name, const MaterialTarget &target, const DressedAlong &along)
    : FieldDialog(MainWindow::instance()), m_draft(target, along), m_fileBox(new QLineEdit), m_picture(new QLabel),
      m_pictureName(new QLabel)
{
    setObjectName(QLatin1String(name));
    setWindowTitle(u"テクスチャ設定"_s);
    m_fields.onShow([this] { // before any control shows its value
        m_draft.apply();
        showFile();
    });
}

QStringList TextureDialog::faceNames() const
{
    const auto [part, model, shape, chosen] = m_draft.target();
    QStringList names;
    for (int face = 0, count = shape < 0 ? 0 : Qmi_GetPrimitiveListNum(model, shape); face < count; ++face)
        names << Qmi_GetPrimitiveName(model, shape, face);
    return names;
}

int TextureDialog::firstWornFace() const
{
    const auto [part, model, shape, chosen] = m_draft.target();
    for (int face = 0, count = shape < 0 ? 0 : Qmi_GetPrimitiveListNum(model, shape); face < count; ++face)
        if (Qmi_GetPrimitiveTexture(model, shape, face) >= 0)
            return face;
    return -1;
}

QWidget *TextureDialog::fileRow()
{
    auto *button = commandButton(u"参照(&E)..."_s, [this] { refer(); });
    connect(m_fileBox, &QLineEdit::editingFinished, this, [this] { takeTypedFile(true); });
    auto *row = new QHBoxLayout(new QWidget);
    row->setContentsMargins({});
    row->addWidget(m_fileBox, 1);
    row->addWidget(button);
    row->parentWidget()->setFocusProxy(m_fileBox);
    return row->parentWidget();
}

QComboBox *TextureDialog::methodList()
{
    MappingPage &page = m_draft.mapping;
    QComboBox *list = m_fields.list(
        {u"平行投影"_s, u"円筒"_s, u"球"_s, u"直方体"_s}, [&page] { return page.method; },
        [&page](int method) {
            page.method = method;
            page.bySize &= !isRound(page);
        });
    m_fields.onShow([list, &page, this] {
        const QSignalBlocker quiet(list);
        if (!m_draft.mayKeepCoordinates())
            list->removeItem(MappingPage::OwnCoordinates);
        else if (list->count() == MappingPage::OwnCoordinates)
            list->addItem(u"特殊"_s);
        list->setCurrentIndex(page.method);
    });
    return list;
}

QWidget *TextureDialog::tileFrame(const QString &bySize)
{
    MappingPage &page = m_draft.mapping;
    const QList<QRadioButton *> modes = m_fields.options(
        {u"反復回数指定(&I)"_s, bySize}, [&page] { return page.bySize; },
        [this](int mode) { m_draft.measureBySize(mode); });
    const auto repeats = [this](double &count) {
        NumberEdit *edit =
            m_fields.number(new NumberEdit, [&count] { return count; }, [&count](double typed) { count = typed; });
        edit->setRange(1, MostRepeats);
        edit->setUnitText(u"回"_s);
        return edit;
    };
    const std::pair<QString, NumberEdit *> rows[] = {{u"横(&X):"_s, repeats(page.across)},
                                                     {u"縦(&Y):"_s, repeats(page.down)},
                                                     {u"幅(&W):"_s, m_fields.length(page.width, smallestLength())},
                                                     {u"高さ(&L):"_s, m_fields.length(page.height, smallestLength())}};
    auto *columns = new QHBoxLayout;
    columns->setSpacing(16);
    QGroupBox *frame = framed(u"繰り返しサイズ・回数"_s, columns);
    for (const int mode : {0, 1}) {
        QGridLayout *grid = fieldGrid();
        columns->addLayout(grid);
        addRow(grid, {}, modes[mode]);
        for (const auto &[caption, edit] : {rows[2 * mode], rows[2 * mode + 1]}) {
            addRow(grid, caption, edit);
            m_fields.onShow([edit = edit, mode, &page] { edit->setEnabled(page.bySize == bool(mode)); });
        }
    }
    m_fields.onShow([modes, &page] { modes[1]->setEnabled(!isRound(page)); });
    return frame;
}

QWidget *TextureDialog::offsetFrame()
{
    MappingPage &page = m_draft.mapping;
    NumberEdit *across = m_fields.length(page.offsetX), *up = m_fields.length(page.offsetY);
    QGridLayout *grid = fieldGrid();
    grid->setAlignment(Qt::AlignBottom);
    addRow(grid, u"横(&S):"_s, across);
    addRow(grid, u"縦(&T):"_s, up);
    QGroupBox *frame = framed(u"テクスチャ位置調整"_s, grid);
    m_fields.onShow([=, &page] {
        across->setRange(0, page.width);
        up->setRange(0, page.height);
        frame->setEnabled(page.bySize && page.method != MappingPage::OwnCoordinates);
    });
    return frame;
}

QWidget *TextureDialog::mappingPage(const Captions &captions, const QString &targetCaption, QWidget *targetRow,
                                    bool withOffsets)
{
    MappingPage &page = m_draft.mapping;
    QWidget *file = fileRow();
    QComboBox *direction = choice(m_fields, {u"Ｚ軸方向"_s, u"Ｙ軸方向"_s, u"Ｘ軸方向"_s}, page.direction);
    QComboBox *rotation = choice(m_fields, {u"なし"_s, u"90°"_s, u"180°"_s, u"270°"_s}, page.quarterTurns);
    QComboBox *reverse = choice(m_fields, {u"なし"_s, u"水平"_s, u"垂直"_s, u"水平垂直"_s}, page.reverse);
    QGridLayout *head = fieldGrid(), *lists = fieldGrid();
    addRow(head, targetCaption, targetRow);
    addRow(head, u"ファイル名(&F):"_s, file);
    addRow(lists, captions.method, methodList());
    addRow(lists, captions.direction, direction);
    addRow(lists, captions.rotation, rotation);
    addRow(lists, captions.reverse, reverse);

    auto *checks = new QVBoxLayout(new QWidget);
    checks->setContentsMargins({});
    checks->addWidget(m_fields.check(captions.shaded, page.shaded));
    checks->addWidget(
        m_fields.check(captions.blackIsClear, page.blackIsClear, [&page] { page.seal &= page.blackIsClear; }));
    if (!captions.seal.isEmpty()) {
        QCheckBox *seal = m_fields.check(captions.seal, page.seal);
        m_fields.onShow([seal, &page] { seal->setEnabled(page.blackIsClear); });
        checks->addWidget(seal);
    }
    checks->addStretch();

    m_picture->setFixedSize(PictureSide, PictureSide);
    m_picture->setFrameShape(QFrame::StyledPanel);
    m_picture->setAlignment(Qt::AlignCenter);
    m_pictureName->setTextFormat(Qt::PlainText);
    m_pictureName->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    auto *sample = new QVBoxLayout;
    sample->addWidget(m_picture);
    sample->addWidget(m_pictureName);
    auto *middle = new QHBoxLayout, *tiles = new QHBoxLayout;
    middle->setSpacing(14);
    middle->addLayout(sample);
    middle->addLayout(lists, 1);
    middle->addWidget(checks->parentWidget());
    QWidget *tile = tileFrame(captions.bySize);
    tiles->addWidget(tile);
    if (withOffsets)
        tiles->addWidget(offsetFrame());

    m_fields.onShow([=, &page] {
        const bool mapped = page.method != MappingPage::OwnCoordinates;
        for (QWidget *control : QWidgetList{file, rotation, reverse, checks->parentWidget(), tile})
            control->setEnabled(mapped);
        direction->setEnabled(mapped && page.method != BoxMethod);
    });
    auto *column = new QVBoxLayout(new QWidget);
    column->setSpacing(10);
    column->addLayout(head);
    column->addLayout(middle);
    column->addLayout(tiles);
    return column->parentWidget();
}

QPushButton *TextureDialog::productPageButton()
{
    auto *button = commandButton(u"製品情報ページを開く(&O)..."_s, [this] { openProductPage(m_product.query); });
    m_fields.onShow([=, this] { button->setEnabled(hasProductPage() && !m_product.query.maker.isEmpty()); });
    return button;
}

void TextureDialog::layOut(QVBoxLayout *content, bool enterCloses)
{
    const auto command = [this](void (TextureDraft::*change)()) {
        return [=, this] {
            (m_draft.*change)();
            m_shownFile.reset();
            m_fields.show(true);
        };
    };
    addButton(u"元に戻す(&U)"_s, command(&TextureDraft::restore));
    QPushButton *remove = addButton(u"解除(&C)"_s, command(&TextureDraft::remove));
    m_fields.onShow([=, this] { remove->setEnabled(m_draft.target().isPart() || !m_draft.file().isEmpty()); });
    addButton(u"プレビュー(&P)"_s, [this] { void(checkNumbers(this) && takeTypedFile(false)); });
    setContent(content, enterCloses);
}

void TextureDialog::showFile()
{
    const QString path = m_draft.file();
    if (std::exchange(m_shownFile, path) == path)
        return;
    const QFileInfo file(path);
    const QString name = pictureName(path);
    if (!path.isEmpty())
        m_lastFolder = file.path();
    m_fileBox->setText(pictureFileName(path));
    m_fileBox->setCursorPosition(0);
    m_fileBox->setToolTip(path);
    m_pictureName->setText(name.size() > LongestName ? name.left(LongestName) + u"..."_s : name);
    QImage picture =
        path.isEmpty() ? QImage() : smallPicture(path, QSize(PictureSide, PictureSide) * devicePixelRatioF());
    picture.setDevicePixelRatio(devicePixelRatioF());
    m_picture->setPixmap(QPixmap::fromImage(picture));
    m_product = ReadProductInfo(path);
}

bool TextureDialog::takeFile(const QString &path)
{
    if (!m_draft.setFile(path))
        return false;
    m_shownFile.reset();
    m_fields.show();
    return true;
}

void TextureDialog::refer()
{
    if (QString path = m_draft.file(); FileSelectForm::ImgFileSelect(this, path))
        takeFile(path);
}

/// An emptied box changes nothing.
bool TextureDialog::takeTypedFile(bool quietly)
{
    const QString typed = m_fileBox->text().trimmed();
    if (typed.isEmpty() || typed == pictureFileName(m_draft.file()))
        return true;
    const QString path = QDir(m_lastFolder).filePath(typed), found = findFile(path);
    const QString fault = found.isEmpty()
                              ? u"テクスチャファイルが見つかりません。[参照]を押して選択し直してください。\n"_s + path
                              : pictureFault(found);
    if (fault.isEmpty())
        return takeFile(found);
    if (!quietly) {
        QMessageBox::warning(this, u"確認"_s, fault);
        if (auto *pages = findChild<QTabWidget *>())
            pages->setCurrentIndex(0);
        m_fileBox->setFocus();
    }
    return false;
}

void TextureDialog::done(int result)
{
    if (result == Accepted && !(checkNumbers(this) && takeTypedFile(false)))
        return;
    for (QLineEdit *field : findChildren<QLineEdit *>())
        field->blockSignals(true); // one that loses the focus now must not write behind the end of the step
    if (result == Accepted)
        m_draft.keep();
    QDialog::done(result);
}
