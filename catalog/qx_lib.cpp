/*
 * Forwards free functions to one shared library object, which the first start creates and the end
 * drops. Most go through `call`, which turns them away with a value chosen for each when there is
 * no object or another call is at work. A few read or set the object directly and so answer even
 * in the middle of long work. Functions that need two steps make two calls one after the other,
 * because a call inside a call would be refused.
 */
#include "catalog/qx_lib.h"

#include "catalog/library.h"
#include "catalog/online/album.h"
#include "catalog/settings.h"
#include "catalog/windows/proxydialog.h"
#include "catalog/windows/tally.h"
#include "platform/proxy.h"

#include <QFileDialog>
#include <QGridLayout>
#include <QLabel>
#include <QScopedValueRollback>

using namespace Qt::StringLiterals;
using Showing = CQX_Lib::Showing;

namespace
{
// Owned here, and by `call` too for as long as a method runs.
std::shared_ptr<CQX_Lib> instance;
// A plain flag is enough, because everything is called on the window's thread.
bool atWork = false;

/// Events are served during long work, so a second call or the program's end may come in the middle of it.
template <class Result, class Member, class... Arguments>
Result call(Result refused, Member member, const Arguments &...arguments)
{
    // A copy of the pointer, not a reference: when `QX_Terminate` comes while events are served,
    // the object lives on until the running method has returned.
    const std::shared_ptr<CQX_Lib> held = instance;
    if (!held || atWork)
        return refused;
    // The flag falls back on every way out, an exception included; left standing, it would have
    // all later calls refused.
    const QScopedValueRollback working(atWork, true);
    // A method without a result has nothing to hand on, so true says that it ran and `refused`
    // that it did not.
    if constexpr (std::is_void_v<std::invoke_result_t<Member, CQX_Lib &, Arguments...>>) {
        std::invoke(member, *held, arguments...);
        return true;
    } else {
        return std::invoke(member, *held, arguments...);
    }
}

// Gives two of the three ways of showing; `Alone` is used by `QX_UpdateStartUpDBAll` only.
Showing showing(bool showProgress) { return showProgress ? Showing::OverOwner : Showing::Nothing; }
} // namespace

void QX_Init(const QString &productCode, const QString &databasePath, QWidget *owner)
{
    const QString named = catalogue::text(u"Directories"_s, u"IndexDBDir"_s);
    QX_InitEx(productCode, named.isEmpty() ? databasePath : named, owner, {});
}

void QX_InitEx(const QString &productCode, const QString &databasePath, QWidget *owner, const QString &productKey)
{
    // With an object in place all four arguments are dropped, the owner too; `QX_SetParent` is the
    // way to another window.
    if (!instance)
        instance = std::make_shared<CQX_Lib>(productCode, databasePath, owner, productKey);
}

bool QX_SetParent(QWidget *owner)
{
    if (instance)
        instance->ownerWindow = owner;
    return instance != nullptr;
}

// During a call this gives up only one of two references. `atWork` stays set until that call
// returns, so an object made in the meantime refuses its calls until then.
void QX_Terminate() { instance.reset(); }
bool QX_UpdateChanger() { return true; }

bool QX_ConnectDB() { return call(false, &CQX_Lib::DB_Init); }
bool QX_DisconnectDB() { return call(false, &CQX_Lib::DisconnectDB); }
bool QX_CompactDatabase() { return call(true, &CQX_Lib::CompactDatabase); }

int QX_FindDB(const QString &keyword, const QString &folder, SearchKind kind, bool keepOpen)
{
    // Three calls in a row, each of which takes and frees the flag. With an empty keyword the
    // first one stops the search, the second gives 0, and the third still closes the database.
    QX_FindDBStart(keyword);
    // The position -1 stands for none; `FindDBFind` then shows 20 percent.
    const int count = QX_FindDBFind(folder, kind, keepOpen, -1);
    QX_FindDBEnd();
    return count;
}

void QX_FindDBStart(const QString &keyword) { call(false, &CQX_Lib::FindDBStart, keyword); }

int QX_FindDBFind(const QString &folder, SearchKind kind, bool keepOpen, int position)
{
    return call(0, &CQX_Lib::FindDBFind, folder, kind, keepOpen, position);
}

