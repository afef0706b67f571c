#pragma once
// The state of the navigation panel: which step of work is current, whether going to another step may change the
// layout and the viewpoint, and how large the panel is.

#include <QString>
#include <array>

class NaviInfoClass
{
public:
    enum Change { Layout = 0, Viewpoint = 1 };
    /// Whether a switch to another step changes this.
    bool CheckIfViewChange(Change what) const;

    /// Codes are like "PRTS_FLOR".
    void SetCurrentNavi(const QString &code);
    const QString &CurrentCommand() const { return m_command; }
    /// Whether the last step that wasn't a walk looks into the rooms of this design.
    bool looksInside = false;

    /// The user's choices, which the settings dialog stores.
    void LoadSettings();

    /// Takes the small panel on a low screen or when the settings ask for it; gives `NaviTypeNo`.
    int SetNaviType(int screenHeight);

    int NaviViewChangeMode = 0;            // 0 the program decides, 1 `LinkWithNavi` does
    std::array<int, 2> LinkWithNavi{1, 1}; // by Change; 1 follows
    bool NaviViewChanged = false;          // the user has moved this design's view during this kind of work

    int NaviTypeNo = 0; // 0 normal, 1 small
    int SwitchNaviHeight = 31, ToDiruvaHeight = 31, NaviMinWidth = 15;
    static constexpr int NaviImageWidth = 138;
    static constexpr int NaviColumnWidth = NaviImageWidth + 22; // its longest step has whole letters

private:
    enum NaviViewKind { Other, Exterior, Interior, WalkThrough };
    static NaviViewKind kindOf(const QString &code);

    QString m_command;
    NaviViewKind m_kind = Other;
};

extern NaviInfoClass g_NaviInfoClass;

// For the main window
void connectNaviInfo(class MainWindow &window);
