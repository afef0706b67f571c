/*
 * Shows finished pictures in a modal window that fits them to the room there is, with a bar of
 * buttons below. One form only reports whether to repeat, save or cancel and leaves the work to
 * its caller. The other saves and prints by itself while it stays open.
 */
#include "main/output/picturepreview.h"

#include "companions/printdialog.h"
#include "controls/pictures.h"
#include "controls/savefiledialog.h"
#include "formats/picturetype.h"
#include "main/foundation/product.h"
#include "main/foundation/startlog.h"
#include "main/output/viewpicture.h"
#include "main/uistate/uictl.h"
#include "platform/files.h"
#include "platform/usersettings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
// Draws the picture centred on a dark ground. The scaled copy is kept between paints, because
// smooth scaling of a large picture is slow.
class FittedPicture : public QWidget
{
public:
    FittedPicture(const QImage &picture, bool enlarge) : m_picture(picture), m_enlarge(enlarge) {}

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.fillRect(rect(), palette().dark());
        if (m_picture.isNull())
            return;
        // Scaling is done in device pixels, so the picture stays sharp on monitors with a higher
        // pixel ratio; drawing below goes back to logical ones.
        const QSize room = size() * devicePixelRatioF();
        // A picture of 400 × 300 in a room of 1000 × 600 becomes 800 × 600 with enlarging and
        // stays 400 × 300 without.
        const QSize fitted =
            m_picture.size().scaled(m_enlarge ? room : room.boundedTo(m_picture.size()), Qt::KeepAspectRatio);
        // The copy gets exactly the fitted size, whose proportions are already right. Otherwise
        // rounding could make this comparison fail at each paint.
        if (m_shown.size() != fitted)
            m_shown = m_picture.scaled(fitted, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        painter.drawImage(QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, fitted / devicePixelRatioF(), rect()),
                          m_shown);
    }

private:
    const QImage m_picture;
    const bool m_enlarge;
    QImage m_shown;
};

class PreviewWindow : public QDialog
{
public:
    PreviewWindow(const QString &title, const QImage &picture, bool enlarge, QWidget *owner) : QDialog(owner)
    {
        constexpr int BarHeight = 50;
        setWindowTitle(title);
        auto *bar = new QWidget;
        bar->setFixedHeight(BarHeight);
        m_buttons = new QHBoxLayout(bar);
        // The label takes all the spare width, which moves the buttons added later to the right.
        m_buttons->addWidget(new QLabel(u"%1 × %2 ピクセル"_s.arg(picture.width()).arg(picture.height())), 1);
        auto *column = new QVBoxLayout(this);
        column->setContentsMargins({});
        column->setSpacing(0);
        column->addWidget(new FittedPicture(picture, enlarge), 1);
        column->addWidget(bar);
        const QSize room = screen()->availableSize() - QSize(40, 70 + BarHeight),
                    own = picture.size() / devicePixelRatioF();
        // The window opens at the picture's own size or smaller, never larger. With 1920 × 1040
        // available, a picture of 3000 × 3000 is left 1880 × 920 and gets 920 × 920, plus the bar.
        resize(own.scaled(own.boundedTo(room), Qt::KeepAspectRatio) + QSize(0, BarHeight));
    }
    QPushButton *addButton(const QString &caption, const std::function<void()> &command)
    {
        auto *button = new QPushButton(caption);
        connect(button, &QPushButton::clicked, this, command);
        m_buttons->addWidget(button);
        return button;
    }

private:
    QHBoxLayout *m_buttons;
};

void SaveImage(const QImage &picture, QWidget *owner)
{
    // Both lists need the same order, as the index found in the endings selects the file type in
    // the dialog.
    const QStringList endings{u"bmp"_s, u"jpg"_s, u"png"_s},
        types{u"ビットマップファイル (*.bmp)"_s, u"JPEGファイル(*.jpg)"_s, u"PNGファイル(*.png)"_s};
    const QString proposed = imageFolder() + u'/' + documentTitle() + u'.' + pictureEnding();
    const int type = int(endings.indexOf(pictureEnding()));
    const QFileInfo file(SaveFileDialog(owner, u"画像出力"_s, proposed, types, type).ask());
    if (file.filePath().isEmpty())
        return;
    // The ending is remembered as soon as a file is chosen, even if saving fails later.
    keepPictureEnding(file.filePath());
    QByteArray content;
    // The picture is encoded in memory first, so a run that is broken off or fails leaves an
    // existing file untouched.
    if (!runWithProgress(owner, u"画像を保存しています"_s,
                         [&](const Job &) { content = encodePicture(picture, file.filePath()); }))
        return;
    // Empty content means that encoding failed. It is not written, and the message below tells
    // this case apart from a fault of the file.
    const WriteResult result = content.isEmpty() ? WriteResult::Failed : replaceFile(file.filePath(), content);
    QMessageBox::information(owner, ProductTitle,
                             result == WriteResult::Done ? u"画像を保存しました"_s
                             : content.isEmpty()         ? u"画像を保存できませんでした"_s
                                                         : writeFault(result, file.filePath(), content.size()));
}

void PrintImage(const QImage &picture, QWidget *owner)
{
    // Above 0 means printed, 0 cancelled and below 0 failed; each outcome goes to the log and the
    // status bar.
    const int result = Qmi_ShowCommonPrintDialog(owner, picture, u"画像印刷"_s, documentTitle());
    const QString text = result > 0    ? u"印刷を終了しました"_s
                         : result == 0 ? u"印刷をキャンセルしました"_s
                                       : u"印刷できませんでした"_s;
    RX_MAIN::WriteLog(u"画像印刷 %1 ret=%2"_s.arg(text).arg(result));
    RX_UICTL::ShowStatusMessage(text);
    if (result < 0) // the window may cover the status bar
        QMessageBox::warning(owner, ProductTitle, text);
}
} // namespace

ImagePreviewForm::Answer ImagePreviewForm::Execute(Kind kind, const QImage &picture, QWidget *owner)
{
    // Kind is the index, so the titles have to follow its order.
    const QString titles[] = {u"画像プレビュー"_s,
                              u"アナグリフ画像プレビュー　※赤青メガネをかけて立体視をお試しください。"_s,
                              u"ステレオグラムプレビュー"_s};
    PreviewWindow window(titles[kind], picture, true, owner);
    window.addButton(u"やり直し(&R)"_s, [&] { window.done(Again); });
    QPushButton *save = window.addButton(u"保存(&S)"_s, [&] { window.done(Save); });
    window.addButton(u"キャンセル"_s, [&] { window.done(Cancel); });
    // Without a picture there is nothing to save, but trying again and cancelling remain possible.
    save->setEnabled(!picture.isNull());
    save->setDefault(true);
    save->setFocus();
    return Answer(window.exec());
}

// Saving and printing do not end the window, so both can be done repeatedly for one picture. Small
// pictures are not enlarged here.
void ILPreviewDialog::Execute(const QImage &picture, QWidget *owner)
{
    PreviewWindow window(u"アレンジ結果"_s, picture, false, owner);
    window.addButton(u"画像出力(&S)..."_s, [&] { SaveImage(picture, &window); })
        ->setIcon(Pictures::icon(u"file/save"_s));
    window.addButton(u"印刷(&P)..."_s, [&] { PrintImage(picture, &window); })->setIcon(Pictures::icon(u"file/print"_s));
    window.addButton(u"閉じる"_s, [&] { window.reject(); });
    window.exec();
}
