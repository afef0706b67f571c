#pragma once
// The bottom palette:
//
//     kinds, or the title | box of controls | tabs and row
//     of a tool or pack   | the pages of a tool kind
//
// The box of a kind has a line of buttons, then the kind's pages, then a line of check boxes.

#include "main/core/palettepages.h"

#include <map>

class PaletteBrowser;
class QBoxLayout;
class QLabel;
class QToolButton;
class SideButton;

class PalettePanel : public QWidget
{
    Q_OBJECT
public:
    explicit PalettePanel(MainWindow &window);

    PaletteBrowser &browser() { return *m_browser; }

    /// The order of the buttons, whichever area adds its own first.
    enum ButtonPlace { Edit, Find, Pick, Keep };
    /// Into the box of a kind with a row; each line has room for five buttons or two short checks.
    void addButton(PaletteKind kind, QWidget *button, ButtonPlace place = Edit);
    void addCheck(PaletteKind kind, QWidget *check);

    /// The user's choice, which is stored.
    void Pal_SetPaletteShown(bool shown);
    bool GetPalettePlace() const;

private:
    struct Box {
        QWidget *widget = nullptr;
        QBoxLayout *buttons = nullptr, *pages = nullptr, *checks = nullptr;
        std::vector<ButtonPlace> places = {}; // of the buttons
    };
    Box &boxOf(PaletteKind kind);
    QWidget *makeKindTabs();
    QWidget *makeHeading();
    QWidget *makeToolArea();
    void showKind();
    void showPlace(bool shown);
    void updateEnabled();

    MainWindow &m_window;
    PaletteBrowser *m_browser;
    QWidget *m_body, *m_kindTabs, *m_heading, *m_tools;
    QBoxLayout *m_boxLine, *m_toolLine;
    QLabel *m_picture, *m_title, *m_guide;
    QToolButton *m_switch;
    std::map<PaletteKind, SideButton *> m_kindButtons;
    std::map<PaletteKind, Box> m_boxes;
    QList<PalettePage *> m_pages; // those that are shown
};

/// That of the main window; made when it is first asked for, so areas may use it while they connect their commands.
PalettePanel &palettePanel();