void QX_FindDBEnd() { call(false, &CQX_Lib::FindDBEnd); }
// Any index but 0 gives false before the library is asked, and the filter stays as it was.
bool QX_AddKeyword(int index, const QString &maker) { return index == 0 && call(false, &CQX_Lib::setMaker, maker); }

void QX_ResetKeyword()
{
    if (instance)
        instance->MakerFilter.clear();
}

// Read without the flag, so entries can be had while another call is at work. Before the start the
// answer is a default entry.
PARTNAME QX_GetAt(int index, CatalogueResultList list) { return instance ? instance->entry(index, list) : PARTNAME(); }

QStringList QX_GetAttr(int index, const HttpProgress &goOn)
{
    // A refused call still gives a list of `AttributeCount` empty texts, so the caller may index
    // it without asking for its length.
    return call(QStringList(AttributeCount), &CQX_Lib::attributes, index, goOn);
}

QImage QX_GetThumbnail(int index) { return call(QImage(), &CQX_Lib::thumbnail, index); }

QStringList QX_GetAttrFit(int index)
{
    // `unfolded` turns an index of the list without left twins into a position in the full one.
    // Its call has ended when `QX_GetAttr` makes the next; a nested one would be refused. A
    // refusal gives -1 and ends in empty texts.
    const int position = call(-1, &CQX_Lib::unfolded, index);
    return position < 0 ? QStringList(AttributeCount) : QX_GetAttr(position);
}

QImage QX_GetThumbnailForDiruva(int index)
{
    // A negative index is raised to 0 before it is translated, so -1 asks for the first entry.
    const int position = call(-1, &CQX_Lib::unfolded, std::max(index, 0));
    return position < 0 ? QImage() : QX_GetThumbnail(position);
}

QString QX_GetThumbnailFile(int index) { return call(QString(), &CQX_Lib::thumbnailFile, index); }
void QX_FetchThumbnails(const HttpProgress &goOn) { call(false, &CQX_Lib::fetchThumbnails, goOn); }

void QX_Describe(int index, const std::function<void()> &done)
{
    // Tests the flag but does not set it, since the answer comes after the return. When the
    // request is refused here, `done` is not called.
    if (instance && !atWork)
        instance->describe(index, done);
}

int QX_ListUpMaker(const QString &folder, const QString &key, SearchKind kind)
{
    return call(0, &CQX_Lib::ListUpMaker, CataloguePlace{folder, key, kind});
}

int QX_ListUpMaker_F(const QString &folder, SearchKind kind) { return QX_ListUpMaker(folder, FolderPathKey, kind); }
QString QX_MakerGetAt(int index) { return instance ? instance->MakerList.value(index) : QString(); }

int QX_SelectDB(const QString &folder, const QString &key, SearchKind kind, bool popular, const QString &taste)
{
    return call(0, &CQX_Lib::SelectDB, CataloguePlace{folder, key, kind}, popular, taste);
}

int QX_SelectDB_F(const QString &folder, SearchKind kind, bool popular, const QString &taste)
{
    return QX_SelectDB(folder, FolderPathKey, kind, popular, taste);
}

int QX_SelectFile(const QString &listFile, SearchKind kind, bool popular, const QString &taste)
{
    return call(0, &CQX_Lib::SelectFile, listFile, kind, popular, taste);
}

bool QX_SelectFolder(QWidget *owner, QString &path, const QString &title, const QString &caption,
                     const QString &initial)
{
    // With a folder that is gone, the dialog would open on a name that it refuses.
    QFileDialog dialog(owner, caption, QFileInfo(initial).isDir() ? initial : QDir::homePath());
    dialog.setFileMode(QFileDialog::Directory);
    dialog.setOption(QFileDialog::ShowDirsOnly);
    // The title goes into a new last row across all columns, and the layout makes the label a
    // child of the dialog. Where the dialog has no grid layout the title is left out.
    if (auto *grid = qobject_cast<QGridLayout *>(dialog.layout()); grid && !title.isEmpty())
        grid->addWidget(new QLabel(title), grid->rowCount(), 0, 1, -1);
    // After a cancel `path` keeps the value it came with.
    if (dialog.exec() != QDialog::Accepted || dialog.selectedFiles().isEmpty())
        return false;
    path = dialog.selectedFiles().first();
    return true;
}

