#include "engine/core/state.h"
#include "engine/files.h"
#include "exchange/dataanalyzer.h"
#include "plslink/collector.h"
#include "plslink/recorder.h"
#include "plslink/requests.h"

#include <gmock/gmock.h>

using namespace engine;
using namespace Qt::StringLiterals;
using namespace CPLSPartsInfoCollector;

namespace
{

QByteArray framed(const QByteArray &body) { return streamBytes(int(body.size()) + 4) + body; }

QByteArray layoutNamed(const QByteArray &name)
{
    return framed(streamBytes(1, 1, -1, 0, 1) + QByteArray(72, '\0') + name + QByteArray(7, '\0'));
}

std::vector<int> kindsOf(const CPLSPartsSymbol &symbol)
{
    std::vector<int> kinds;
    for (const CPLSSymbolObj &element : symbol.Symbols)
        kinds.push_back(element.kind);
    return kinds;
}

class Records : public testing::Test
{
protected:
    /// From (0, 0) to (1000, 500) in the plan.
    static int addBox(int parent = 0, int nwid = 0)
    {
        const int part = Qmi_CreateChildParts(parent), model = Qmi_CreateModel();
        Qmi_AddModel(part, model);
        Qmi_SetShapeOffset(model, Qmi_CreateShape(model, ShapeKind::Box),
                           {.position = {500, 250, 0}, .scale = {1000, 500, 100}});
        if (nwid)
            Qmi_SetPartsExtendBlockDataEx(part, 302, streamBytes(nwid));
        return part;
    }
    Engine engine;
    EngineScope scope{engine};
};

} // namespace

TEST(RecordBytes, AreThoseThatTheFloorPlanReads)
{
    EXPECT_EQ(recordData(CPLSPartsInfoList()), streamBytes(8, 0));
    const CPLSPartsLayout layout{{5, 42, 1},          1,          -1,           {1, 2, 3},    4,
                                 {5, 6, 7},           {8, 9, 10}, {11, 12, 13}, {14, 15, 16}, u"机"_s,
                                 {{u"k"_s, u"vv"_s}}, 1,          true};
    QByteArray body = streamBytes(1, 1, 5, 42, 1, 1, -1);
    for (int number = 1; number <= 16; ++number)
        body += streamBytes(float(number));
    body += "\x02\x8A\xF7\x01\x00\x01k\x02vv\x01\0\0\0\x01"_ba;
    EXPECT_EQ(recordData(CPLSPartsInfoList{layout}).toHex(' '), framed(body).toHex(' '));
    CPLSPartsInfoList read;
    EXPECT_TRUE(parseRecordData(framed(body), read));
    EXPECT_EQ(read, CPLSPartsInfoList{layout});
}

TEST(RecordBytes, TextsTellTheirLengthInOneThreeOrSevenBytes)
{
    const std::pair<int, QByteArray> cases[] = {{0, "\0"_ba},
                                                {254, "\xFE"},
                                                {255, "\xFF\xFF\0"_ba},
                                                {0xFFFD, "\xFF\xFD\xFF"},
                                                {0xFFFE, "\xFF\xFF\xFF\xFE\xFF\0\0"_ba}};
    CPLSPartsInfoList read;
    for (const auto &[length, prefix] : cases) {
        CPLSPartsLayout layout;
        layout.PartsName = QString(length, u'a');
        const QByteArray buffer = layoutNamed(prefix + QByteArray(length, 'a'));
        EXPECT_TRUE(recordData(CPLSPartsInfoList{layout}) == buffer) << length;
        EXPECT_TRUE(parseRecordData(buffer, read) && read == CPLSPartsInfoList{layout}) << length;
    }
    ASSERT_TRUE(parseRecordData(layoutNamed("\xFF\xFE\xFF\x01\x3A\x67"), read));
    EXPECT_EQ(std::get<CPLSPartsLayout>(read[0]).PartsName, u"机"_s);
}

