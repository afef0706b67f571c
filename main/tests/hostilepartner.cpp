// Partners that send damaged blocks, senseless houses and commands out of turn, while the user goes on working.
// The tests make one short run; `main/fuzz/run` makes long ones with other seeds.

#include "bench/house/planscript.h"
#include "engine/files.h"
#include "main/core/partqueries.h"
#include "main/link/conversations.h"
#include "main/link/planparts.h"
#include "main/tests/designer.h"
#include "plslink/requests.h"

#include <QtWidgets>
#include <random>

using namespace CommandForm;

namespace
{

/// The blocks that a sound partner sends: window, script, floor plan, number, light table, text, bitmap, records, and
/// dimensions. The two ends are left out: they would end the run.
const std::map<int, QByteArray> Commands = {
    {ZVCC_FILENEW, "w"},
    {ZVCC_FILEOPEN, "wt"},
    {ZVCC_FILE3D, "wsfnlttnd"},
    {ZVCC_ASKDIRUVA, "w"},
    {ZVCC_FILESAVE, "sfttnbttnn"},
    {ZVCC_FORCESAVE, "sfttnbttnn"},
    {ZVCC_INVOKEWIZARD, "w"},
    {ZVCC_FILESENDDIRUVA, "f"},
    {ZVCC_BOARDFORPLAN, "snd"}, // without its folder, for the pictures take seconds
    {ZVCC_CLEARALLDATA, ""},
    {ZVCC_ASKPARTS, "r"},
    {ZVCC_FILESAVESNAPSHOT, "fttb"},
    {ZVCC_TELLLIGHTS, "l"},
    {ZVCC_TELLINTERIOR, "tb"},
    {ZVCC_TELLROOM, "n"},
    {ZVCC_TELLEXTERIOR, "s"},
    {ZVCC_TELLFITTINGS, "l"},
    {ZVCC_BACKTODIRUVA, ""},
    {ZVCC_FINISHED, "ttnd"},
    {ZVCC_TELLPARTS, "r"},
};

class HostilePartner : public Designer
{
protected:
    void SetUp() override
    {
        Designer::SetUp();
        for (const auto &[receiver, target] : {std::pair(&m_menu, LinkMenu), {&m_plan, LinkFloorPlan}}) {
            const QString name = suiteProperty(target);
            ASSERT_TRUE(receiver->Initialize(name, SuiteTitle.toString(), {{name, 1}}));
            QObject::connect(receiver, &DataReceiver::OnDataArrived, [this](int command) { m_asked = command; });
        }
        ASSERT_EQ(m_sender.SetSendWindow({}, {}, suiteProperty(LinkDesigner), 1), DataSender::Done);
        m_meddle.callOnTimeout([this] { meddle(); });
        m_meddle.start(3);
    }

    int below(int end) { return int(random() % unsigned(end)); }
    bool oneIn(int count) { return below(count) == 0; }
    template <class T> T oneOf(std::initializer_list<T> values) { return values.begin()[below(int(values.size()))]; }
    int anyCommand() { return std::next(Commands.begin(), below(int(Commands.size())))->first; }
    int anyPart() { return below(Qmi_GetPartsNum() + 5) - 2; }
    int anyId()
    {
        return oneOf({PlanOrder::HouseId, PlanOrder::interiorId(1), PlanOrder::roomId(1, 0), PlanOrder::doorId(1, 0),
                      below(8), below(8), -1, INT_MIN, INT_MAX});
    }

