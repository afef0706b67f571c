#pragma once
// The range of a view that is marked for output. This edition has no command that begins to mark one, so the object
// is never active, and the panes have no tool for it.

class OutPutRange
{
public:
    enum OutputRangeMode { None = 0 };

    OutputRangeMode mode() const { return m_mode; }
    bool IsActive() const { return m_mode != None; }
    /// Back to no operation. The pictures for printing leave its folder in the work folder; that never fails.
    void Reset();

private:
    OutputRangeMode m_mode = None;
};

/// The main window's.
OutPutRange &outputRange();
