#pragma once
// The catalogue of parts and textures and the online services around it; docs/catalogue.md tells how it is built.
// A query fills one of three lists and gives its length; `QX_GetAt` reads the entries:
// What nothing here calls is there for other programs of the suite.
//
//     const int count = QX_SelectDB(u"ﾘﾋﾞﾝｸﾞ"_s, u"すべて"_s, SearchKind::Parts, false, u"花子"_s);
//     const PARTNAME first = QX_GetAt(0, CatalogueResultList::Selection);
//
// Everything is called on the window's thread, which stays alive during long work. Before `QX_Init`, and while another
// call is at work, a call does nothing and gives 0, false or nothing; only those that bring up to date give true then.

#include "catalog/entries.h"
#include "catalog/keys.h"
#include "platform/http.h"

class QWidget;

/// A second start is ignored. The setting "Directories" / "IndexDBDir" takes the place of the database path.
void QX_Init(const QString &productCode, const QString &databasePath, QWidget *owner);
/// For another product, whose library and temporary folder stand below its own settings key.
void QX_InitEx(const QString &productCode, const QString &databasePath, QWidget *owner, const QString &productKey);
bool QX_SetParent(QWidget *owner);
void QX_Terminate();
bool QX_UpdateChanger();

/// Every call opens the database when it needs it, and closes it at its end.
bool QX_ConnectDB();
bool QX_DisconnectDB();
/// False when it could not be done, as while another program writes.
bool QX_CompactDatabase();

// The keyword search; its list is `Hits`.

/// With `keepOpen` a `QX_FindDC` follows, which tells the user when nothing at all was found.
int QX_FindDB(const QString &keyword, const QString &folder, SearchKind kind, bool keepOpen);
/// The same in steps, for several folders. A position of 0 to 100 is shown by the progress bar.
void QX_FindDBStart(const QString &keyword);
int QX_FindDBFind(const QString &folder, SearchKind kind, bool keepOpen, int position);
void QX_FindDBEnd();
/// Narrows selections and online searches to a maker of `QX_ListUpMaker`, or with "NULL" to none. The index is 0.
bool QX_AddKeyword(int index, const QString &maker);
void QX_ResetKeyword();

// Reading the lists. An index outside a list means its nearest end; all but the first read the list `Online`.

PARTNAME QX_GetAt(int index, CatalogueResultList list);
/// `AttributeCount` texts; the server is asked once for each entry.
QStringList QX_GetAttr(int index, const HttpProgress &goOn = {});
QImage QX_GetThumbnail(int index);
/// The same two for the list without the left twins of right-hand parts.
QStringList QX_GetAttrFit(int index);
QImage QX_GetThumbnailForDiruva(int index);
/// The thumbnail as a bitmap in the temporary folder; empty when there is none.
QString QX_GetThumbnailFile(int index);
/// All of them together; the entries name their files then.
void QX_FetchThumbnails(const HttpProgress &goOn);
/// Asks for texts and picture without waiting. `done` comes when both functions above have their answer at once.
void QX_Describe(int index, const std::function<void()> &done);

// Selections; their list is `Selection`. Folder and key are a `CataloguePlace`, the taste is the name of a profile.

int QX_ListUpMaker(const QString &folder, const QString &key, SearchKind kind);
int QX_ListUpMaker_F(const QString &folder, SearchKind kind);
QString QX_MakerGetAt(int index);
/// Of `SearchKind::Changer` one entry for each style of the taste: its name, and its folder when there is one.
int QX_SelectDB(const QString &folder, const QString &key, SearchKind kind, bool popular, const QString &taste);
int QX_SelectDB_F(const QString &folder, SearchKind kind, bool popular, const QString &taste);
/// The files that a list file names, one a line, after one line of heading in a ".DAT" and two in a ".TXT".
int QX_SelectFile(const QString &listFile, SearchKind kind, bool popular, const QString &taste);
/// Lets the user choose any folder.
bool QX_SelectFolder(QWidget *owner, QString &path, const QString &title, const QString &caption,
                     const QString &initial);

// The data centre; its list is `Online`.

/// Logs in and searches, after a `QX_FindDB` with `keepOpen`.
int QX_FindDC(const QString &keyword, int partsLayer, SearchKind kind);
bool QX_SaveFileDC(const QString &listFile);
/// Only a file that was saved since the start is read.
int QX_LoadFileDC(const QString &listFile);
int QX_LoadFileDCEx(const QString &listFile, SearchKind kind, bool popular, const QString &taste);
bool QX_IsSavedFileDC(const QString &listFile);

// Keeping the catalogue up to date.

/// After a ".q3d" or ".qtb" file was written into the library.
bool QX_AddParts(const QString &file);
/// Many at once take little longer than one. Cancel leaves them to the next search.
bool QX_AddParts(const QStringList &files);
bool QX_UpdateDB(const QString &folder, SearchKind kind);
bool QX_UpdateDBProgress(const QString &folder, SearchKind kind, int position);
/// The whole library, unless that was done within three days and there is no "PARTS/_dbupdate.txt".
bool QX_UpdateDBAll(bool showProgress);
bool QX_UpdateDBAllForDev(bool showProgress);
bool QX_UpdateStartUpDBAll();

// The popularity ranking, for users who take part.

/// Fetches the ranking when it is due.
bool QX_UpdatePopularity(bool showProgress);
/// One use of a file. The first one asks whether the user takes part, where there is a service.
void QX_CountUp(const QString &file);
bool QX_UploadPopularity();

// Other services.

/// Logs in and opens the user's album in the browser.
bool QX_LoginAlbum();
/// The dialog of the connection settings: 1 saved, 2 cancelled.
int QX_KVProxySet();
/// False, and the texts stay, when no proxy is in use.
bool QX_KVProxyData(bool secure, QString &server, QString &user, QString &password);
/// Has the floor-plan program write its three tally files; false at once when it does not run.
bool QX_EstOut(QWidget *owner);
/// The rendering service. `login` is the text that its client keeps between logins.
bool QX_QRLoginEx(QString &login);
/// 1 when the texts are filled; the next question needs a new login.
int QX_QRGetZanPoint(qint64 pixels, QString &text1, QString &text2, QString &points);
