#pragma once
// The commands of the suite, and which of them this program takes at a given moment.

/// The numbers travel.
enum LinkCommand : int {
    ZVCC_RETURNMENU = 100,
    ZVCC_FILENEW = 102,
    ZVCC_FILEOPEN = 103,
    ZVCC_OPENEDDIRUVA = 104, // the floor plan that an opened design holds
    ZVCC_FILE3D = 105,
    ZVCC_ASKDIRUVA = 106,
    ZVCC_FILESAVE = 108,
    ZVCC_INVOKEWIZARD = 109,
    ZVCC_FILEREQUESTDIRUVA = 110,
    ZVCC_FILESENDDIRUVA = 111,
    ZVCC_BOARDFORPLAN = 112,
    ZVCC_BOARDFROM3D = 113,
    ZVCC_CLEARALLDATA = 114,
    ZVCC_CHANGEPARTS = 115,
    ZVCC_ASKPARTS = 116,
    ZVCC_TELLPARTS = 117,
    ZVCC_FILEDIRUVA = 118,
    ZVCC_FILESAVESNAPSHOT = 119,
    ZVCC_TELLDIRUVA = 120,
    ZVCC_ENDSAVE = 121,
    ZVCC_ASKLIGHTS = 126,
    ZVCC_TELLLIGHTS = 127,
    ZVCC_BOARDWRITTEN = 128,
    ZVCC_ASKINTERIOR = 129,
    ZVCC_TELLINTERIOR = 130,
    ZVCC_ASKROOM = 131,
    ZVCC_TELLROOM = 132,
    ZVCC_ASKEXTERIOR = 133,
    ZVCC_TELLEXTERIOR = 134,
    ZVCC_FORCESAVE = 136,
    ZVCC_ASKFITTINGS = 138,
    ZVCC_TELLFITTINGS = 139,
    ZVCC_BACKTODIRUVA = 141,
    ZVCC_QUIT = 1000,
    ZVCC_FINISHED = 1001,
};

/// What is awaited, beside the number of a single command.
enum LinkWaitState : int {
    WaitIdle = 0,
    WaitChangeParts = 2, // questions about parts, then "finished"
    WaitFloorPlan = 7,   // the floor plan for a save, or "finished"
    WaitEndSave = 9,     // the last save, or "finished"
    WaitActive = 9999,   // idle, and the suite has given the front to this program
};

class LinkState
{
public:
    enum Verdict {
        Obey,      ///< begins an operation
        Answer,    ///< is what the operation waits for
        Interrupt, ///< ends the wait, and is obeyed afterwards
        Late,      ///< answers a question that was given up
        Refuse,
    };
    static bool IsAcceptableCommand(int wait, int command);
    Verdict judge(int command) const;

    int awaited() const { return m_WaitCmd != WaitIdle ? m_WaitCmd : m_Active ? WaitActive : WaitIdle; }
    void await(int wait) { m_WaitCmd = wait; }
    void SetIdle() { m_WaitCmd = WaitIdle; }
    void setActive(bool active) { m_Active = active; }

private:
    int m_WaitCmd = WaitIdle;
    bool m_Active = false;
};