TEST(RecordBytes, DamagedBuffersLeaveNothing)
{
    const QByteArray whole = layoutNamed("\x01x").mid(4);
    QByteArrayList damaged{{},
                           streamBytes(9, 0),
                           streamBytes(-1, 0),
                           framed(streamBytes(-1)),
                           framed(streamBytes(INT_MAX, 1)),
                           framed(streamBytes(1, 3, 0, 0, 3, 0, 0)),
                           framed(streamBytes(1, 2, 0, 0, 2, INT_MAX)),
                           layoutNamed("\xFF\xFF\xFF\xFF\xFF\xFF\xFF"),
                           layoutNamed("\xFF\xFE\xFF\xFF\xFF\xFF\xFF\xFF\xFF\x7F")};
    for (int length = 0; length < whole.size(); ++length)
        damaged.append(framed(whole.first(length)));
    for (const QByteArray &buffer : damaged) {
        CPLSPartsInfoList list(1);
        EXPECT_FALSE(parseRecordData(buffer, list) || !list.empty()) << buffer.toHex(' ').toStdString();
    }
}

TEST_F(Records, ALayoutTellsFloorHeightAndCatalogueTexts)
{
    struct Case {
        int nwid, workId, floor;
        bool roof;
    };
    for (const Case &c :
         {Case{0x1FFF0004, -1, -1, true}, {0x10020001, -1, 2, false}, {0, 0x10FE0001, -2, false}, {0, -1, 0, false}}) {
        const int storey = addBox(0, c.nwid), room = addBox(storey, 7), part = addBox(room);
        Qmi_SetWorkPartsID(storey, c.workId, 0);
        Qmi_SetPartsOffset(storey, {.position = {0, 0, 2800}});
        Qmi_SetPartsOffset(room, {.position = {0, 0, 100}});
        const CPLSPartsLayout layout = CollectPartsLayout(part, 0);
        EXPECT_EQ(std::tuple(layout.Floor, layout.IsRoof, layout.PositionZfromGL), std::tuple(c.floor, c.roof, 2900));
    }

    const int part = addBox(0, 42), item = Qmi_CreateAttribute();
    Qmi_SetAttribute(item, {u"机"_s, u"D-1"_s, u"9800"_s, {}}, true);
    Qmi_AddAttribute(Qmi_GetPartsModelIndex(part), item);
    const CPLSPartsLayout layout = CollectPartsLayout(-1, 42);
    EXPECT_EQ(layout.info, (CPLSPartsInfo{part, 42, InfoLayout}));
    EXPECT_EQ(layout.Attribute[u"ModelNo"_s], u"D-1"_s);
    EXPECT_EQ(layout.CountFlag, 1);
    EXPECT_EQ(CollectPartsLayout(part, 42), CPLSPartsLayout());
}

TEST_F(Records, APartsOwnSymbolIsFittedToItsBoxOrElseItsRectangleIsDrawn)
{
    const int part = addBox();
    const auto symbolWith = [&](const std::vector<PlanSymbolElement> &elements) {
        edit(&SceneData::parts, part, [&](PartData &data) { data.planSymbol = elements; });
        return CollectPartsSymbol(part, 0, SymbolOwn).value();
    };
    const PlanSymbolElement flatBounds{1, streamBytes(0.0, 0.0, 0.0, 50.0, 0.0, 0.0, 0.0)};
    EXPECT_EQ(symbolWith({flatBounds, {2, streamBytes(0, 0, 1, 0, 10.0, 7.0, 3.0)}, {99, "unknown"}}).Symbols,
              (QList<CPLSSymbolObj>{{2, streamBytes(0, 0, 1, 0, 200.0, 7.0, 3.0)}}));

    const CPLSPartsSymbol rectangle = symbolWith({flatBounds, {2, streamBytes(0, 0, 1000, 0, 1.0)}});
    ASSERT_EQ(kindsOf(rectangle), (std::vector{1, 9, 2}));
    EXPECT_EQ(rectangle.Symbols[0].data, streamBytes(0.0, 0.0, 0.0, 1000.0, 500.0, 0.0, 0.0));
    EXPECT_EQ(rectangle.Symbols[2].data,
              streamBytes(0x0101, 0, 4, 0, 0.0, 0.0, 0.0, 1000.0, 0.0, 0.0, 1000.0, 500.0, 0.0, 0.0, 500.0, 0.0));
    EXPECT_EQ(kindsOf(*CollectPartsSymbol(part, 0, SymbolOutline)), (std::vector{1, 9, 2}));
}

