// The entries of the menus that lead to colours and textures.

#include "main/core/palettepages.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/materials/colortable.h"
#include "main/materials/materialdialogs.h"
#include "main/uistate/uictl.h"
#include "platform/childprocess.h"
#include "platform/folders.h"
#include "platform/library.h"

#include <QDirIterator>
#include <QFileDialog>
#include <QFileSystemWatcher>
#include <QMessageBox>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace
{

void makeColorFiles(MainWindow &window)
{
    const QString title = u"色ファイルの一括作成"_s, own = libraryFolder() + u"/COLOR/99MYCOL"_s;
    QDir().mkpath(own);
    const QString folder = QFileDialog::getExistingDirectory(&window, title, own);
    if (folder.isEmpty())
        return;
    const int count = COL_MAIN::saveColorsInUse(folder);
    emit paletteEvents().libraryChanged();
    if (count < 0)
        QMessageBox::warning(&window, title, u"ファイルを保存できません。保存パスを変更してください。"_s);
    else
        RX_UICTL::ShowStatusMessage(u"%1色を色ファイルに保存しました"_s.arg(count));
}

/// The palette shows what is saved into the texture folders as soon as it lies there.
class TextureWatch : public QObject
{
public:
    explicit TextureWatch(QObject *parent) : QObject(parent)
    {
        m_settled.setSingleShot(true);
        m_settled.setInterval(200);
        m_settled.callOnTimeout([] { emit paletteEvents().libraryChanged(); });
        connect(&m_folders, &QFileSystemWatcher::directoryChanged, &m_settled, qOverload<>(&QTimer::start));
    }
    void begin()
    {
        const QString root = libraryFolder() + u"/TEXTURE"_s;
        QDir().mkpath(root + u"/99MYTX"_s);
        m_folders.addPath(root);
        for (QDirIterator folder(root, QDir::Dirs | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
             folder.hasNext();)
            m_folders.addPath(folder.next());
    }
    void end() { m_folders.removePaths(m_folders.directories()); }

private:
    QFileSystemWatcher m_folders;
    QTimer m_settled;
};

/// These tools touch only the library, so the design stays open to work on meanwhile.
void connectPictureTool(MainWindow &window, int entry, const QString &name)
{
    constexpr int Job = 10001;
    Actions &actions = window.actions();
    const ActionName command("GazouKakouMenu", entry);
    const QString program = findProgram(name);
    auto *tool = new ChildProcess(&window);
    auto *saves = new TextureWatch(tool);
    actions.on(command, [=, &actions, &window] {
        actions.enable(command, false);
        saves->begin();
        qputenv("DOMIVA_OWNER_WINDOW", QByteArray::number(window.winId())); // the tool stays above it
        tool->start(Job, program, {});
    });
    actions.enable(command, !program.isEmpty());
    QObject::connect(tool, &ChildProcess::ended, &actions, [command, saves, &actions](int, int exitCode) {
        actions.enable(command, true);
        saves->end();
        emit paletteEvents().libraryChanged();
        RX_UICTL::ShowStatusMessage(exitCode < 0 ? u"画像加工を実行できませんでした"_s : u"処理を完了しました"_s);
    });
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    actions.on("EditAttributeSubMenu(4)", [] { EnvMap::EnvMap_ShowDialog(EditSelection.SelectedParts); });
    actions.on("PartsDrawTypeKey", [] {
        if (EditSelection.SelectedParts >= 0 && g_MainMode != ModeView)
            PartsDrawTypeDialog::Execute(EditSelection.SelectedParts);
    });
    actions.on("ColorEditMenu", [] { Col_MainForm2::OpenUsingPaletteFromMenu(-1); });
    actions.on("MakeColorFileMenu", [&window] { makeColorFiles(window); });
    connectPictureTool(window, 0, u"wizard/texforge/texforge"_s);
    connectPictureTool(window, 1, u"wizard/QwPhotoF/QwPhotoF"_s); // photo frames; not part of this product
});

} // namespace
