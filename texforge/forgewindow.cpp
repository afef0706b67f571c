/*
 * Makes a texture or a background from a piece of a picture, or reworks a texture in its own file.
 * Opening a picture resets the treatment and the sizes; after that the frame, the slider and the
 * fields change this shared state and have the fields shown again. Each such round fits the width
 * and height to the cut and redraws the preview. The preview is computed from a small draft,
 * whereas saving applies the same treatment to the full photograph.
 */
#include "texforge/forgewindow.h"

#include "controls/savefiledialog.h"
#include "controls/slider.h"
#include "engine/files.h"
#include "engine/pictures.h"
#include "formats/filekinds.h"
#include "platform/library.h"
#include "texforge/cropview.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace texforge
{

constexpr int ResultSide = 200, DraftSide = 900, LongestPhoto = 16384, LongestBackground = 4096;

ForgeWindow::ForgeWindow(bool inPlace)
    : m_inPlace(inPlace), m_view(new CropView(m_treatment.corners, [this] { m_fields.show(); })), m_result(new QLabel),
      m_pixels(new QLabel), m_status(new QLabel)
{
    setWindowTitle(inPlace ? u"テクスチャ加工"_s : u"テクスチャ・背景作成"_s);
    auto *buttons = new QDialogButtonBox;
    if (!inPlace)
        connect(buttons->addButton(u"画像を開く(&O)..."_s, QDialogButtonBox::ResetRole), &QPushButton::clicked, this,
                &ForgeWindow::choosePicture);
    QPushButton *save =
        buttons->addButton(inPlace ? u"上書き保存(&S)"_s : u"保存(&S)..."_s, QDialogButtonBox::ActionRole);
    buttons->addButton(inPlace ? u"キャンセル"_s : u"閉じる"_s, QDialogButtonBox::RejectRole);
    connect(save, &QPushButton::clicked, this, &ForgeWindow::save);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    for (QPushButton *button : buttons->findChildren<QPushButton *>())
        button->setAutoDefault(false); // Enter only takes a number
    m_status->setTextFormat(Qt::PlainText);
    // The window's size is fixed by its layout, so a long message would otherwise widen the whole
    // window.
    m_status->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);

    // Registered ahead of the fields and the preview, which show the width and height that this
    // may change.
    m_fields.onShow([this] { followCut(); });
    QWidget *side = controls();
    auto *grid = new QGridLayout(this);
    grid->setSizeConstraint(QLayout::SetFixedSize);
    grid->addWidget(m_view, 0, 0, Qt::AlignTop);
    grid->addWidget(side, 0, 1, 2, 1);
    grid->addWidget(m_status, 1, 0);
    grid->addWidget(buttons, 2, 0, 1, 2);
    m_fields.onShow([=, this] {
        side->setEnabled(!m_photo.isNull());
        save->setEnabled(!m_photo.isNull());
        showResult();
    });
    // Without a picture yet, this disables the fields and the save button.
    m_fields.show();
}

/// Enter presses the button that has the focus, though none is pressed from the fields.
void ForgeWindow::keyPressEvent(QKeyEvent *event)
{
    auto *button = qobject_cast<QPushButton *>(focusWidget());
    if (button && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter))
        button->click();
    else
        QDialog::keyPressEvent(event);
}

