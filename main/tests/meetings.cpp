// Every tool window and mode against all that may come upon it: the commands of the user that stay usable meanwhile,
// and what comes from outside at any time.

#include "bench/house/planscript.h"
#include "engine/files.h"
#include "engine/motion.h"
#include "main/app/handover.h"
#include "main/app/shutdown.h"
#include "main/commands/document.h"
#include "main/commands/unsavedcopies.h"
#include "main/core/palettepages.h"
#include "main/link/dispatcher.h"
#include "main/link/rebuild.h"
#include "main/link/windowstate.h"
#include "main/mainwindow/layouts.h"
#include "main/navigation/navigation.h"
#include "main/palette/palettebrowser.h"
#include "main/palette/paletterow.h"
#include "main/tests/atrest.h"
#include "main/tests/designer.h"
#include "main/uistate/layers.h"
#include "platform/messages.h"
#include "tests/harness/answers.h"

namespace
{

constexpr int patience = 90'000;
const QString Work = u"作業"_s;

enum Selected { Nothing, Part, Shape, Group };
struct State {
    const char *way; // commands, steps of the navigation, buttons of the sun and gestures, one after the other
    MainMode mode;
    enum { NoWindow, Window } window = NoWindow;
    Selected selected = Nothing;
};
constexpr auto Window = State::Window, NoWindow = State::NoWindow;

const State states[] = {
    {"", ModePartSelected, NoWindow, Part},
    {"", ModeShapeSelected, NoWindow, Shape},
    {"", ModeGroupSelected, NoWindow, Group},
    {"EditAttributeSubMenu(0)", ModePartDialog, Window, Part},
    {"EditAttributeSubMenu(0)", ModeShapeDialog, Window, Shape},
    {"EditAttributeSubMenu(0)", ModeGroupPlacement, Window, Group},
    {"EditAttributeSubMenu(1)", ModeMaterialDialog, Window, Shape},
    {"EditAttributeSubMenu(2)", ModeMaterialDialog, Window, Shape},
    {"EditAttributeSubMenu(3)", ModeLightDialog, Window, Part},
    {"EditAttributeSubMenu(6)", ModePartSelected, Window, Part},
    {"SetAttributeMenu", ModePartSelected, Window, Part},
    {"ModelActionMenu", ModePartDialog, Window, Part},
    {"SensorMenu", ModeSensorDialog, Window},
    {"PartsLevelViewMenu", ModePartSelected, Window, Part},
    {"MoveDownMenu", ModeSelect, NoWindow, Part},
    {"LightMenu", ModeLightDialog, Window},
    {"BackImageMenu", ModeSelect, Window},
    {"ViewEasySetMenu", ModeViewpointDialog, Window},
    {"DispModeMenu(6)", ModeSelect, Window},
    {"DispModeMenu(5)", ModeSelect},
    {"ViewTwoPointMenu click", ModeSelect},
    {"MeasureMenu click", ModeMeasure},
    {"ModelCreate(4) drag", ModeDragCreate},
    {"drag", ModePartSelected, NoWindow, Part},
    {"PRTS_FLOR carry", ModeSelect},
    {"INMT_FLOR carry", ModeSelect},
    {"INMT_WALL eyedropper", ModeEyedropper},
    {"CHCK_EXTR", ModeView},
    {"DIAG_SUNY", ModeSunlightCheck},
    {"DIAG_SUNY 夏 繰り返し 再生", ModeSunlightCheck},
    {"IMAG_LIGT LightMoveButton", ModeLightEdit},
    {"IMAG_ARNG", ModeSelect},
    {"StartWalkThrough", ModeWalkThrough},
    {"StartWalkThrough RegisterWalkThrough", ModeWalkThrough},
    {"StartWalkThrough PlayWalkThrough", ModeWalkThrough},
    {"LeadMenu(0) click", ModeWalkThrough},
    {"LeadMenu(1)", ModePathEdit, Window},
    {"AVIOutputMenu", ModeVideoOutput, Window},
    {"FullScreenMenu", ModeSelect, Window},
    {"ImportDataMenu(0)", ModeFileBrowser, Window},
};

bool holdsWork()
{
    for (int part = Qmi_GetTopPartsIndex(); part >= 0; part = Qmi_GetNextPartsIndex(part))
        if (Qmi_GetPartsName(part) == Work)
            return true;
    return false;
}

bool copyHoldsWork()
{
    Engine other;
    const EngineScope scope(other);
    return Qmi_LoadFile(-1, UnsavedCopy::all().value(0)) >= 0 && holdsWork();
}

/// Where the display's own pointer happens to be must not count.
class StayingPointer : public QObject
{
    bool eventFilter(QObject *, QEvent *event) override { return event->type() == QEvent::Leave; }
};

class Meetings : public Designer
{
protected:
    void SetUp() override
    {
        for (const char *off : {"WalkSound", "ShowTwoViewDialog", "ShowSectionDialog", "ShowLinePathDialog"})
            setSetting("Environment", off, 0);
        setSetting("Environment", "AutoSaveInterval", 1);
        setSetting("Others", "InputPrompt", 0);
        Designer::SetUp();
        ASSERT_GE(Qmi_SaveFile(0, otherDesign, {}), 0);
        m_answering.callOnTimeout([this] { answer(); });
        m_answering.start(2);
    }

