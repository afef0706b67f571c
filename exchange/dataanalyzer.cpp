/*
 * Reads and builds streams of sized blocks. When reading, `peek` checks a block against the
 * stream, `take` also moves the cursor past it, and the public readers decode the payload. A table
 * is entered through its count and then read entry by entry, up to `m_tableEnd`. When building,
 * finished blocks pile up in `m_pending`, while the rows of a table wait in members of their own
 * until the matching End call makes one block of them.
 */
#include "exchange/dataanalyzer.h"

#include "platform/codepage.h"

constexpr int HeaderSize = 8;

int int32At(QByteArrayView bytes, qsizetype offset) { return qFromLittleEndian<qint32>(bytes.data() + offset); }

// The result converts to an empty optional of whatever type the caller returns.
static std::nullopt_t refuse(const char *what)
{
    qWarning("A received block is refused: %s", what);
    return std::nullopt;
}

// --- Reading

void DataAnalyzer::SetData(const QByteArray &stream)
{
    m_received = stream;
    m_cursor = m_tableEnd = 0;
}

std::optional<BlockHeader> DataAnalyzer::FindFirstHeader()
{
    m_cursor = m_tableEnd = 0;
    return FindNextHeader();
}

std::optional<BlockHeader> DataAnalyzer::FindNextHeader() const
{
    // The plain end of the stream gives nothing and no warning; a remainder of one to seven bytes
    // is refused with one.
    if (atEnd())
        return {};
    const qsizetype rest = m_received.size() - m_cursor;
    if (rest < HeaderSize)
        return refuse("its header is cut off");
    const BlockHeader header{int32At(m_received, m_cursor), int32At(m_received, m_cursor + 4)};
    // A size of 0 would leave the cursor where it is, and a negative one would send it backwards.
    if (header.size < HeaderSize || header.size > rest)
        return refuse("its size does not fit the stream");
    return header;
}

/// The payload of the block at the cursor, when it has at least that many bytes.
std::optional<QByteArrayView> DataAnalyzer::peek(int least) const
{
    const auto header = FindNextHeader();
    if (!header)
        return {};
    if (header->size - HeaderSize < least)
        return refuse("it is too short for its fields");
    return QByteArrayView(m_received).sliced(m_cursor + HeaderSize, header->size - HeaderSize);
}

std::optional<QByteArrayView> DataAnalyzer::take(int least)
{
    const auto payload = peek(least);
    // The payload reaches to the end of the block, so its padding is skipped as well.
    if (payload)
        m_cursor += HeaderSize + payload->size();
    return payload;
}

// The content may be shorter than the payload. Five bytes of text make a block of 24, whose
// payload of 16 holds the length, the text and seven more bytes that are left out here.
std::optional<QByteArrayView> DataAnalyzer::peekCounted() const
{
    const auto payload = peek(4);
    if (!payload)
        return {};
    const int length = int32At(*payload, 0);
    if (length < 0 || length > payload->size() - 4)
        return refuse("its content is longer than itself");
    return payload->sliced(4, length);
}

std::optional<QByteArrayView> DataAnalyzer::takeCounted()
{
    const auto content = peekCounted();
    // The view points into `m_received`, so it still holds when the cursor has moved on.
    if (content)
        take(0);
    return content;
}

std::optional<DataCommand> DataAnalyzer::FindNextDataCommand()
{
    const auto p = take(12);
    return p ? std::optional(DataCommand{int32At(*p, 0), int32At(*p, 4), int32At(*p, 8)}) : std::nullopt;
}

std::optional<WinParam> DataAnalyzer::FindNextDataWinParam()
{
    const auto p = take(24);
    if (!p)
        return {};
    return WinParam{int32At(*p, 0), int32At(*p, 4), int32At(*p, 8), int32At(*p, 12), int32At(*p, 16), int32At(*p, 20)};
}

std::optional<int> DataAnalyzer::FindNextDataStringLen() const
{
    const auto text = peekCounted();
    return text ? std::optional(int(text->size())) : std::nullopt;
}

std::optional<QString> DataAnalyzer::FindNextDataStringVB()
{
    const auto text = takeCounted();
    return text ? std::optional(fromStoredText(text->toByteArray())) : std::nullopt;
}

std::optional<double> DataAnalyzer::FindNextDataCommon()
{
    const auto payload = take(8);
    return payload ? std::optional(qFromLittleEndian<double>(payload->data())) : std::nullopt;
}

// Steps into the block instead of over it. The cursor then stands among the entries, so they have
// to be read to the last before the next header can be found.
std::optional<int> DataAnalyzer::enterTable(int leastEntry)
{
    const auto payload = peek(4);
    if (!payload)
        return {};
    const int count = int32At(*payload, 0);
    // Dividing avoids the overflow that count times entry size could bring. With entries of 12
    // bytes, a payload of 28 admits two.
    if (count < 0 || count > (payload->size() - 4) / leastEntry)
        return refuse("its table counts more entries than it holds");
    m_tableEnd = m_cursor + HeaderSize + payload->size();
    m_cursor += HeaderSize + 4;
    return count;
}

std::optional<QByteArrayView> DataAnalyzer::takeEntry(int size)
{
    // Once a later block has been taken, the cursor lies behind `m_tableEnd`; the difference is
    // negative and there is no entry.
    if (m_tableEnd - m_cursor < size)
        return {};
    m_cursor += size;
    return QByteArrayView(m_received).sliced(m_cursor - size, size);
}