QWidget *ForgeWindow::controls()
{
    auto *brightness = new SliderControl;
    brightness->setRange(-100, 100);
    brightness->setTicks(50);
    m_fields.onShow([=, this] { brightness->setValue(m_treatment.brightness); });
    // The slider is not made by m_fields, so it has to store its value and ask for the new showing
    // itself.
    connect(brightness, &SliderControl::Scroll, this, [=, this] {
        m_treatment.brightness = brightness->value();
        m_fields.show();
    });
    QComboBox *turns = m_fields.list(
        {u"なし"_s, u"右へ90°"_s, u"180°"_s, u"左へ90°"_s}, [this] { return m_treatment.quarterTurns; },
        [this](int chosen) {
            // An odd sum of the old and new turns means that the sides change places: from 90° to
            // 180° is 1 + 2 = 3, but from none to 180° is 0 + 2. The size and the remembered cut
            // are turned together, or followCut() would take the turn for a change of the cut.
            if ((std::exchange(m_treatment.quarterTurns, chosen) + chosen) % 2) {
                // Must be asked before the swap. A height that followed the cut goes on following;
                // otherwise 0 is stored, which no height equals, as the field begins at 1.
                const bool follows = m_height == m_cutHeight;
                std::swap(m_width, m_height);
                m_cut.transpose();
                m_cutHeight = follows ? m_height : 0;
            }
        });
    QComboBox *fineness = m_fields.list(
        {u"256 ピクセル"_s, u"512 ピクセル"_s, u"1024 ピクセル"_s, u"2048 ピクセル"_s}, [this] { return m_fineness; },
        [this](int chosen) { m_fineness = chosen; });
    QCheckBox *real = m_fields.check(u"実物の大きさで貼る(&Z)"_s, m_hasRealSize);
    NumberEdit *width = m_fields.length(m_width, 1, 1e6), *height = m_fields.length(m_height, 1, 1e6);
    // A background is saved without a real size, and its pixels are limited by LongestBackground
    // instead of the fineness.
    m_fields.onShow([=, this] {
        fineness->setEnabled(!m_background);
        real->setEnabled(!m_background);
        width->setEnabled(!m_background && m_hasRealSize);
        height->setEnabled(!m_background && m_hasRealSize);
    });
    m_result->setFixedSize(ResultSide, ResultSide);
    m_result->setAlignment(Qt::AlignCenter);
    m_result->setFrameShape(QFrame::StyledPanel);

    QGridLayout *grid = fieldGrid();
    grid->setContentsMargins(6, 0, 0, 0);
    if (!m_inPlace)
        addRow(grid, {}, m_fields.either(u"テクスチャ(&T)"_s, u"背景(&K)"_s, m_background));
    addRow(grid, u"回転(&R):"_s, turns);
    addRow(grid, u"明るさ(&B):"_s, brightness);
    addRow(grid, u"一辺の最大(&P):"_s, fineness);
    addRow(grid, {}, real);
    addRow(grid, u"幅(&W):"_s, width);
    addRow(grid, u"高さ(&H):"_s, height);
    grid->addWidget(m_result, grid->rowCount(), 0, 1, 2, Qt::AlignHCenter);
    grid->addWidget(m_pixels, grid->rowCount(), 0, 1, 2, Qt::AlignHCenter);
    auto *side = new QWidget;
    side->setLayout(grid);
    return side;
}

/// A piece of a texture is as large as it was there. Of a photograph nobody knows the size before it is typed, so the
/// picture only keeps its shape, until the user types a height of his own.
void ForgeWindow::followCut()
{
    if (m_photo.isNull())
        return;
    // The new cut is stored at once, so a second call without a change multiplies by 1 and does no
    // harm.
    const QSizeF cut = naturalSize(m_photo.size(), m_treatment), former = std::exchange(m_cut, cut);
    // With a known size only the ratio to the former cut counts: a texture 600 wide whose cut
    // shrinks from 1000 to 500 pixels becomes 300 wide. A size typed in between is scaled
    // likewise.
    if (m_cameWithSize) {
        m_width *= cut.width() / former.width();
        m_height *= cut.height() / former.height();
    } else if (m_height == m_cutHeight) {
        // Both are set to the same value, so they differ as soon as another height is typed, and
        // the following ends. For a width of 910 and a cut of 800 × 400 the height becomes 455.
        // The lower bound is that of the field.
        m_height = m_cutHeight = std::max(1.0, m_width * cut.height() / cut.width());
    }
}

QSize ForgeWindow::resultSize() const
{
    const QSize natural = naturalSize(m_photo.size(), m_treatment);
    // The index of the list doubles the limit at each step: 0 gives 256, 3 gives 2048.
    if (!m_background)
        return textureSize(natural, 256 << m_fineness);
    // Only ever shrinks: 8000 × 4000 becomes 4096 × 2048, while 1000 × 500 stays, because the
    // scaled size is larger. A very thin cut could round to a side of 0, hence the minimum of 1.
    return natural.boundedTo(natural.scaled(LongestBackground, LongestBackground, Qt::KeepAspectRatio))
        .expandedTo({1, 1});
}

/// A texture is shown as four tiles, so that its seams are seen.
void ForgeWindow::showResult()
{
    if (m_photo.isNull())
        return;
    const int tiles = m_background ? 1 : 2;
    const QSizeF shape =
        !m_background && m_hasRealSize ? QSizeF(m_width, m_height) : QSizeF(naturalSize(m_photo.size(), m_treatment));
    // The shape is fitted into the square first and then divided: 910 × 455 gives 200 × 100, so
    // each of the four tiles is 100 × 50.
    const QSize tile = (shape.scaled(ResultSide, ResultSide, Qt::KeepAspectRatio) / tiles).toSize().expandedTo({1, 1});
    QPixmap shown(tile * tiles);
    shown.fill(m_background ? Qt::white : Qt::transparent);
    // As a brush the picture repeats by itself over the whole pixmap. The painter is a temporary,
    // so it has finished before the pixmap is handed to the label.
    QPainter(&shown).fillRect(shown.rect(), treated(m_draft, m_treatment, tile));
    m_result->setPixmap(shown);
    m_pixels->setText(u"%1 × %2 ピクセル"_s.arg(resultSize().width()).arg(resultSize().height()));
}

