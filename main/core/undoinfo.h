#pragma once
// The program's steps of undo. A command opens a record, changes the scene and closes the record; cancelling takes
// everything back.

#include <QString>

/// What kind of command made a step.
enum UndoType : int {
    QME_UNDO_NONE = 0,
    QME_UNDO_PASTE = 1,
    QME_UNDO_CUT = 2,
    QME_UNDO_MOVE = 3,
    QME_UNDO_TREE_PASTE = 4,
    QME_UNDO_TREE_CUT = 5,
    QME_UNDO_VIEW_PERS = 6,
    QME_UNDO_VIEW_ORTHO = 7,
    QME_UNDO_PARTS_TEXTURE = 8,
    QME_UNDO_SHAPE_TEXTURE = 9,
    QME_UNDO_TEXTURE_OTHER = 10,
    QME_UNDO_DELETE = 11,
    QME_UNDO_PARTS_COLOR = 12,
    QME_UNDO_SHAPE_COLOR = 13,
    QME_UNDO_VIEW_ALL = 14,
    QME_UNDO_TREE_DELETE = 15,
    QME_UNDO_ORIGIN = 16,
    QME_UNDO_EXCHANGE = 19,
    QME_UNDO_PLACE_PARTS = 21,
    QME_UNDO_ROOM_TEXTURE = 22,
    QME_UNDO_EXTERIOR_TEXTURE = 23,
    QME_UNDO_NAVI_VIEW = 24,
    QME_UNDO_CREATE_SHAPE = 25,
    QME_UNDO_PLUGIN_SHAPE = 26,
    QME_UNDO_PARTS_PROPERTY = 27,
    QME_UNDO_SHAPE_PROPERTY = 28,
    QME_UNDO_LIGHT = 29,
    QME_UNDO_REGISTER_VIEW = 30,
    QME_UNDO_DELETE_VIEW = 31,
    QME_UNDO_LIGHT_AND_BACK = 32,
    QME_UNDO_COLOR_OTHER = 33,
    QME_UNDO_ACTION_VIEW = 35,
    QME_UNDO_LIGHT_SET = 36,
    QME_UNDO_ONE_LIGHT = 37,
    QME_UNDO_REFLECTION = 38,
    QME_UNDO_BACKGROUND = 39,
    QME_UNDO_THUMBNAIL = 32767, // camera and lights set for the picture of a part
};

class UndoInfo
{
public:
    /// An empty history of this depth; a negative one means 16.
    void Initialize(bool enabled, int levels);
    void Clear();
    void SetEnabled(bool enabled);

    /// A record that is still open is closed first. Commands and dialogs use `UndoRecord`, which never does that.
    bool BeginRecording(::UndoType type, const QString &caption, const QString &logText = {});
    /// What has only moved views joins the looking around before it, unless it is a step with a caption of its own,
    /// such as a walk.
    bool EndRecording();
    bool CancelRecording();
    bool IsRecording() const { return m_recording; }
    /// Tells the open record from all former ones; 0 while none is open.
    int openRecord() const { return m_recording ? m_begun : 0; }

    /// Changes between the two belong to no step. They nest, and give the depth.
    int EnterNoRecording();
    int ExitNoRecording();

    /// Level 1 is the next step back or ahead.
    ::UndoType UndoType(int level = 1) const;
    ::UndoType RedoType(int level = 1) const;
    QString UndoCaption(int level = 1) const;
    QString RedoCaption(int level = 1) const;

private:
    bool close(int result, const QString &what);

    bool m_enabled = true, m_recording = false;
    ::UndoType m_type = QME_UNDO_NONE; // of the open record
    bool m_staysApart = false;
    int m_suspended = 0, m_begun = 0;
    QString m_logText;
};

extern UndoInfo g_UndoInfo;

/// A step in the making: what is not kept is taken back at its end. Begun while another record is open, it leaves that
/// one open, and its changes are kept or taken back with it.
///
///     UndoRecord record(QME_UNDO_PASTE, u"貼り付け"_s);
///     if (paste())
///         record.keep();
class UndoRecord
{
public:
    UndoRecord(UndoType type, const QString &caption, const QString &logText = {});
    ~UndoRecord() { cancel(); }
    UndoRecord(const UndoRecord &) = delete;
    UndoRecord &operator=(const UndoRecord &) = delete;

    void keep();
    void cancel();

private:
    bool isOpen() const { return m_own > 0 && m_own == g_UndoInfo.openRecord(); }
    int m_own = 0;
};
