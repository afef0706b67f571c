#include "main/materials/fileselectform.h"

#include "engine/files.h"
#include "engine/pictures.h"
#include "formats/filekinds.h"
#include "main/core/palettepages.h"
#include "main/core/picturebrowser.h"
#include "main/core/toolwindowplace.h"
#include "main/foundation/events.h"
#include "main/foundation/libraryfile.h"
#include "main/foundation/product.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/materials/productinfo.h"
#include "main/materials/textures.h"
#include "main/uistate/uictl.h"
#include "platform/library.h"
#include "platform/usersettings.h"

#include <QtWidgets>
#include <bit>

using namespace Qt::StringLiterals;
using namespace FileSelectForm;

namespace
{

QString g_LastTextureFolder;

/// A texture file of the picture among the user's own; empty when it can't be made.
QString convertToTexture(const QString &picture)
{
    const QString path = takeAsTexture(picture, libraryFolder() + u"/TEXTURE/99MYTX"_s).path;
    if (!path.isEmpty())
        emit paletteEvents().libraryChanged();
    return path;
}

class BrowserWindow : public QDialog
{
public:
    BrowserWindow(QWidget *owner, ThumbBrowseKind kind, const QString &folder);
    ~BrowserWindow() override { g_FileBrowserOpen = opened && opened != this; } // the next one may be open already
    void done(int result) override;

    static inline QPointer<BrowserWindow> opened;
    PictureBrowser *const browser = new PictureBrowser({}, {});
    bool checkSize = false;
    QString chosen;

private:
    const char *kindSetting() const { return m_kind == Model ? "ModelComboIndex" : "ImageComboIndex"; }
    QWidget *sizeOptions();
    void listFilters();
    void showWhatIsThere();
    void showSelection();
    QString usableTexture(const QString &path);

    const ThumbBrowseKind m_kind;
    QComboBox *m_kinds = new QComboBox;
    QString m_folder; // the one that was shown last
    QPlainTextEdit *m_comment = new QPlainTextEdit;
    QPushButton *m_open = nullptr;
};

BrowserWindow::BrowserWindow(QWidget *owner, ThumbBrowseKind kind, const QString &folder) : QDialog(owner), m_kind(kind)
{
    opened = this;
    g_FileBrowserOpen = true;
    setObjectName(u"FileSelectForm"_s);
    setWindowTitle(u"開く"_s);
    auto *buttons = new QDialogButtonBox;
    m_open = buttons->addButton(u"開く(&O)"_s, QDialogButtonBox::AcceptRole);
    buttons->addButton(u"キャンセル"_s, QDialogButtonBox::RejectRole);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    m_comment->setReadOnly(true);
    m_comment->setFocusPolicy(Qt::ClickFocus);
    m_comment->setFixedHeight(3 * fontMetrics().lineSpacing() + 4);
    m_comment->setAccessibleName(u"ファイルの情報"_s);
    m_kinds->setAccessibleName(u"ファイルの種類"_s);

    auto *grid = new QGridLayout(this);
    grid->addWidget(browser, 0, 0, 1, 3);
    grid->addWidget(sizeOptions(), 1, 0);
    grid->addWidget(m_comment, 1, 1, 1, 2, Qt::AlignBottom);
    grid->addWidget(m_kinds, 2, 0, 1, 2, Qt::AlignLeft);
    grid->addWidget(buttons, 2, 2);
    grid->setRowStretch(0, 1);
    grid->setColumnStretch(1, 1);
    resize(740, 580);

    connect(browser, &PictureBrowser::selectionChanged, this, &BrowserWindow::showSelection);
    connect(browser, &PictureBrowser::activated, this, &QDialog::accept);
    connect(m_kinds, &QComboBox::currentIndexChanged, this,
            [this] { browser->setPatterns(m_kinds->currentData().toStringList()); });
    listFilters();
    const int entry = settingNumber("Environment", kindSetting(), 0);
    m_kinds->setCurrentIndex(entry >= 0 && entry < m_kinds->count() ? entry : 0);
    if (!browser->setFolder(folder) &&
        !browser->setFolder(QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation)))
        browser->setFolder(QDir::homePath());
    browser->focusPictures();
}

