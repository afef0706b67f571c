#pragma once
// The modal window in which the section of an extrusion, a solid of revolution or a sweep body is drawn: menus,
// toolbar and fields around the drawing area. The section is always as it is drawn, so that it is in every copy of the
// design; cancel puts the first one back.

#include "controls/fieldset.h"
#include "main/shapes/sectioncanvas.h"

#include <QDialog>

class QLabel;
class QMenu;
class QMenuBar;

class Mdl_EditForm : public QDialog
{
public:
    /// `one` are the lengths that the number 1 stands for. `preview` shows the section in the scene. The window deletes
    /// itself when it closes.
    Mdl_EditForm(Section &section, const Vec2 &one, std::function<void()> preview, QWidget *parent);
    void done(int result) override;

protected:
    void closeEvent(QCloseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *) override;

private:
    /// A menu entry; one with a picture can stand in the toolbar too.
    struct Entry {
        const char *name, *caption, *picture = nullptr;
    };
    QAction *addEntry(QMenu *menu, const Entry &entry, std::function<void()> command,
                      std::function<bool()> enabled = {});
    void addEdit(QMenu *menu, const Entry &entry, std::function<void()> edit, std::function<bool()> enabled = {});
    QAction *addSwitch(QMenu *menu, const Entry &entry, bool &option, bool meaning = true);
    void addEditMenu(QMenu *menu);
    void addViewMenu(QMenu *menu);
    void addArrangeMenu(QMenu *menu);
    QMenuBar *menuBar();
    QWidget *toolBar();
    QGridLayout *pointFields();
    QLayout *sidePanel();
    QWidget *buttons();
    bool takeSection();
    bool hasChord() const;

    Section &m_section;
    const Section m_atOpening;
    const Vec2 m_one;
    const std::function<void()> m_preview;
    SectionModel m_model;
    SectionOptions m_options;
    FieldSet m_fields;
    SectionCanvas *m_canvas;
    QLabel *m_status;
};