bool ForgeWindow::openPicture(const QString &path)
{
    PictureSize size;
    // The size is asked first, so that a picture known to be too large is never read. If the size
    // cannot be found out, reading is tried all the same.
    const bool tooLarge = Qmi_GetBmpSize(path, size) >= 0 && std::max(size.width, size.height) > LongestPhoto;
    const QImage photo = tooLarge ? QImage() : readPicture(path);
    // Nothing has been changed up to here, so after a failure the former picture stays open with
    // its settings.
    if (photo.isNull()) {
        QMessageBox::warning(this, windowTitle(),
                             tooLarge ? u"「%1」は大きすぎます。"_s.arg(QFileInfo(path).fileName())
                                      : unreadablePicture(path));
        return false;
    }
    m_source = path;
    m_photo = photo;
    // A photograph of 6000 × 4000 gets a draft of 900 × 600. The target size is worked out
    // beforehand with sides of at least 1, and the aspect ratio is then ignored so that this
    // minimum holds.
    m_draft = std::max(photo.width(), photo.height()) > DraftSide
                  ? photo.scaled(photo.size().scaled(DraftSide, DraftSide, Qt::KeepAspectRatio).expandedTo({1, 1}),
                                 Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                  : photo;
    m_treatment = {};
    const std::optional<QSizeF> real = realSizeOf(path);
    // Has to be set before the fields are shown below, or followCut() would compare the new
    // picture with the cut of the former one.
    m_cut = photo.size();
    m_cameWithSize = real.has_value();
    m_hasRealSize = real || !m_inPlace;
    m_width = real ? real->width() : 910;
    m_height = real ? real->height() : m_width;
    // An unknown size starts as a square that counts as following, so the first showing gives it
    // the shape of the picture: 900 × 600 becomes 910 × about 607. A known size never follows in
    // this way.
    m_cutHeight = real ? 0 : m_height;
    // When overwriting, the highest limit is preset, so that the texture is not reduced to a
    // coarser one unasked.
    if (m_inPlace)
        m_fineness = 3;
    m_view->setPhoto(m_draft);
    m_status->setText(u"四隅の丸をドラッグして、使う範囲に合わせます。"_s);
    m_fields.show(true);
    return true;
}

void ForgeWindow::choosePicture()
{
    const QString patterns = filePatterns(InPictureTool).join(u' ');
    QString folder = m_source.isEmpty() ? QStandardPaths::writableLocation(QStandardPaths::PicturesLocation)
                                        : QFileInfo(m_source).path();
    if (!QFileInfo(folder).isDir())
        folder = QDir::homePath(); // else its name would stand there as that of a file
    const QString path = QFileDialog::getOpenFileName(this, u"画像を開く"_s, folder,
                                                      u"画像 (%1 %2)"_s.arg(patterns, patterns.toUpper()), nullptr,
                                                      QFileDialog::HideNameFilterDetails); // they would be cut off
    if (!path.isEmpty())
        openPicture(path);
}

/// The design program has them among the favourites.
static QString ownTextures() { return libraryFolder() + u"/TEXTURE/99MYTX"_s; }

/// Begins where the design program looks for the user's own.
QString ForgeWindow::askTarget()
{
    const QString folder = m_background ? libraryFolder() + u"/back"_s : ownTextures();
    const QString name = QFileInfo(m_source).completeBaseName() + (m_background ? u".jpg"_s : u".qtb"_s);
    // The folder may not exist yet, and the dialog is to begin in it.
    QDir().mkpath(folder);
    return SaveFileDialog(this, u"保存"_s, folder + u'/' + name,
                          {m_background ? u"背景 (*.jpg)"_s : u"テクスチャ (*.qtb)"_s})
        .ask();
}

void ForgeWindow::save()
{
    if (!checkNumbers(this))
        return;
    // In place the source itself is overwritten without asking for a name. An empty path ends the
    // saving with nothing written.
    const QString path = m_inPlace ? m_source : askTarget();
    if (path.isEmpty())
        return;
    // Computed from the full photograph, not from the draft; the corners fit both, being parts of
    // the sides.
    const QImage picture = treated(m_photo, m_treatment, resultSize());
    const QSize natural = naturalSize(m_photo.size(), m_treatment);
    const auto real = m_hasRealSize ? std::optional(QSizeF(m_width, m_height)) : std::nullopt;
    // After a failure the window stays open with all settings, so that saving can be tried again.
    // Success closes it only in place; otherwise it remains for cutting another piece from the
    // same picture.
    if (!(m_background ? savePicture(path, picture) : saveTexture(path, picture, real, m_source, natural)))
        QMessageBox::warning(this, windowTitle(), u"ファイルを保存できません。保存パスを変更してください。"_s);
    else if (m_inPlace)
        accept();
    else
        m_status->setText(
            QFileInfo(path).dir() == QDir(ownTextures())
                ? u"「%1」を保存しました。パレットの［お気に入り］にあります。"_s.arg(QFileInfo(path).fileName())
                : u"「%1」を保存しました。"_s.arg(QFileInfo(path).fileName()));
}

} // namespace texforge
