// Shape plug-ins, played by shell scripts.

#include "main/shapes/plugins.h"
#include "engine/angles.h"
#include "engine/files.h"
#include "engine/script/scenescript.h"
#include "main/commands/document.h"
#include "main/core/placement.h"
#include "main/shapes/pluginlist.h"
#include "main/shapes/shapedialog.h"
#include "main/tests/designer.h"
#include "platform/files.h"
#include "platform/library.h"
#include "tests/harness/answers.h"

namespace
{
class Plugins : public Designer
{
protected:
    void SetUp() override
    {
        setSetting("PLUGIN", "PluginNum", 1);
        setSetting("PLUGIN\\test", "PluginID", 7);
        setSetting("PLUGIN\\test", "PluginName", u"試験"_s);
        setSetting("PLUGIN\\test", "ExePath", program);
        setSetting("PLUGIN\\test", "Upright", 1);
        Designer::SetUp();
        writeBoards(0);
        writeBoards(1);
        writeBoards(2);
        lookTo(90);
    }

    /// Down to the origin, in a direction of the plan.
    static void lookTo(double direction)
    {
        const Vec3 ahead = unitVector(-15, direction);
        Qmi_SetView(CurrentView, 0, {.eye = ahead * -4000.0, .direction = ahead, .distance = 4000});
    }

