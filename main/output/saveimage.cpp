// A view as a picture file: plain, for red and blue glasses, or with one picture for each eye.

#include "companions/imagefx/imagefx.h"
#include "engine/engineaside.h"
#include "engine/pictures.h"
#include "formats/picturetype.h"
#include "main/foundation/product.h"
#include "main/foundation/workfolder.h"
#include "main/mainwindow/mainwindow.h"
#include "main/output/picturepreview.h"
#include "main/output/saveimagedialog.h"
#include "main/output/stereosettings.h"
#include "main/output/viewpicture.h"
#include "main/uistate/uictl.h"
#include "platform/files.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
const QString Waiting = u"イメージを作成しています"_s;

/// What goes into the file: empty content when it could not be made.
struct Made {
    // Write says only that the work ran to its end, even if the content is empty. AskAgain leads
    // back to the file dialog, GiveUp ends saveView.
    enum Way { Write, AskAgain, GiveUp } way = Write;
    QByteArray content{};
};

struct EyePair {
    PictureSnapshot right, left;
};
// Takes both snapshots of the perspective with the strength already set. The eye is an option of
// the engine, so it must be set right before the snapshot that is meant to show it.
EyePair RenderStereoImage(QSize size, StereoStrength strength)
{
    const EngineAside aside;
    Qmi_SetDrawOption(EyeDistance, strength.Parallax);
    Qmi_SetDrawOption(StereoDepth, strength.depth);
    const auto through = [size](int eye) {
        Qmi_SetSubViewOption(PanePerspective, 0, eye);
        return snapshotOf({PanePerspective}, size);
    };
    const PictureSnapshot right = through(RightEye), left = through(LeftEye);
    // Only the labels change places here; what was drawn for each eye stays the same.
    return strength.SwapSide ? EyePair{left, right} : EyePair{right, left};
}

// Turns a broken-off run into GiveUp. Work that finished without a result stays Write with empty
// content, which saveView reports as a failure.
Made make(QWidget *owner, const std::function<QByteArray(const Job &)> &work)
{
    QByteArray content;
    const bool done = runWithProgress(owner, Waiting, [&](const Job &job) { content = work(job); });
    return {done ? Made::Write : Made::GiveUp, content};
}

Made SaveStereoImages(QWidget *owner, QSize size)
{
    const auto choice = DispModeSetting3DMin::Execute(owner, false);
    if (!choice)
        return {Made::AskAgain};
    const EyePair eyes = RenderStereoImage(size, choice->strength);
    // QTemporaryDir deletes the folder and its files when it goes out of scope, so it must outlive
    // the call of make, and the finished file is handed on as bytes.
    const QTemporaryDir folder(workFolder() + u"/stereo"_s);
    const StereoFile pair{folder.filePath(u"stereoimg_r.bmp"_s),
                          folder.filePath(u"stereoimg_l.bmp"_s),
                          {},
                          {},
                          u"Quillmar Inc."_s,
                          u"3D Domiva Designer VE4"_s};
    return make(owner, [&](const Job &job) {
        const auto draw = [&](const PictureSnapshot &eye, const QString &path, double from) {
            // Each eye takes 0.45 of the progress: the right one runs from 0 to 0.45, the left one
            // from 0.45 to 0.9. The rest is left for the conversion.
            const QImage picture = job.render(eye, from, from + 0.45);
            return !picture.isNull() && replaceFile(path, bitmapFile(picture)) == WriteResult::Done;
        };
        QFile file(folder.filePath(u"stereoimg.mpo"_s));
        // The order matters: both bitmaps must be on disk before the conversion reads them, and
        // the result can be opened only after that. The first step that fails skips the others and
        // gives empty content.
        const bool done = folder.isValid() && draw(eyes.right, pair.right, 0) && draw(eyes.left, pair.left, 0.45) &&
                          Qmi_ConvertToMPFStereo(file.fileName(), pair) >= 0 && file.open(QIODevice::ReadOnly);
        return done ? file.readAll() : QByteArray();
    });
}

