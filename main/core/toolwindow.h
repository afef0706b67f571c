#pragma once
// The base of the windows that stand beside the main window while the panes go on working. It keeps to one instance,
// owns the window's step of undo, enters its main mode, remembers its place and closes with the document. Work that it
// holds (`holdsWork`) outlasts that and every end of the program.
//
//     class LightForm : public ToolWindow {
//     public:
//         explicit LightForm(int light) : ToolWindow({"LightForm", u"光源設定"_s, ModeLightDialog, QME_UNDO_…, u"…"_s})
//         { …; setContent(layout, false); }
//     };
//     ToolWindow::open<LightForm>(light);

#include "controls/fielddialog.h"
#include "main/core/changes.h"
#include "main/core/undoinfo.h"
#include "main/foundation/modes.h"

class ToolWindow : public FieldDialog
{
    Q_OBJECT
public:
    /// The open window of this class, else null.
    template <class W> static W *shown()
    {
        for (ToolWindow *window : all())
            if (W *found = dynamic_cast<W *>(window))
                return found;
        return nullptr;
    }
    /// Brings the open window of this class to the front, or makes one. It deletes itself when it is closed.
    template <class W, class... Arguments> static W *open(Arguments &&...arguments)
    {
        W *window = shown<W>();
        if (!window)
            window = new W(std::forward<Arguments>(arguments)...);
        window->comeForward();
        return window;
    }

    /// Before another editor opens. Windows without a mode of their own, like the parts tree, stay.
    static void closeEditors();

    void done(int result) final;

protected:
    struct Setup {
        const char *name; // of the object, and of its place in the settings
        QString title;
        std::optional<MainMode> mode = {}; // while it is open; the former one comes back afterwards
        UndoType type = QME_UNDO_NONE;     // with one, all that happens until OK is one step, and cancel takes it back
        QString step = {};                 // its caption
    };
    explicit ToolWindow(const Setup &setup);
    ~ToolWindow() override;

    /// Whether OK may close it; else the window has told the user what is wrong.
    virtual bool mayAccept();
    /// While it holds work, every copy of the design has that: takes out of the scene what only shows, and puts in what
    /// no preview has shown yet.
    virtual void putAtRest() const {}
    /// The last changes within the step. Where the user has switched undo off, cancelling the step does nothing, so a
    /// window that knows its former values puts them back here.
    virtual void closing(bool /*accepted*/) {}
    /// The step has ended and the window is gone. Goes back to the former mode, unless overridden.
    virtual void closed(bool accepted);
    /// Before the first showing: to where it stood last.
    virtual void place();
    /// The same, but into another corner of the main window where it would cover the selection in the plan.
    void placeOffSelection();

private:
    static QList<ToolWindow *> &all();
    void comeForward();
    void end(bool accepted);

    const std::optional<MainMode> m_mode;
    const MainMode m_formerMode = g_MainMode;
    std::optional<UndoRecord> m_record;
    const UnfinishedWork m_work{[this] { return all().contains(this) && holdsWork(); }, [this] { putAtRest(); }};
    bool m_placed = false;
};