int QX_FindDC(const QString &keyword, int partsLayer, SearchKind kind)
{
    return call(0, &CQX_Lib::FindDC, keyword, partsLayer, kind);
}
bool QX_SaveFileDC(const QString &listFile) { return call(false, &CQX_Lib::SaveFileDC, listFile); }
int QX_LoadFileDC(const QString &listFile) { return call(0, &CQX_Lib::LoadFileDC, listFile); }

int QX_LoadFileDCEx(const QString &listFile, SearchKind kind, bool popular, const QString &taste)
{
    return call(0, &CQX_Lib::LoadFileDCEx, listFile, kind, popular, taste);
}

bool QX_IsSavedFileDC(const QString &listFile) { return instance && instance->savedListFiles.contains(listFile); }

bool QX_AddParts(const QString &file) { return QX_AddParts(QStringList{file}); }
bool QX_AddParts(const QStringList &files) { return call(false, &CQX_Lib::AddParts, files); }
bool QX_UpdateDB(const QString &folder, SearchKind kind) { return QX_UpdateDBProgress(folder, kind, -1); }

bool QX_UpdateDBProgress(const QString &folder, SearchKind kind, int position)
{
    return call(false, &CQX_Lib::UpdateDB, folder, kind, position);
}

bool QX_UpdateDBAll(bool showProgress) { return call(true, &CQX_Lib::UpdateDBAll, showing(showProgress), false); }
bool QX_UpdateDBAllForDev(bool showProgress) { return call(true, &CQX_Lib::UpdateDBAll, showing(showProgress), true); }

bool QX_UpdateStartUpDBAll()
{
    // Both results are dropped: a first step that fails or is refused does not hold back the
    // second, and the caller gets true in either case.
    call(true, &CQX_Lib::UpdateDBAll, Showing::Alone, false);
    call(true, &CQX_Lib::UpdatePopularity, Showing::Alone);
    return true;
}

bool QX_UpdatePopularity(bool showProgress) { return call(true, &CQX_Lib::UpdatePopularity, showing(showProgress)); }
void QX_CountUp(const QString &file) { call(false, &CQX_Lib::CountUp, file); }
bool QX_UploadPopularity() { return call(true, &CQX_Lib::UploadPopularity); }

bool QX_LoginAlbum()
{
    // `std::invoke` takes a lambda like a method, so a free function gets the same guard against
    // nested calls.
    return call(false, [](CQX_Lib &library) { return LoginAlbum(library.ownerWindow); });
}

// Needs no library: before the start the dialog simply has no owner.
int QX_KVProxySet() { return editProxySettings(instance ? instance->ownerWindow.get() : nullptr) ? 1 : 2; }

bool QX_KVProxyData(bool secure, QString &server, QString &user, QString &password)
{
    // Loaded anew at each call, so changes made in the dialog count at once, and it works without
    // a library too.
    const ProxySettings settings = ProxySettings::Load();
    const Proxy &proxy = settings.forChannel(secure);
    if (settings.inUse())
        std::tie(server, user, password) = std::tuple(proxy.server(), proxy.user, proxy.password);
    return settings.inUse();
}

bool QX_EstOut(QWidget *owner)
{
    return call(false, [owner](CQX_Lib &library) { return EstOut(owner ? owner : library.ownerWindow.get()); });
}

bool QX_QRLoginEx(QString &login)
{
    // `call` hands its arguments on as constants, so a text that is to be filled must come in
    // through the capture; the same holds for the three texts of `QX_QRGetZanPoint`.
    return call(false, [&](CQX_Lib &library) { return library.renderService.QRLoginEx(library.ownerWindow, login); });
}

int QX_QRGetZanPoint(qint64 pixels, QString &text1, QString &text2, QString &points)
{
    return call(0, [&](CQX_Lib &library) { return library.renderService.QRGetZanPoint(pixels, text1, text2, points); });
}