    /// Lets it happen in each state, and then ends what is left of that. The work must be there, or the user must have
    /// been asked about it; after the end it may lie in the copy that the next start offers instead.
    void inEveryState(const std::function<void()> &happen)
    {
        for (const State &state : states) {
            SCOPED_TRACE(testing::Message() << '"' << state.way << "\" in mode " << state.mode);
            makeDesign();
            meet(state, happen);
            if (window->hasEnded()) {
                EXPECT_TRUE(m_asked || copyHoldsWork());
                EXPECT_FALSE(g_UndoInfo.IsRecording());
                continue;
            }
            if (!holdsWork()) {
                EXPECT_TRUE(m_asked);
                EXPECT_THAT(otherWindows(), testing::IsEmpty());
            }
            goOn();
        }
    }

    /// As far as the user can now.
    bool tryTo(const ActionName &command)
    {
        const bool usable = !QApplication::activeModalWidget() && window->actions()[command]->isEnabled();
        if (usable)
            window->actions().run(command);
        return usable;
    }

    /// It waits in the link's queue as a partner's does.
    void receive(const DataCommand &command, const QByteArray &script = {})
    {
        awaited = true;
        Link::instance()->later([=, this] {
            DataAnalyzer blocks, read;
            blocks.SetScript(script);
            read.SetData(script.isEmpty() ? QByteArray() : blocks.MakeSendData());
            Arrival arrival(command, read);
            CommandForm::CmdProcess(*Link::instance(), arrival);
            awaited = false;
        });
        if (!QApplication::activeModalWidget() && !QApplication::mouseButtons())
            waitForOutcome();
    }

    bool awaited = false; // what has happened has not taken effect yet
    QTemporaryDir folder;
    const QString otherDesign = folder.filePath(u"別の家.q3d"_s);

private:
    void makeDesign()
    {
        window->hasEnded() ? start() : FileNew();
        window->resize(window->minimumSize()); // most of the time goes into painting
        window->panes().installEventFilter(&m_pointer);
        Pal_SelectPalette(PaletteKind::Parts);
        SplitMenu_Click(LayoutTwo);
        ASSERT_NE(CommandForm::ProcScript({planScript()}), CommandForm::Built::Refused);
        CommandForm::followHouse();
        markDocumentSaved();
        g_UndoInfo.Clear();
        UndoRecord record(QME_UNDO_PLACE_PARTS, Work);
        m_work = addBox({-2000, 1000, 0});
        m_second = addBox({-2000, 3000, 0});
        Qmi_SetPartsName(m_work, Work);
        record.keep();
        emit events().sceneChanged();
        Qmi_ViewWholeOrthogonal(0);
        RX_UICTL::ChangeMode(ModeSelect);
        m_asked = false;
    }

