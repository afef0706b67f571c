#pragma once
// The floating window that tells about one item of the catalogue, and the web search for an item.
// What nothing here calls is there for other programs of the suite.
//
//     QXPROPPANE_ShowPropPanel(path, PropPaneKind::Part, corner.x(), corner.y());
//
// There is one window in a process. It takes neither the keyboard nor a drag, and goes by itself when the pointer
// leaves it. All functions are for the window's thread; x and y are its bottom left corner on the screen.

#include <QImage>
#include <QString>

class QWidget;

enum class PropPaneKind { Part = 0, Material = 1, FlatPart = 2, Information = 3, Note = 4 };
enum class SearchSite { Yahoo = 1, Google = 2, Rakuten = 3 };

/// An item that has no file here, such as a hit of the internet search.
struct PropPaneParam {
    PropPaneKind kind = PropPaneKind::Part;
    QString title;     ///< not shown
    QString itemTitle; ///< its file name without the ending
    QString maker, series, productName, modelNumber, price, priceUnit, sizeW, sizeD, sizeH;
    QString color, feature, material, style, remarks;
    QImage thumbnail;
    int x = 0, y = 0;
};

/// What the kinds `Information` and `Note` show; a note only its body.
struct PropPaneInformation {
    QString title, body, picturePath, link, linkTip;
};

/// Reads the settings. The functions below do it by themselves at their first use.
int QXPROPPANE_Init();
/// Ends the window and its preview; a later call begins anew.
void QXPROPPANE_Terminate();

/// Where the files with the addresses of web pages lie; at the start the installed data.
int QXPROPPANE_SetInstallFolder(const QString &folder);
/// Where the preview looks for pictures that a part only names. It is made when missing.
int QXPROPPANE_SetTmpFolder(const QString &folder);
/// Has no effect: the window has the look of the program and needs no skin.
int QXPROPPANE_SetBitmapFolder(const QString &folder);

/// These always give 0. A material whose picture cannot be read hides the window.
int QXPROPPANE_ShowPropPanel(const QString &path, PropPaneKind kind, int x, int y, QWidget *parent = nullptr);
int QXPROPPANE_ShowPropPanel(const PropPaneInformation &information, PropPaneKind kind, int x, int y,
                             QWidget *parent = nullptr);
int QXPROPPANE_ShowPropPanelFromParam2(const PropPaneParam &item);
/// The item is shown as a part, whatever its kind.
int QXPROPPANE_ShowPropPanelFromParam(const PropPaneParam &item);

/// -1 when the window was not shown.
int QXPROPPANE_ClosePropPanel();
bool isPropPanelShown();

/// Opens the browser on a search for a part (.q3d) or a texture (.qtb). 0 opened, -1 refused or a file is missing,
/// -2 the file with the site's address cannot be read.
int QXPROPPANE_SearchWeb(SearchSite site, const QString &path);