std::optional<WizIDEntry> DataAnalyzer::FindNextDataWizIDTableData()
{
    const auto p = takeEntry(12);
    return p ? std::optional(WizIDEntry{int32At(*p, 0), int32At(*p, 4), int32At(*p, 8)}) : std::nullopt;
}

std::optional<LightTableHead> DataAnalyzer::FindNextDataLightDataNum()
{
    const auto entry = takeEntry(8);
    if (!entry)
        return {};
    const LightTableHead head{int32At(*entry, 0), int32At(*entry, 4)};
    if (head.count >= 0 && head.count <= (m_tableEnd - m_cursor) / 4)
        return head;
    // Back to the head of this light, so that a refusal leaves the cursor where it was.
    m_cursor -= entry->size();
    return refuse("a light counts more parts than its table holds");
}

std::optional<int> DataAnalyzer::FindNextDataLightData()
{
    const auto entry = takeEntry(4);
    return entry ? std::optional(int32At(*entry, 0)) : std::nullopt;
}

// --- Building

/// The two parts of the payload are not joined first: the second may be a whole house.
static void appendBlock(QByteArray &stream, DataBlockType type, QByteArrayView fields, QByteArrayView rest = {})
{
    // Rounded up to a multiple of four: 21 bytes become 24, the last three zeros. The header
    // states the rounded size, so the next block begins right behind it.
    const qsizetype filled = HeaderSize + fields.size() + rest.size(), size = (filled + 3) & ~3;
    if (size > stream.size())
        stream.reserve(stream.size() + size + 4096); // room for the small blocks that follow a large one
    stream.append(streamBytes(int(size), int(type))).append(fields).append(rest).append(size - filled, '\0');
}

static void appendString(QByteArray &stream, const QString &text)
{
    const QByteArray bytes = toStoredText(text);
    // The size always counts four bytes behind the text, of which the first is its terminator.
    appendBlock(stream, BlockString, streamBytes(int(bytes.size())), bytes + QByteArray(4, '\0'));
}

static QByteArray tableName(const QString &name)
{
    // The length leaves out the terminator. Names inside a table are not padded, only the whole
    // block is.
    const QByteArray bytes = toStoredText(name);
    return streamBytes(int(bytes.size())) + bytes + '\0';
}

void DataAnalyzer::SetCommand(const DataCommand &command)
{
    appendBlock(m_pending, BlockCommand, streamBytes(command.command, command.sender, command.result));
}

void DataAnalyzer::SetWinParam(const WinParam &w)
{
    appendBlock(m_pending, BlockWinParam, streamBytes(w.cmdShow, w.x, w.y, w.width, w.height, w.active));
}

void DataAnalyzer::SetStringVB(const QString &text) { appendString(m_pending, text); }

void DataAnalyzer::SetCommoniData(double direction) { appendBlock(m_pending, BlockCommon, streamBytes(direction)); }

void DataAnalyzer::Set3DPoint(float x, float y, float z) { appendBlock(m_pending, Block3DPoint, streamBytes(x, y, z)); }

bool DataAnalyzer::addCounted(DataBlockType type, QByteArrayView data)
{
    // The 16 leave room for the header, the length and up to three bytes of padding, so that the
    // size of the block still fits an `int`.
    if (data.isEmpty() || data.size() > std::numeric_limits<int>::max() - 16)
        return false;
    appendBlock(m_pending, type, streamBytes(int(data.size())), data);
    return true;
}

void DataAnalyzer::EndWizIDTableData()
{
    // Counted before the loop empties the list. Without entries the table is sent with a count of
    // zero.
    QByteArray table = streamBytes(int(m_wizIds.size()));
    for (const WizIDEntry &entry : std::exchange(m_wizIds, {}))
        table += streamBytes(entry.newWizId, entry.oldWizId, entry.oldSubWizId);
    appendBlock(m_pending, BlockWizIDTable, table);
}

void DataAnalyzer::EndTextureTable()
{
    QStringList names = std::exchange(m_textures, {});
    QByteArray table = streamBytes(int(m_groups.size()));
    for (const TextureGroup &group : std::exchange(m_groups, {})) {
        // With three names, two groups that ask for two each get two and one. A negative number
        // counts as none, and names that no group takes are dropped.
        const int count = std::clamp(group.textures, 0, int(names.size()));
        table += tableName(group.name) + streamBytes(group.id, count);
        for (int i = 0; i < count; ++i)
            table += tableName(names.takeFirst());
    }
    appendBlock(m_pending, BlockTextureTable, table);
}

void DataAnalyzer::SetInteriorCheckData(int nwid, const QString &familyName, int rows)
{
    // These bytes also mark the check as begun, which the two methods below ask for. Beginning
    // again drops an unfinished one. `rows` is written as given and not compared with the pairs
    // that follow.
    m_interiorCheck = streamBytes(nwid);
    appendString(m_interiorCheck, familyName);
    m_interiorCheck += streamBytes(rows);
}

bool DataAnalyzer::SetAddInteriorCheckTexData(const QString &texture, const QString &place)
{
    if (m_interiorCheck.isEmpty())
        return false;
    // The place goes first, against the order of the parameters. Each text is a complete string
    // block nested in the outer one.
    appendString(m_interiorCheck, place);
    appendString(m_interiorCheck, texture);
    return true;
}

bool DataAnalyzer::EndInteriorCheckTexData()
{
    if (m_interiorCheck.isEmpty())
        return false;
    // Leaves the buffer empty, so further rows are refused until a new check begins.
    appendBlock(m_pending, BlockInteriorCheck, std::exchange(m_interiorCheck, {}));
    return true;
}