    /// The script "N.rxs": that many boards of 400 × 200 × 50 in a row.
    void writeBoards(int count)
    {
        RXFrame root(u"板"_s);
        for (int i = 0; i < count; ++i) {
            RXFrame board;
            board.shapes.emplace_back().parameters = BoxParameter();
            board.shapes[0].placement = {.position = {400.0 * i, 0, 0}, .scale = {400, 200, 50}};
            root.AddChild(board);
        }
        RXScene scene;
        scene.unit = 0;
        scene.SetRoot(root);
        scene.Save(folder.filePath(u"%1.rxs"_s.arg(count)), false);
    }
    void pluginDoes(const QByteArray &commands)
    {
        replaceFile(program, "#!/bin/sh\ncd \"$(dirname \"$0\")\"\n" + commands + '\n');
        QFile::setPermissions(program, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }
    /// One board more than its parameters say.
    void pluginCounts()
    {
        pluginDoes(R"(n=$(($(cat "$2" 2>/dev/null || echo 0) + 1)); cp $n.rxs "$1"; echo $n >"$2")");
    }

    void makeShape()
    {
        answerNextDialog([](QDialog &chooser) {
            EXPECT_EQ(chooser.windowTitle(), u"プラグイン選択"_s);
            chooser.findChild<QListWidget *>()->setCurrentRow(1);
            clickButton(chooser, u"OK");
        });
        choose("ModelCreate(11)");
    }
    /// What the message says that the command brings; empty without one.
    QString messageOf(const std::function<void()> &command)
    {
        QString text;
        QTimer look;
        look.callOnTimeout([&] {
            if (auto *box = qobject_cast<QMessageBox *>(QApplication::activeModalWidget())) {
                text += box->text();
                box->accept();
            }
        });
        look.start(1);
        command();
        return text;
    }
    static SceneObject selected() { return PRT_ALOC::Selected().at(0); }
    static Vec3 sizeOf(const SceneObject &object) { return glm::round(object.viewBox().max - object.viewBox().min); }

    QTemporaryDir folder{QDir::tempPath() + u"/plug in XXXXXX"_s};
    const QString program = folder.filePath(u"my plug-in"_s);
};
} // namespace

TEST_F(Plugins, TheTextPluginIsInstalledAndHasItsButton)
{
    EXPECT_FALSE(findProgram(RX_WIZ::GetPluginInfo(1).value().info.program).isEmpty());
    EXPECT_FALSE(window->actions()["ModelPlugIn(0)"]->isVisible());
    EXPECT_TRUE(window->actions()["ModelPlugIn(1)"]->isEnabled());
    EXPECT_EQ(window->actions()["ModelPlugIn(2)"]->text(), u"試験"_s);
}

TEST_F(Plugins, APartStandsOnTheGroundAndIsEditedInItsPropertyWindow)
{
    pluginCounts();
    choose("ModelPlugIn(2)");
    const SceneObject part = selected();
    const Placement placed = part.placement();
    EXPECT_EQ(part.name(), u"板"_s);
    EXPECT_EQ(sizeOf(part), Vec3(400, 50, 200));
    EXPECT_NEAR(part.viewBox().min.z, 0, 1e-6);
    EXPECT_EQ(g_UndoInfo.UndoType(), QME_UNDO_PLUGIN_SHAPE);

    for (const bool keep : {false, true}) {
        AllocateSelection();
        QDialog *properties = window->findChildren<QDialog *>(u"Prt_AllocateForm"_s).last();
        clickButton(*properties, u"ウィザード");
        EXPECT_EQ(Qmi_GetChildPartsNum(part.part), 2);
        properties->done(keep);
        EXPECT_EQ(sizeOf(part).x, keep ? 800 : 400);
        EXPECT_EQ(part.placement(), placed);
        EXPECT_EQ(glm::round(part.ownBox().min), Vec3(keep ? -400 : -200, -25, 0)) << "on the same spot";
    }
    undoSteps();
    EXPECT_EQ(sizeOf(part).x, 400);
    undoSteps();
    EXPECT_FALSE(part.exists());
}

TEST_F(Plugins, ANewOneFacesTheViewerAndStandsBeforeWhatIsInItsWay)
{
    pluginCounts();
    addBox({0, 0, 0}, {1600, 1600, 500}); // a bed
    for (const double direction : {90.0, 0.0, -90.0}) {
        lookTo(direction);
        choose("ModelPlugIn(2)");
        const Box3 box = selected().viewBox();
        EXPECT_NEAR(std::remainder(selected().placement().rotation.z - (direction - 90), 360), 0, 1e-6);
        EXPECT_NEAR(box.min.z, 0, 1);
        const double nearer = -glm::dot((box.min + box.max) / 2.0, unitVector(0, direction));
        EXPECT_TRUE(nearer > 800 && nearer < 1500) << nearer;
        choose("UndoMenu(0)");
    }
}

TEST_F(Plugins, ANewOneStandsBeforeTheClosedDoorThatOneLooksAt)
{
    ASSERT_EQ(Qmi_LoadFile(-1, samplesFolder() + u"/二階建ての家.q3d"_s), 0);
    emit events().documentReplaced();
    pluginCounts();
    for (const double away : {1500, 2500, 4000}) {
        Qmi_SetView(CurrentView, 0, {.eye = {9009, -away, 1400}, .direction = unitVector(-5, 90), .distance = away});
        choose("ModelPlugIn(2)");
        const Box3 box = selected().viewBox();
        EXPECT_LT(box.max.y, -90) << away;
        EXPECT_LT(box.min.z, 0) << away << ", on the roof of the porch";
        choose("UndoMenu(0)");
    }
}

TEST_F(Plugins, ANewOneThatIsTooLongForTheRoomStaysWithinItsWalls)
{
    const auto wall = [](const Vec3 &middle, double length, double direction) {
        const int model = Qmi_CreateModel();
        Qmi_AddModel(Qmi_CreateChildParts(0), model);
        Qmi_SetShapeOffset(model, Qmi_CreateShape(model, ShapeKind::Wall),
                           {middle, {0, 0, direction}, {length, 100, 2500}});
    };
    addBox({0, 0, 2500}, {5000, 5000, 100});
    for (const double side : {-1.0, 1.0}) {
        wall({side * 600, 0, 0}, 3000, 90);
        wall({0, side * 1500, 0}, 1300, 0);
    }
    for (const auto &[boards, turned, width] : {std::tuple(3, true, 1200), {12, false, 4800}}) {
        writeBoards(boards);
        pluginDoes("cp " + QByteArray::number(boards) + ".rxs \"$1\"");
        Qmi_SetView(CurrentView, 0, {.eye = {0, -1300, 1500}, .direction = unitVector(-30, 90), .distance = 2000});
        choose("ModelPlugIn(2)");
        const Box3 box = selected().viewBox(), own = selected().ownBox();
        EXPECT_LT(std::max(-box.min.x, box.max.x), 550);
        EXPECT_LT(std::max(-box.min.y, box.max.y), 1450);
        EXPECT_EQ(selected().placement().rotation.z != 0, turned);
        EXPECT_EQ((own.max.x - own.min.x) * selected().placement().scale.x == width, turned);
        choose("UndoMenu(0)");
    }
}

TEST_F(Plugins, AShapeIsEditedWithItsStoredParametersAfterReopening)
{
    pluginCounts();
    makeShape();
    EXPECT_EQ(sizeOf(selected()), Vec3(400, 50, 200));
    const QString path = folder.filePath(u"a.q3d"_s);
    ASSERT_GE(Qmi_SaveFile(0, path, {}), 0);
    start();
    OpenHandedOverFile(path);

    RX_UICTL::ChangeMode(ModeSelect);
    PRT_ALOC::SelectShape(Qmi_GetPartsModelIndex(0), 0);
    AllocateSelection();
    clickButton(*shapeDialog(), u"ウィザード");
    const SceneObject shape = selected();
    EXPECT_EQ(sizeOf(shape), Vec3(800, 50, 200));
    shapeDialog()->accept();
    EXPECT_EQ(g_MainMode, ModeShapeSelected);
    undoSteps();
    EXPECT_EQ(sizeOf(shape).x, 400);
}

TEST_F(Plugins, TheProgramThatADesignNamesIsNeverRun)
{
    pluginCounts();
    makeShape();
    setSetting("PLUGIN", "PluginNum", 0);
    AllocateSelection();
    EXPECT_TRUE(messageOf([] { clickButton(*shapeDialog(), u"ウィザード"); }).contains(u"インストールされていない"));
    shapeDialog()->accept();
    EXPECT_EQ(sizeOf(selected()).x, 400);
}

TEST_F(Plugins, OneThatFailsChangesNothingAndIsReported)
{
    pluginCounts();
    choose("ModelPlugIn(2)");
    const SceneObject part = selected();
    const int parts = Qmi_GetPartsNum();

    const std::pair<const char *, QString> cases[] = {
        {"exit 0", {}}, // the user has cancelled
        {"exit 3", u"異常終了"_s},
        {R"(cp 2.rxs "$1"; kill -KILL $$)", u"異常終了"_s},
        {R"(echo nonsense >"$1")", u"読み込めません"_s},
        {R"(head -c 300 2.rxs >"$1")", u"読み込めません"_s},
        {R"(cp 0.rxs "$1")", u"読み込めません"_s},
        {R"(mkfifo "$1")", u"読み込めません"_s},
        {R"(cp 2.rxs "$1"; ln -sf /dev/zero "$2")", u"読み込めません"_s},
        {nullptr, u"起動できません"_s},
    };
    for (const auto &[commands, wanted] : cases) {
        commands ? pluginDoes(commands) : void(QFile::remove(program));
        for (const QString &text :
             {messageOf([&] { choose("ModelPlugIn(2)"); }), messageOf([&] { editPluginPart(part.part); })})
            EXPECT_TRUE(wanted.isEmpty() ? text.isEmpty() : text.contains(wanted)) << qPrintable(wanted + text);
        EXPECT_EQ(Qmi_GetPartsNum(), parts);
        EXPECT_EQ(g_UndoInfo.UndoType(2), QME_UNDO_NONE);
    }
}

TEST_F(Plugins, OneThatHangsCanBeEnded)
{
    pluginDoes(R"(trap '' TERM; cp 1.rxs "$1"; sleep 1000)");
    const Answers user{press(u"中止", u"試験")};
    choose("ModelPlugIn(2)");
    EXPECT_EQ(Qmi_GetChildPartsNum(0), 0);
    EXPECT_FALSE(g_WizardOrWorkMenuActive);
}
