// The question about each texture whose picture was not found when a design or a part was read.

#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/materials/fileselectform.h"
#include "main/materials/materialdialogs.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{

enum Answer { Discarded = 0, DiscardAll = 1, Replaced = 2 }; // closing the window gives the first

Answer ShowTexQueryForm(const MissingImage &missing)
{
    QDialog dialog(MainWindow::instance());
    dialog.setObjectName(u"Tex_QueryForm"_s);
    dialog.setWindowTitle(u"テクスチャ"_s);
    auto *name = new QLineEdit(missing.file);
    name->setReadOnly(true);
    name->setMinimumWidth(460);
    name->setAccessibleName(u"ファイル名"_s);
    auto *discard = new QPushButton(u"破棄"_s), *all = new QPushButton(u"全て破棄"_s);
    auto *refer = new QPushButton(u"参照..."_s);
    auto *grid = new QGridLayout(&dialog);
    grid->addWidget(new QLabel(u"ビットマップファイルが見つかりません。"_s), 0, 0, 1, 3);
    grid->addWidget(name, 1, 0, 1, 3);
    for (int column = 0; QPushButton * button : {discard, all, refer})
        grid->addWidget(button, 2, column++);
    grid->setSizeConstraint(QLayout::SetFixedSize);
    refer->setDefault(true);
    refer->setFocus();
    all->setShortcut(Qt::Key_Escape);

    QObject::connect(discard, &QPushButton::clicked, &dialog, &QDialog::reject);
    QObject::connect(all, &QPushButton::clicked, &dialog, [&] { dialog.done(DiscardAll); });
    QObject::connect(refer, &QPushButton::clicked, &dialog, [&] {
        QString path;
        if (!FileSelectForm::ImgFileSelect(&dialog, path))
            return;
        if (Qmi_ChangeTextureImage(missing.texture, path) >= 0)
            return dialog.done(Replaced);
        QMessageBox::warning(&dialog, u"確認"_s,
                             u"「%1」は画像として読み込めません。"_s.arg(QFileInfo(path).fileName()));
    });
    return Answer(dialog.exec());
}

/// The question waits until the command that read the file is over, and the user's hand is free.
const AreaCommands commands([](Actions &, MainWindow &window) {
    auto *later = new QTimer(&window);
    later->setSingleShot(true);
    later->callOnTimeout([later] {
        if (Qmi_GetUnloadedImages().empty())
            return;
        if (g_UndoInfo.IsRecording() || QApplication::activeModalWidget() || QApplication::mouseButtons())
            later->start(200);
        else
            QueryUnloadedTextures();
    });
    for (const auto signal : {&ProgramEvents::documentReplaced, &ProgramEvents::historyChanged})
        QObject::connect(&events(), signal, later, [later] { later->start(0); });
});

} // namespace

void QueryUnloadedTextures()
{
    const std::vector<MissingImage> missing = Qmi_GetUnloadedImages();
    if (missing.empty())
        return;
    UndoRecord record(QME_UNDO_TEXTURE_OTHER, u"テクスチャ設定"_s);
    QGuiApplication::setOverrideCursor(Qt::ArrowCursor);
    Answer answer = Discarded;
    for (const MissingImage &image : missing) {
        if (answer != DiscardAll)
            answer = ShowTexQueryForm(image);
        if (answer != Replaced)
            Qmi_DeleteTexture(image.texture);
        RX_MAIN::RedrawAllPanes();
    }
    QGuiApplication::restoreOverrideCursor();
    Qmi_ClearUnloadedTexture();
    record.keep();
    emit events().sceneChanged();
}