TEST_F(Records, TheRecorderKeepsTheLatestLayoutOfEachPart)
{
    const int first = addBox(), second = addBox();
    EXPECT_EQ(PLSRecorder_AddPartsInfo(first), -990);
    PLSRecorder_Init();
    for (const int part : {first, second, first})
        PLSRecorder_AddPartsInfo(part);
    EXPECT_EQ(PLSRecorder_DeletePartsInfo(99), -3);
    QByteArray buffer;
    EXPECT_EQ(PLSRecorder_GetRecordData(buffer), 8 + 2 * (4 + 92));
    EXPECT_EQ(buffer, recordData(CPLSPartsInfoList{CollectPartsLayout(second, 0), CollectPartsLayout(first, 0)}));
    PLSRecorder_Term();
}

TEST_F(Records, SeveralRequestsAreAnsweredInOneGo)
{
    const int part = addBox(0, 42);
    Qmi_SetPartsExtendBlockDataEx(part, 321, "info");
    CPLS3DInfoRequester asker;
    const auto ask = [&](int nwid) {
        asker.BeginRecord();
        asker.AddRequestPartsDefine(part);
        asker.AddRequestPartsLayout(part, 0);
        asker.AddRequestPartsSymbol(-1, nwid, 0, 1, 0, 0);
        asker.AddRequestParts3DData(part);
        PLS3DInfoResponder_Init();
        EXPECT_EQ(PLS3DInfoResponder_ParseRequestData(asker.GetRecordData()), 0);
        const int result = PLS3DInfoResponder_ResponseProcessing();
        QByteArray answers;
        PLS3DInfoResponder_GetRecordData(answers);
        PLS3DInfoResponder_Term();
        EXPECT_EQ(answers.mid(8, 28), streamBytes(1, -1, part, 1, part, 0, 2));
        EXPECT_EQ(asker.ParseResponseData(answers), 0);
        return result;
    };

    EXPECT_EQ(ask(42), -2);
    EXPECT_EQ(asker.GetRecordData(),
              framed(streamBytes(4, 1, part, 0, 1, 4, part, 0, 4, 2, -1, 42, 2, 0, 1, 0, 0, 3, part, 0, 3)));
    EXPECT_EQ(kindsOf(std::get<CPLSPartsSymbol>(asker.GetPartsInfo(-1, 42).value())), (std::vector{1, 9, 2}));
    EXPECT_FALSE(std::get<CPLSParts3DData>(asker.GetPartsInfo(Info3DData).value()).Data.isEmpty());
    EXPECT_EQ(std::get<CPLSPartsDefine>(asker.GetPartsInfo(-1, part).value()).Data,
              (QMap<quint16, QByteArray>{{0, QByteArray(344, '\0')}, {321, "info"}}));
    EXPECT_EQ(std::get<CPLSPartsLayout>(asker.GetPartsInfo().value()).info.PartsNWID, 42);
    EXPECT_FALSE(asker.GetPartsInfo());

    EXPECT_EQ(ask(43), -3);
    EXPECT_TRUE(asker.GetPartsInfo(InfoLayout));
    EXPECT_FALSE(asker.GetPartsInfo(Info3DData));
}