    /// Its ids come twice, and belong to parts of other kinds than before.
    RXFrame anyFrame(int depth)
    {
        RXFrame frame(oneOf({u"家"_s, u"1階インテリア"_s, u"エレベーショングリッド１"_s, QString()}));
        frame.workId = depth == 0 && !oneIn(8) ? HouseWorkId : oneOf({0, 0, HouseWorkId, 0x10010001, 0x10010004, 7});
        frame.workFlags = oneOf({0, 0, 0, 8, 0x1000000, 0x0A000000, 0x50000, -1});
        frame.layer = oneIn(3);
        for (const int block :
             std::array<int, 4>{PartNetworkIdBlock, PartNetworkIdBlock, CopySourceBlock, RoomOfFittingBlock})
            if (oneIn(2))
                frame.blocks[block] = blockOf(qint32(anyId()));
        if (RXPrimitiveShape box; oneIn(2)) {
            box.name = u"壁"_s;
            box.parameters = BoxParameter();
            frame.AddShape(box);
        }
        for (int children = depth < 3 ? below(4) : 0; children > 0; --children)
            frame.AddChild(anyFrame(depth + 1));
        return frame;
    }
    QByteArray anyScript()
    {
        if (oneIn(2))
            return planScript({1 + below(2), below(3), 3640, {{anyId(), {}}, {5, {}}}, {{5, anyId()}}});
        RXScene scene;
        scene.SetRoot(anyFrame(0));
        return scene.Write(true).value_or("?");
    }

    QByteArray anyBlock(char kind)
    {
        const auto block = [](int type, const QByteArray &content) {
            return streamBytes(int(8 + content.size()), type) + content;
        };
        const auto counted = [&](int type, const QByteArray &content) {
            return block(type, streamBytes(int(content.size())) + content);
        };
        const auto pixels = [this] { return oneOf({0, 600, 700, 800, -5, INT_MAX, INT_MIN}); };
        CPLS3DInfoRequester question;
        switch (kind) {
        case 'w':
            return block(BlockWinParam, streamBytes(below(8) - 1, pixels(), pixels(), pixels(), pixels(), below(4)));
        case 's':
            return counted(oneIn(4) ? 18 : BlockScript, anyScript());
        case 'n':
            return block(BlockCommon, streamBytes(oneOf({0.0, 1.0, 30.0, -1e300, 1e300, qQNaN()})));
        case 'l':
            return block(BlockLightTable, streamBytes(2, anyId(), 2, anyId(), anyId(), anyId(), 1, anyId()));
        case 't':
            return counted(BlockString,
                           oneOf({QString(), u"a.q3d"_s, folder.filePath(u"none/a.q3d"_s), folder.filePath(u"a.q3d"_s),
                                  folder.filePath(u"a.q3d"_s), u"*ABENDAUTOFILE*"_s + folder.filePath(u"a.q3d"_s)})
                               .toLatin1());
        case 'r':
            question.AddRequestPartsDefine(anyPart());
            question.AddRequestParts3DData(anyPart());
            question.AddRequestPartsLayout(anyPart(), oneOf({0, anyId()}));
            question.AddRequestPartsSymbol(anyPart(), anyId(), 0, below(4), 0, 0);
            return counted(BlockPlslink, question.GetRecordData());
        default:
            return counted(kind == 'f' ? BlockDiruva : kind == 'b' ? BlockBitMap : 13 + below(5), "some bytes");
        }
    }

    /// Texts and the types of blocks stay whole: a damaged path would have a file written anywhere.
    void send(int command)
    {
        QByteArray kinds = Commands.at(command);
        if (oneIn(6))
            kinds.insert(below(int(kinds.size()) + 1), "wsfnltbrd"[below(9)]);
        if (oneIn(6) && !kinds.isEmpty())
            kinds.remove(below(int(kinds.size())), 1);
        const int sender = oneIn(4) ? oneOf({1, 1, 1, 0, 3, 4, -1}) : LinkFloorPlan;
        QByteArray stream = streamBytes(20, int(BlockCommand), command, sender, oneIn(8) ? anyId() : 0);
        for (const char kind : kinds) {
            QByteArray block = anyBlock(kind);
            if (kind != 't' && oneIn(8))
                block[8 + below(int(block.size()) - 8)] = char(random());
            stream += block;
        }
        if (oneIn(20))
            stream.truncate(1 + below(int(stream.size())));
        m_sender.SendCommand(stream);
    }

