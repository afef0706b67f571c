#pragma once
// The timeline's window. It shows one sheet at a time, a path or a motion, and writes every change into the scene at
// once, within its step of undo.

#include "main/core/camera.h"
#include "main/core/toolwindow.h"
#include "main/parts/company.h"
#include "main/parts/wallopenings.h"
#include "main/timeline/scenekeys.h"

#include <QTimer>

class QMenuBar;

namespace Timeline
{

class TrackView;

/// The paths that can be edited: all but the one round the house.
std::vector<ViewName> editablePaths();

class Editor : public ToolWindow
{
public:
    static constexpr int NewPath = -2;
    /// For a path, or with lead -1 for the motion of the part alone.
    Editor(int lead, int part);

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    // editorcontrols.cpp
    QMenuBar *makeMenus();
    QWidget *makePathRow();
    QWidget *makeMotionFields();
    void layOut();

    // editor.cpp
    void beginStep();
    void endStep(bool keep);
    void loadPath();
    void choosePath(int lead);
    void showPathPage();
    void showMotionPage(int part);
    void showGuidance();
    void armShift();
    void showMotionOfRow(int part);
    void leaveMotion();
    void followScene();
    void pose(const Placement &placement) const;
    bool holdsWork() const override { return m_modified; }
    void putAtRest() const override;
    void closing(bool accepted) override;
    void closed(bool accepted) override;

    bool onMotionPage() const { return m_sheet.tracks.front().kind == Track::Motion; }
    int part() const { return m_sheet.tracks.front().part; }
    /// The key under the cursor, else the next one, else the last.
    MotionKey shownKey() const;
    void changed();
    /// While the user moves the camera or the part: all of that makes one change.
    void changedLive();
    bool canUndo() const { return !m_past.empty(); }
    void undo();
    void writeSheet();
    void showSheet();
    void showMoment();
    void cursorMoved();
    void SetViewParamater();
    void Prt_SetData();

    void add();
    void editUnderCursor();
    void deleteAll();
    void setRate(int rate);
    void chooseOtherPart();
    void startInstead(int part);

    // preview.cpp
    void startPreview();
    void previewStep();
    void stopPreview();
    double previewTime() const;

    /// What one page holds, for the undo within this window.
    struct Content {
        std::vector<Track> tracks;
        MotionOptions options;
        bool operator==(const Content &) const = default;
    };
    Content content() const { return {m_sheet.tracks, m_options}; }
    void forgetPast();

    int m_lead;
    QString m_pathName;
    Sheet m_sheet;
    std::vector<Content> m_past;    // of the page that is shown
    Content m_written;              // as the scene has it
    std::optional<double> m_liveAt; // where the last change was made by moving the camera or the part
    KeyClipboard m_clipboard;
    std::optional<UndoRecord> m_step;
    bool m_modified = false, m_routeVisible = true, m_sync = true;
    Camera m_camera; // as last seen: what differs from it is the user's move

    // While a motion is shown, its part stands as at the cursor's time.
    MotionOptions m_options;
    Placement m_base;
    Company m_company;
    std::optional<WallOpenings> m_walls;
    int m_lastPart = -1;
    std::vector<double> m_shownStarts; // of it, from which its motion was opened; none: all

    QTimer m_playTimer;
    double m_playStart = 0;
    bool m_playsBack = false;

    TrackView *m_view = nullptr;
    QComboBox *WalkNameCombo = nullptr;
};

} // namespace Timeline