/// All that the window is for, then each type by itself; the many of photographs are one.
void BrowserWindow::listFilters()
{
    const auto add = [this](const QString &name, const QStringList &patterns) {
        m_kinds->addItem(u"%1(%2)"_s.arg(name, patterns.join(u';')), patterns);
    };
    if (m_kind == Model)
        add(u"すべてのデータ"_s, filePatterns(UseAsPart));
    else
        add(u"すべてのテクスチャデータ"_s, filePatterns(InTextureWindow));
    for (const FileFilter &filter : fileFilters(m_kind == Model ? InPartsRow : InTextureWindow))
        add(filter.name, filter.patterns);
    if (m_kind == Model)
        return;
    QStringList names;
    for (const FileFilter &filter : fileFilters(InPhotographs))
        names += filter.name;
    m_kinds->addItem(u"写真(%1)"_s.arg(names.join(u'・')), filePatterns(InPhotographs));
}

QWidget *BrowserWindow::sizeOptions()
{
    auto *frame = new QGroupBox(u"表示"_s);
    frame->setFixedWidth(200);
    auto *row = new QHBoxLayout(frame);
    for (const auto &[caption, side] : {std::pair{u"小(&S)"_s, 32}, {u"中(&M)"_s, 64}, {u"大(&L)"_s, 128}}) {
        auto *option = new QRadioButton(caption);
        row->addWidget(option);
        connect(option, &QRadioButton::toggled, this, [this, side = side](bool on) {
            if (on)
                browser->setCellSize({side, side});
        });
        option->setChecked(side == (m_kind == Model ? 128 : 64));
    }
    return frame;
}

/// A folder that the user enters may hold only files of another type than he chose last.
void BrowserWindow::showWhatIsThere()
{
    if (std::exchange(m_folder, browser->folder()) == browser->folder())
        return;
    const auto finds = [folder = QDir(m_folder), this](int entry) {
        return !folder.entryList(m_kinds->itemData(entry).toStringList(), QDir::Files).isEmpty();
    };
    for (int entry = 0; entry < m_kinds->count() && !finds(m_kinds->currentIndex()); ++entry)
        if (finds(entry))
            m_kinds->setCurrentIndex(entry);
}

void BrowserWindow::showSelection()
{
    showWhatIsThere();
    const QString path = browser->selectedFile();
    QString comment;
    if (!path.isEmpty() && m_kind == Model)
        Qmi_GetFileComment(path, comment);
    else if (!path.isEmpty())
        comment = textureComment(path);
    m_comment->setPlainText(comment);
    m_open->setEnabled(!path.isEmpty());
}

/// The file itself or a texture made of it; empty after the user was told why not.
QString BrowserWindow::usableTexture(const QString &path)
{
    const auto refuse = [&](const QString &why) {
        QMessageBox::warning(this, ProductTitle, why);
        return QString();
    };
    if (const QString fault = pictureFault(path); !fault.isEmpty())
        return refuse(fault);
    PictureSize size;
    Qmi_GetBmpSize(path, size);
    if (checkSize && size.bits == 1)
        return refuse(u"このイメージは、白黒です。\nテクスチャはカラーでないと利用できません。"_s);
    if (checkSize && !(std::has_single_bit(unsigned(size.width)) && std::has_single_bit(unsigned(size.height)))) {
        QMessageBox question(QMessageBox::Warning, ProductTitle,
                             u"このイメージのサイズは、%1×%2です。\nテクスチャは縦及び横のサイズがそれぞれ\n"
                             u"２のべき乗のイメージでないと利用できません。"_s.arg(size.width)
                                 .arg(size.height),
                             QMessageBox::Cancel, this);
        QPushButton *convert = question.addButton(u"変換して使う(&V)"_s, QMessageBox::AcceptRole);
        question.setDefaultButton(convert);
        question.exec();
        if (question.clickedButton() != convert)
            return {};
    } else if (size.bits <= 24) {
        return path;
    }
    const QString converted = convertToTexture(path);
    return converted.isEmpty() ? refuse(u"テクスチャファイルに変換できませんでした。"_s) : converted;
}