    void take(const QString &step)
    {
        const QPoint onWork = pixel(PaneTop, {-2000, 1000, 0}), inRoom = pixel(PaneTop, {1800, 2000, 0});
        if (step == u"click") {
            click(PaneTop, inRoom);
        } else if (step == u"drag") {
            QTest::mousePress(pane(PaneTop), Qt::LeftButton, {}, onWork);
            moveMouse(PaneTop, (onWork + inRoom) / 2 + QPoint(0, 20), Qt::LeftButton);
            moveMouse(PaneTop, inRoom + QPoint(0, 40), Qt::LeftButton);
        } else if (step == u"carry") {
            ASSERT_TRUE(QTest::qWaitFor([] { return !paletteBrowser().files().empty(); }, patience));
            emit paletteBrowser().itemClicked(0);
            const int in = pane(PaneTop)->isVisible() ? PaneTop : PanePerspective;
            moveMouse(in, pixel(in, {1800, 2000, 0}));
        } else if (step == u"eyedropper") {
            window->findChild<QAbstractButton *>(u"WebExecCmd"_s)->click();
        } else if (step[0].unicode() > 0x7f) {
            clickButton(*window->findChild<QWidget *>(u"SunnyPalette"_s), step);
        } else if (step == step.toUpper()) {
            Mai_SelectNavi(step);
        } else {
            window->actions().show(step, true); // also what this edition hides
            choose(step);
        }
    }

    void meet(const State &state, const std::function<void()> &happen)
    {
        if (state.selected == Shape)
            PRT_ALOC::SelectShape(Qmi_GetPartsModelIndex(m_work), 0);
        else if (state.selected == Part)
            PRT_ALOC::SelectPart(m_work);
        else if (state.selected == Group)
            PRT_ALOC::Select({SceneObject::Part(m_work), SceneObject::Part(m_second)});
        m_due = [&] {
            EXPECT_EQ(g_MainMode, state.mode);
            EXPECT_EQ(!otherWindows().isEmpty(), state.window == Window);
            m_own = QApplication::activeModalWidget();
            happen();
            QCoreApplication::processEvents();
            if (QDialog *own = qobject_cast<QDialog *>(std::exchange(m_own, nullptr)))
                own->reject();
        };
        for (const QString &step : QString::fromUtf8(state.way).split(u' ', Qt::SkipEmptyParts))
            take(step);
        if (const auto due = std::exchange(m_due, {}))
            due();
        QTest::qWait(0);
        if (QByteArrayView(state.way).endsWith("drag") && !window->hasEnded())
            QTest::mouseRelease(pane(PaneTop), Qt::LeftButton, {}, pixel(PaneTop, {1800, 2000, 0}));
        waitForOutcome();
    }

    void waitForOutcome()
    {
        EXPECT_TRUE(QTest::qWaitFor([this] { return !awaited; }, patience));
    }

    /// A modal window is the state itself, or else a question, whose answer is no.
    void answer()
    {
        auto *dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
        if (!dialog || dialog == m_own || !dialog->findChild<QAbstractButton *>())
            return;
        auto *box = qobject_cast<QMessageBox *>(dialog);
        if (!box && m_due) {
            m_own = dialog;
            return QTimer::singleShot(0, std::exchange(m_due, {})); // this timer has to go on meanwhile
        }
        if (!box || !box->text().contains(u"保存しますか") || !box->button(QMessageBox::No))
            return dialog->reject();
        m_asked = true;
        box->button(QMessageBox::No)->click();
    }

