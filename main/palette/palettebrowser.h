#pragma once
// The tabs and the row of files of the palette that is shown. Whoever does something with an item listens here:
//
//     QObject::connect(&paletteBrowser(), &PaletteBrowser::itemDragged, &window, [](int item) { … });
//
// Items are places in `files()`. Under a kind without a row there are no tabs and no files, and calls change nothing.

#include "main/palette/palettemodel.h"

class PaletteRow;
class Tab3DKV3;

class PaletteBrowser : public QWidget
{
    Q_OBJECT
public:
    PaletteBrowser();

    PaletteClass &model() { return m_model; }
    Tab3DKV3 &tabStrip() { return *m_tabs; }
    PaletteRow &row() { return *m_row; }

    /// Null when there is none.
    const PaletteTabRecord *currentTab() const { return m_tab; }
    bool currentTabIs(TabSource source) const { return m_tab && m_tab->source == source; }
    const PaletteFiles &files() const { return m_files; }
    /// -1 none.
    int palSelFile() const;
    const PaletteFileInfo *selectedFile() const;

    /// Also the current one is listed again.
    void Pal_SelectTab(int tab);
    void selectPopupItem(int item);
    /// The first other tab whose caption matches a pattern such as "壁紙*"; -1 when only the current one does, or none.
    int Pal_SelectTabFromCaption(const QString &pattern);
    /// The favourites, the search results …; false when the kind has no such tab.
    bool selectTabOf(TabSource source);
    /// The first tab with a folder that matches.
    bool selectTabByFolder(const QString &pattern);

    void deselect() { select(-1); }
    void Mai_SelectPaletteFromIndex(int item);
    /// The file itself, else one of its name in another folder or letter case.
    void Mai_SelectPaletteFromFileName(const QString &path);
    /// To the first file whose folder matches both patterns; the selection stays.
    void Mai_ScrollPaletteWithKeyWord(const QString &first, const QString &second);

    /// Lists the row again; with `fromStart` it forgets its place and its selection.
    void relist(bool fromStart = false);
    /// Reads the folders of the present kind again, after a search or when a folder came or went.
    void rebuildTabs();
    /// After the roots were changed: all palettes begin anew.
    void Mai_UpdateTab();

signals:
    /// The strip holds the tabs of another kind, or new ones: marks have to be set again.
    void tabsShown();
    /// The user has clicked a tab.
    void tabChosen();
    /// Other files are in sight: what hangs on an item, a drag or a window, ends.
    void rowChanged();
    /// `selectedFile` is another one, or none.
    void selectionChanged();

    /// With any button; the item is selected already.
    void itemPressed(int item, Qt::MouseButton button, Qt::KeyboardModifiers keys);
    /// Pressed with the left button and let go where it was.
    void itemClicked(int item);
    /// The pointer has begun to move with the left button held. `row().viewport()` has the mouse until its release.
    void itemDragged(int item);
    /// Double click or Enter.
    void itemActivated(int item);
    void itemMenuAsked(int item, QPoint onScreen);
    /// The pointer is over another item, -1 over none; `row().itemRect` tells where.
    void itemPointed(int item);

private:
    QWidget *makeTabLine();
    void chooseTab(int tab);
    void showKind();
    void showFiles(PaletteFiles files);
    void followScene();
    void select(int item);
    void showStatus();
    void rowTurned();

    PaletteClass m_model;
    PaletteKind m_kind = PaletteKind::None;
    PaletteTabRecord *m_tab = nullptr; // in the model
    PaletteFiles m_files;
    Tab3DKV3 *m_tabs;
    PaletteRow *m_row;
    QWidget *m_tabLine = nullptr;
};

PaletteBrowser &paletteBrowser();