    /// Answers the user's windows, and more or less what the program waits for.
    void meddle()
    {
        static const std::map<int, int> answers = {
            {ZVCC_FILEOPEN, ZVCC_CLEARALLDATA},    {ZVCC_FILEREQUESTDIRUVA, ZVCC_FILESENDDIRUVA},
            {ZVCC_CHANGEPARTS, ZVCC_ASKPARTS},     {ZVCC_ASKLIGHTS, ZVCC_TELLLIGHTS},
            {ZVCC_ASKINTERIOR, ZVCC_TELLINTERIOR}, {ZVCC_ASKROOM, ZVCC_TELLROOM},
            {ZVCC_ASKEXTERIOR, ZVCC_TELLEXTERIOR}, {ZVCC_ASKFITTINGS, ZVCC_TELLFITTINGS}};
        if (auto *box = qobject_cast<QMessageBox *>(QApplication::activeModalWidget())) {
            QAbstractButton *no = box->button(QMessageBox::No);
            no && !oneIn(4) ? no->click() : void(box->close());
        } else if (Link::instance()->isBusy()) {
            send(oneIn(8) ? anyCommand() : answers.contains(m_asked) ? answers.at(m_asked) : ZVCC_FINISHED);
        }
    }

    void workAsUser(Link &link)
    {
        const std::function<void()> works[] = {
            [&] {
                const std::vector<IdOfPart> known = CollectWizardIdTable(0);
                UndoRecord record(QME_UNDO_PLACE_PARTS, u"配置"_s);
                SetNewNWID(addBox({}, {9, 9, 9}, known.empty() ? 0 : known[size_t(below(int(known.size())))].part),
                           true);
                record.keep();
            },
            [&] { undoSteps(); },
            [&] { FileSave3D(link, {}, {}, [] { return 0; }); },
            [&] { SendExteriorChange(link, u"style.ini"_s); },
            [&] { IssueInteriorCheckCommand(link, {}); },
            [&] { IssueRoomInsideCheckCommand(link, {}); },
            [&] { IssueFurnitureCheckCommand(link, anyPart(), {}, {}); },
            [&] { FileQWDOpen3D(link, u"a.qwd"_s); },
            [&] { ReturnMenu(link, {}); },
            [&] { ExecDiruva(link); },
        };
        works[below(int(std::size(works)))]();
    }

    std::mt19937 random;
    QTemporaryDir folder;

private:
    DataReceiver m_menu, m_plan;
    DataSender m_sender;
    QTimer m_meddle;
    int m_asked = 0;
};

TEST_F(HostilePartner, LeavesALinkAtRestAndADesignThatCanBeSaved)
{
    const int seed = qEnvironmentVariableIntValue("FUZZ_SEED");
    const int rounds = std::max(qEnvironmentVariableIntValue("FUZZ_ROUNDS"), 120);
    random.seed(unsigned(seed));
    Link &link = *Link::instance();
    for (int round = 0; round < rounds; ++round) {
        SCOPED_TRACE(testing::Message() << "seed " << seed << ", round " << round);
        if (window->isVisible() && !oneIn(3))
            workAsUser(link);
        else
            send(oneIn(2) ? ZVCC_FILE3D : anyCommand());
        bool atRest = false;
        QCoreApplication::processEvents();
        link.later([&] { atRest = true; });
        ASSERT_TRUE(QTest::qWaitFor([&] { return atRest && !link.isBusy(); }, 90'000));
        ASSERT_FALSE(g_UndoInfo.IsRecording() || window->hasEnded());

        const int parts = Qmi_GetPartsNum();
        ASSERT_GE(Qmi_SaveFile(0, folder.filePath(u"check.q3d"_s), {}), 0);
        Engine other;
        const EngineScope reading(other);
        ASSERT_GE(Qmi_LoadFile(-1, folder.filePath(u"check.q3d"_s)), 0);
        ASSERT_EQ(Qmi_GetPartsNum(), parts);
    }
}

} // namespace