// Goes round as long as the preview answers Again, with the stereo settings asked anew each time.
// Cancelling those settings leads back to the file dialog, cancelling the preview gives up
// altogether.
Made SaveAnaglyphImage(QWidget *owner, const ImageOrder &order)
{
    while (const auto choice = DispModeSetting3DMin::Execute(owner, true)) {
        const EyePair eyes = RenderStereoImage(order.size, choice->strength);
        QImage picture;
        const Made made = make(owner, [&](const Job &job) {
            const QImage right = job.render(eyes.right, 0, 0.45), left = job.render(eyes.left, 0.45, 0.9);
            picture = QMIL_ComposeAnaglyph(right, left, choice->AnaglyphMode);
            // Encoded in the same run, so that Save in the preview can return the bytes without
            // drawing again.
            return encodePicture(picture, order.path);
        });
        if (made.way != Made::Write || made.content.isEmpty())
            return made;
        if (const auto answer = ImagePreviewForm::Execute(ImagePreviewForm::Anaglyph, picture, owner);
            answer != ImagePreviewForm::Again)
            return answer == ImagePreviewForm::Save ? made : Made{Made::GiveUp};
    }
    return {Made::AskAgain};
}

Made makeFile(QWidget *owner, PaneSideView view, const ImageOrder &order)
{
    if (order.kind == ImageOrder::StereoFile)
        return SaveStereoImages(owner, order.size);
    if (order.kind == ImageOrder::Anaglyph)
        return SaveAnaglyphImage(owner, order);
    // The snapshot is taken before the job starts; the job only renders and encodes it.
    const PictureSnapshot snapshot = snapshotOf(view, order.size);
    return make(owner, [&](const Job &job) { return encodePicture(job.render(snapshot, 0, 0.9), order.path); });
}

bool isProtected(const QFileInfo &file) { return !file.isWritable() || !file.permission(QFile::WriteOwner); }

/// Asked before anything is drawn, so that nobody waits in vain.
bool mayWrite(QWidget *owner, const QString &path)
{
    const QFileInfo file(path), folder(file.path());
    // For a new file the folder is examined and a replacement tried out. Only missing permission
    // stops here; other faults show up when the file is written.
    if (!file.exists() && (isProtected(folder) || tryReplacing(path) == WriteResult::NoPermission)) {
        QMessageBox::warning(owner, ProductTitle, writeFault(WriteResult::NoPermission, path, 0));
        return false;
    }
    if (!file.exists())
        return true;
    if (isProtected(file)) {
        QMessageBox::warning(owner, ProductTitle,
                             u"「%1」は、\n読み取り専用ファイルのため保存ができません。"_s.arg(path));
        return false;
    }
    // No is the default button, so a hasty Enter does not overwrite the file.
    return QMessageBox::warning(owner, u"確認"_s, u"同名ファイルが存在します。上書きしますか？"_s,
                                QMessageBox::Yes | QMessageBox::No, QMessageBox::No) == QMessageBox::Yes;
}

void saveView(MainWindow &window, int entry)
{
    const PaneSideView view = outputView(entry);
    RX_MAIN::ShowCommandGuide("ImageWrite");
    prepareForOutput();
    const QSize pane = panePixels(view.pane);
    const auto preview = [view](QSize size) { return snapshotOf(view, size).render(); };
    // Lives outside the loop: the dialog writes the user's choice into it, so after a refusal or a
    // fault the next round begins with what was chosen last.
    ImageOrder order{QDir(imageFolder()).filePath(viewTitle(entry) + u'.' + pictureEnding()), pane};
    while (Etc_File::ShowSaveImageDialog(&window, pane, preview, view.pane == PanePerspective, order)) {
        const Made made = mayWrite(&window, order.path) ? makeFile(&window, view, order) : Made{Made::AskAgain};
        if (made.way == Made::GiveUp)
            break;
        if (made.way == Made::AskAgain)
            continue;
        // Empty content never reaches replaceFile, so a failed drawing cannot replace an existing
        // picture with an empty file.
        const WriteResult result = made.content.isEmpty() ? WriteResult::Failed : replaceFile(order.path, made.content);
        if (result == WriteResult::Done)
            return RX_UICTL::ShowStatusMessage(u"画像を保存しました"_s);
        QMessageBox::warning(&window, ProductTitle,
                             made.content.isEmpty() ? u"画像を保存できませんでした"_s
                                                    : writeFault(result, order.path, made.content.size()));
    }
    // Reached after cancelling or giving up, and clears the message that prepared or waiting steps
    // may have left.
    RX_UICTL::ShowStatusMessage({});
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    actions.onEach("ImageWriteMenu", [&window](int entry) { saveView(window, entry); });
});
} // namespace
