#pragma once
// Builds and walks the streams that the programs of the suite send each other: blocks end to end, each beginning
// with its size and its type, all numbers little-endian.
//
//     analyzer.SetCommand({105, LinkFloorPlan, 0});         analyzer.SetData(stream);
//     analyzer.SetScript(script);                           const auto command = analyzer.FindNextDataCommand();
//     sender.SendCommand(analyzer.MakeSendData());          const auto script = analyzer.FindNextDataScript();

#include <QByteArray>
#include <QStringList>
#include <QtEndian>
#include <optional>

enum DataBlockType : int {
    BlockCommand = 0,
    BlockWinParam = 1,
    BlockString = 2,
    BlockDiruva = 3, // the floor plan
    BlockScript = 4,
    BlockPlslink = 5, // parts records
    BlockCommon = 6,
    BlockBitMap = 7,
    BlockWizIDTable = 8,
    BlockLightTable = 9,
    BlockTextureTable = 10,
    BlockInteriorCheck = 11,
    Block3DPoint = 12,
};

struct BlockHeader {
    int size = 0; // with these eight bytes
    int type = 0;
};
struct DataCommand {
    int command = 0, sender = 0, result = 0;
    bool operator==(const DataCommand &) const = default;
};
struct WinParam {
    int cmdShow = 0, x = 0, y = 0, width = 0, height = 0, active = 0;
    bool operator==(const WinParam &) const = default;
};
struct WizIDEntry {
    int newWizId = 0, oldWizId = 0, oldSubWizId = 0;
    bool operator==(const WizIDEntry &) const = default;
};
struct LightTableHead {
    int id = 0, count = 0;
};

class DataAnalyzer
{
public:
    // Reading. A reader gives nothing at the end of the stream, and for a block whose sizes or counts lie; the
    // cursor stays then. Readers don't look at the type: ask `FindNextHeader` first.

    /// Shares the bytes and puts the cursor at their start.
    void SetData(const QByteArray &stream);
    void ClearReceiveData() { SetData({}); }
    bool atEnd() const { return m_cursor >= m_received.size(); }

    std::optional<BlockHeader> FindFirstHeader();
    std::optional<BlockHeader> FindNextHeader() const;
    std::optional<DataCommand> FindNextDataCommand();
    std::optional<WinParam> FindNextDataWinParam();
    std::optional<int> FindNextDataStringLen() const;
    std::optional<QString> FindNextDataStringVB();
    std::optional<double> FindNextDataCommon();

    // These look into the received stream, until the next `SetData` or `ClearReceiveData`.
    std::optional<QByteArrayView> FindNextDataDiruva() { return takeCounted(); }
    std::optional<QByteArrayView> FindNextDataScript() { return takeCounted(); }
    std::optional<QByteArrayView> FindNextDataPlslink() { return takeCounted(); }
    std::optional<QByteArrayView> FindNextDataBitMap() { return takeCounted(); }
    /// All that follows the header, of a block of any type.
    std::optional<QByteArrayView> FindNextDataBlock() { return take(0); }

    // Tables: the count, then the entries one by one.
    std::optional<int> FindNextDataWizIDTableNum() { return enterTable(12); }
    std::optional<WizIDEntry> FindNextDataWizIDTableData();
    std::optional<int> FindNextDataLightTableNum() { return enterTable(8); }
    std::optional<LightTableHead> FindNextDataLightDataNum();
    std::optional<int> FindNextDataLightData();

    // Building. Each call appends a block; tables do at their end.

    void SetCommand(const DataCommand &command);
    void SetWinParam(const WinParam &window);
    void SetStringVB(const QString &text);
    void SetCommoniData(double direction);
    void Set3DPoint(float x, float y, float z);
    // False, and no block, without data.
    bool SetDiruva(QByteArrayView data) { return addCounted(BlockDiruva, data); }
    bool SetScript(QByteArrayView data) { return addCounted(BlockScript, data); }
    bool SetPlslink(QByteArrayView data) { return addCounted(BlockPlslink, data); }
    bool SetBitMap(QByteArrayView data) { return addCounted(BlockBitMap, data); }

    void SetAddWizIDTableData(const WizIDEntry &entry) { m_wizIds.append(entry); }
    void EndWizIDTableData();
    /// The groups take the names in their order; a group for which too few are left says how many it has.
    void SetTextureBlock(const QString &name, int blockId, int textures) { m_groups.append({name, blockId, textures}); }
    void SetTexture(const QString &name) { m_textures.append(name); }
    void EndTextureTable();
    void SetInteriorCheckData(int nwid, const QString &familyName, int rows);
    bool SetAddInteriorCheckTexData(const QString &texture, const QString &place);
    bool EndInteriorCheckTexData();

    /// The blocks so far, which stay; empty when there is none.
    QByteArray MakeSendData() const { return m_pending; }
    void ClearSendData() { m_pending.clear(); }

private:
    struct TextureGroup {
        QString name;
        int id, textures;
    };
    std::optional<QByteArrayView> peek(int least) const;
    std::optional<QByteArrayView> take(int least);
    std::optional<QByteArrayView> peekCounted() const;
    std::optional<QByteArrayView> takeCounted();
    std::optional<int> enterTable(int leastEntry);
    std::optional<QByteArrayView> takeEntry(int size);
    bool addCounted(DataBlockType type, QByteArrayView data);

    QByteArray m_received;
    qsizetype m_cursor = 0, m_tableEnd = 0;

    QByteArray m_pending;
    QList<WizIDEntry> m_wizIds;
    QList<TextureGroup> m_groups;
    QStringList m_textures;
    QByteArray m_interiorCheck; // empty: none is begun
};

/// The number at that byte; the caller has checked the length.
int int32At(QByteArrayView bytes, qsizetype offset);

/// Numbers as a stream holds them.
template <class... Number> QByteArray streamBytes(Number... numbers)
{
    QByteArray bytes(qsizetype((sizeof(Number) + ...)), '\0');
    char *to = bytes.data();
    ((qToLittleEndian(numbers, to), to += sizeof(Number)), ...);
    return bytes;
}