    /// What has stayed open still works, and can be ended.
    void goOn()
    {
        const bool hadWork = holdsWork();
        moveMouse(PaneTop, {30, 30});
        window->grab();
        const QWidgetList others = otherWindows();
        for (const QPointer<QWidget> &other : QList<QPointer<QWidget>>(others.begin(), others.end()))
            if (auto *dialog = qobject_cast<QDialog *>(other)) {
                dialog->grab();
                g_FileBrowserOpen ? dialog->reject() : dialog->accept(); // the browser has nothing chosen
            }
        for (const char *stop : {"StopRegister", "ExitPlay", "StopWalkThrough"})
            tryTo(stop);
        emit events().cancelViewInputModes();
        EXPECT_THAT(otherWindows(), testing::IsEmpty());
        EXPECT_EQ(amissAtRest().toStdString(), "");
        EXPECT_EQ(holdsWork(), hadWork);
        EXPECT_TRUE(window->mayClose());
    }

    StayingPointer m_pointer;
    QTimer m_answering;
    std::function<void()> m_due;
    QPointer<QWidget> m_own;
    int m_work = -1, m_second = -1;
    bool m_asked = false;
};

} // namespace

TEST_F(Meetings, ANewDesign)
{
    inEveryState([this] {
        const bool taken = tryTo("InitMenu");
        EXPECT_NE(holdsWork(), taken);
    });
}

TEST_F(Meetings, AFileOpenedFromTheDesktop)
{
    inEveryState([this] {
        const bool walking = g_MainMode == ModeWalkThrough; // the user is told that it cannot be
        const bool taken = sendMessage(handOverName, HandOverFile, otherDesign.toUtf8(), patience) == HandOverTaken;
        if (taken && !walking) {
            EXPECT_TRUE(QTest::qWaitFor([this] { return g_DocumentPath == otherDesign; }, patience));
        }
    });
}

TEST_F(Meetings, UndoOfWhatIsBeingWorkedOn)
{
    inEveryState([this] {
        int steps = 0;
        while (holdsWork() && tryTo("UndoMenu(0)"))
            ++steps;
        for (QWidget *shown : otherWindows() + QWidgetList{window.get()})
            shown->grab();
        if (steps > 0) {
            EXPECT_EQ(amissAtRest().toStdString(), "");
        }
        while (steps-- > 0)
            EXPECT_TRUE(tryTo("UndoMenu(1)"));
    });
}

TEST_F(Meetings, TheCloseBox)
{
    inEveryState([this] {
        if (!QApplication::activeModalWidget())
            window->close();
    });
}

TEST_F(Meetings, TheEndOfTheSession)
{
    inEveryState([this] {
        awaited = true; // a modal window has to return first
        QObject::connect(window.get(), &MainWindow::ended, [this] { awaited = false; });
        quitWithoutQuestion();
        EXPECT_TRUE(copyHoldsWork());
    });
}

TEST_F(Meetings, AnAutoSaveDisturbsNothing)
{
    inEveryState([this] {
        const auto now = [] {
            return std::tuple(g_MainMode, otherWindows(), g_UndoInfo.openRecord(), PRT_ALOC::Selected());
        };
        const auto before = now();
        QMetaObject::invokeMethod(window->findChild<QTimer *>(u"MainTimer"_s), "timeout");
        if (QApplication::mouseButtons()) // it waits for the end of the drag
            return;
        EXPECT_TRUE(QTest::qWaitFor(
            [this] {
                QMetaObject::invokeMethod(window->findChild<QTimer *>(u"CopyTimer"_s), "timeout");
                return !recoveryCopy().isEmpty();
            },
            patience));
        EXPECT_TRUE(copyHoldsWork());
        EXPECT_TRUE(now() == before);
    });
}

TEST_F(Meetings, AStepOfTheNavigation)
{
    for (const QString &step : {u"PRTS_FLOR"_s, u"DIAG_SUNY"_s, u"WALK_WALK"_s})
        inEveryState([&step] {
            if (!QApplication::activeModalWidget())
                Mai_SelectNavi(step);
        });
}

TEST_F(Meetings, ThePartnerClearsTheDesign)
{
    inEveryState([this] { receive({ZVCC_CLEARALLDATA, LinkMenu, 0}); });
}

TEST_F(Meetings, ThePartnerRebuildsTheHouse)
{
    inEveryState([this] { receive({ZVCC_FILE3D, LinkFloorPlan, 0}, planScript({.rooms = 1})); });
}