void BrowserWindow::done(int result)
{
    if (result == Accepted) {
        chosen = browser->selectedFile();
        if (chosen.isEmpty() || !isVisible())
            return;
        if (!QFileInfo::exists(chosen)) {
            QMessageBox::warning(this, u"ファイルアクセスエラー"_s, chosen + u"のファイルが見つかりません。"_s);
            browser->setFolder(browser->folder());
            return;
        }
        if (m_kind == Texture && (chosen = usableTexture(chosen)).isEmpty())
            return;
    }
    if (m_kind == Texture)
        g_LastTextureFolder = browser->folder();
    setSetting("Directories", "LastRxmPath", browser->folder());
    setSetting("Environment", kindSetting(), m_kinds->currentIndex());
    opened = nullptr;
    g_FileBrowserOpen = false;
    RX_UICTL::ShowStatusMessage({}); // how to take what it showed
    QDialog::done(result);
}

QString firstTextureFolder(const QString &file)
{
    if (QFileInfo(g_LastTextureFolder).isDir())
        return g_LastTextureFolder;
    // A picture that came inside a design lies in the work folder, where there is nothing to choose.
    if (QFileInfo::exists(file) && pictureName(file) == QFileInfo(file).completeBaseName())
        return QFileInfo(file).path();
    // The library's own top folder holds nothing to choose from.
    const QDir root(storedText("Directories", "TextureLibDir0"));
    const QStringList folders = root.entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name);
    return root != QDir(libraryFolder() + u"/TEXTURE"_s) || folders.isEmpty() ? root.path()
                                                                              : root.filePath(folders.first());
}

} // namespace

QString pictureFault(const QString &path)
{
    const QString fault = textureFault(path);
    return fault.isEmpty() && readPicture(path).isNull() ? unreadablePicture(path) : fault;
}

bool FileSelectForm::ImgFileSelect(QWidget *owner, QString &file, bool checkSize)
{
    if (BrowserWindow::opened)
        return false;
    BrowserWindow window(owner, Texture, firstTextureFolder(file));
    window.checkSize = checkSize;
    if (window.exec() != QDialog::Accepted)
        return false;
    file = window.chosen;
    return true;
}

bool FileSelectForm::showForDragging(ThumbBrowseKind kind, const QString &caption, const QString &folder,
                                     bool closeAfterDrop, std::function<void(const QString &path)> open)
{
    if (BrowserWindow::opened)
        return false;
    auto *window = new BrowserWindow(MainWindow::instance(), kind, folder);
    window->setAttribute(Qt::WA_DeleteOnClose);
    window->setWindowTitle(caption);
    QObject::connect(&events(), &ProgramEvents::closeToolWindows, window, &QDialog::reject);
    QObject::connect(window, &QDialog::finished, window, [=](int result) {
        keepPlace(*window, *MainWindow::instance());
        if (g_MainMode == ModeFileBrowser)
            RX_UICTL::BackToTool();
        if (result == QDialog::Accepted && open)
            open(window->chosen);
    });
    QObject::connect(window->browser, &PictureBrowser::dragged, window, [=] {
        const QString path = window->browser->selectedFile();
        auto *drag = new QDrag(MainWindow::instance());
        drag->setMimeData(new QMimeData);
        drag->mimeData()->setUrls({QUrl::fromLocalFile(path)});
        drag->setPixmap(QPixmap::fromImage(smallPicture(path, {48, 48})));
        RX_UICTL::BackToTool();
        if (drag->exec(Qt::CopyAction) != Qt::IgnoreAction && closeAfterDrop)
            CloseWindow();
    });
    RX_UICTL::ChangeMode(ModeFileBrowser);
    restorePlace(*window, *MainWindow::instance()); // at first off the plan, into which files are dragged
    window->show();
    return true;
}

void FileSelectForm::CloseWindow()
{
    if (BrowserWindow::opened)
        BrowserWindow::opened->reject();
}
