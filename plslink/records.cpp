/*
 * Turns lists of parts records, requests and responses into little-endian bytes and back. Each
 * `Serialize()` names the fields of one type in their order in the buffer and runs with either a
 * `Writer` or a `Reader`, so a change to it changes both directions together. The reader remembers
 * the first thing that is wrong and gives zeros from then on; the loops stop there, and
 * `parseRecordData()` checks once at the end and then gives up the whole list.
 */
#include "plslink/records.h"

#include "platform/codepage.h"

#include <QtEndian>

int GetInfoType(const PartsRecord &record)
{
    return std::visit([](const auto &held) { return held.info.InfoType; }, record);
}

namespace
{

// One description of the fields serves both ways: the writer takes them as they are, the reader fills them.

class Writer
{
public:
    static constexpr bool reads = false;
    QByteArray buffer;

    // `Wire` sets the width in the buffer, whatever the type of the field. The reader must be
    // given the same one.
    template <class Wire, class T> void number(T &value)
    {
        const Wire little = qToLittleEndian(Wire(value));
        buffer.append(reinterpret_cast<const char *>(&little), sizeof little);
    }
    void bytes(QByteArray &data)
    {
        int length = int(data.size());
        number<qint32>(length);
        buffer += data;
    }
    void text(QString &text)
    {
        const QByteArray stored = toStoredText(text);
        int length = int(stored.size()), more = 0xFFFF;
        // The length takes one byte, or 0xFF and two bytes, or 0xFF, 0xFFFF and four bytes. A
        // length of 300 becomes FF 2C 01. 0xFFFE marks wide text for the reader, so a text of just
        // that length already needs the longest form. `more` is cut to 0xFF when written as one
        // byte.
        number<quint8>(length < 0xFF ? length : more);
        if (length >= 0xFF)
            number<quint16>(length < 0xFFFE ? length : more);
        if (length >= 0xFFFE)
            number<qint32>(length);
        buffer += stored;
    }
    bool goesOn() const { return true; }
    void refuse() {}
};

/// Behind the end, and after anything else that is wrong, it reads zeros.
class Reader
{
public:
    static constexpr bool reads = true;
    explicit Reader(QByteArrayView buffer) : m_rest(buffer) {}

    template <class Wire, class T> void number(T &value)
    {
        const QByteArrayView field = take(sizeof(Wire));
        value = m_sound ? T(qFromLittleEndian<Wire>(field.data())) : T();
    }
    void bytes(QByteArray &data)
    {
        int length = 0;
        number<qint32>(length);
        // A negative length is read as no bytes and does not refuse the buffer.
        data = take(std::max(length, 0)).toByteArray();
    }
    void text(QString &text)
    {
        bool wide = false;
        qint64 length = textLength(wide);
        if (!wide) {
            text = fromStoredText(take(length).toByteArray());
            return;
        }
        // Behind the mark for wide text stands the real length, counted in 16-bit units, in the
        // same form. A second mark there is refused.
        length = textLength(wide = false);
        if (wide)
            refuse();
        const QByteArrayView characters = take(2 * length);
        // Sized by what was really taken, so a false length cannot ask for a large text.
        text.resize(characters.size() / 2);
        for (qsizetype i = 0; i < text.size(); ++i)
            text[i] = QChar(qFromLittleEndian<quint16>(characters.data() + 2 * i));
    }
    bool goesOn() const { return m_sound; }
    void refuse() { m_sound = false; }

private:
    QByteArrayView take(qint64 length)
    {
        // Once false, `m_sound` stays false, so a later short field cannot bring the reader back
        // in step by accident. Callers must not touch the data of a refused field.
        m_sound = m_sound && length >= 0 && length <= m_rest.size();
        if (!m_sound)
            return {};
        return std::exchange(m_rest, m_rest.sliced(length)).first(length);
    }
    // Sets `marksWide` only when a two-byte length was read, so the caller has to pass it in as
    // false.
    qint64 textLength(bool &marksWide)
    {
        qint64 length = 0;
        number<quint8>(length);
        if (length < 0xFF)
            return length;
        number<quint16>(length);
        marksWide = length == 0xFFFE;
        if (length == 0xFFFF)
            number<qint32>(length);
        return length;
    }

    QByteArrayView m_rest;
    bool m_sound = true;
};

// The comma fold runs from left to right, so the order of the arguments is the order in the
// buffer.
template <class... T> void int32s(auto &io, T &...values) { (io.template number<qint32>(values), ...); }

void Serialize(auto &io, CPLSPartsInfo &info) { int32s(io, info.PartsIdx, info.PartsNWID, info.InfoType); }

void Serialize(auto &io, Vec3 &vector)
{
    for (int axis = 0; axis < 3; ++axis)
        io.template number<float>(vector[axis]);
}

/// `fields(key, value)` describes one pair.
template <class IO, class Key, class Value> void pairs(IO &io, int count, QMap<Key, Value> &map, auto fields)
{
    if (count < 0)
        io.refuse();
    auto next = map.cbegin();
    for (int i = 0; i < count && io.goesOn(); ++i) {
        std::pair<Key, Value> pair{};
        if constexpr (!IO::reads)
            pair = {next.key(), *next}, ++next;
        fields(pair.first, pair.second);
        if constexpr (IO::reads)
            map.insert(pair.first, pair.second);
    }
}

/// `fields(element)` describes one element. A list grows only by what is really there, whatever its count says.
template <class IO> void elements(IO &io, int count, auto &list, auto fields)
{
    if (count < 0)
        io.refuse();
    for (int i = 0; i < count && io.goesOn(); ++i)
        fields(IO::reads ? list.emplace_back() : list[i]);
}

void Serialize(auto &io, CPLSPartsLayout &layout)
{
    Serialize(io, layout.info);
    int32s(io, layout.Layer, layout.Floor);
    Serialize(io, layout.Position);
    io.template number<float>(layout.PositionZfromGL);
    for (Vec3 *vector : {&layout.Rotate, &layout.Scale, &layout.BoundaryLow, &layout.BoundaryHigh})
        Serialize(io, *vector);
    io.text(layout.PartsName);

    // Up to 65534 attributes are counted in two bytes; from 65535 on, 0xFFFF stands there and the
    // full count follows as an int32. When reading, both start as 0 and `count` is filled only in
    // the long form, hence the choice between them below.
    int count = int(layout.Attribute.size()), shortCount = std::min(count, 0xFFFF);
    io.template number<quint16>(shortCount);
    if (shortCount == 0xFFFF)
        int32s(io, count);
    pairs(io, shortCount == 0xFFFF ? count : shortCount, layout.Attribute, [&](QString &name, QString &value) {
        io.text(name);
        io.text(value);
    });
    int32s(io, layout.CountFlag);
    io.template number<quint8>(layout.IsRoof);
}

void Serialize(auto &io, CPLSPartsDefine &define)
{
    // Runs before the count is taken, so that the count fits what is written, and again at the end
    // for empty blocks that came in from a buffer. Either way no empty block is passed on.
    const auto dropEmpty = [&] { define.Data.removeIf([](const auto &entry) { return entry.value().isEmpty(); }); };
    dropEmpty();
    Serialize(io, define.info);
    int count = int(define.Data.size());
    int32s(io, count);
    pairs(io, count, define.Data, [&](quint16 &kind, KUKAKU_DATA &data) {
        io.template number<quint16>(kind);
        io.bytes(data);
    });
    dropEmpty();
}

void Serialize(auto &io, CPLSPartsSymbol &symbol)
{
    Serialize(io, symbol.info);
    int count = int(symbol.Symbols.size());
    int32s(io, count, symbol.WireFrame);
    elements(io, count, symbol.Symbols, [&](CPLSSymbolObj &element) {
        int32s(io, element.kind);
        io.bytes(element.data);
    });
}

void Serialize(auto &io, CPLSParts3DData &data)
{
    Serialize(io, data.info);
    io.bytes(data.Data);
}

// `infoType` counts from 1 in the order of `empty`, and must be checked before. When reading, the
// record first becomes an empty one of that kind, which `std::visit` then fills. When writing, the
// kind already held decides and `infoType` is not used.
template <class IO> void heldRecord(IO &io, PartsRecord &record, int infoType)
{
    static const PartsRecord empty[] = {CPLSPartsLayout(), CPLSPartsDefine(), CPLSPartsSymbol(), CPLSParts3DData()};
    if constexpr (IO::reads)
        record = empty[infoType - 1];
    std::visit([&](auto &held) { Serialize(io, held); }, record);
}

/// The code in front of an element of a list; false when the list knows no such code.
bool elementCode(auto &io, int &code, int highest)
{
    int32s(io, code);
    if (code < 1 || code > highest)
        io.refuse();
    return code >= 1 && code <= highest;
}

void Serialize(auto &io, PartsRecord &record)
{
    // The code is the variant's index plus 1, so the order of the alternatives in `PartsRecord` is
    // part of the format.
    if (int code = int(record.index()) + 1; elementCode(io, code, InfoDefine))
        heldRecord(io, record, code);
}

void Serialize(auto &io, CPLS3DInfoReq &request)
{
    int code = request.info.InfoType;
    elementCode(io, code, RequestLayout);
    Serialize(io, request.info);
    // Only requests for a symbol carry these four numbers; for others they are not in the buffer.
    if (code == RequestSymbol)
        int32s(io, request.parameter1, request.mode, request.parameter3, request.parameter4);
}

void Serialize(auto &io, CPLS3DInfoRes &response)
{
    // Indexed by the code of the request, which a response repeats: code 1 is answered by a
    // define, code 4 by a layout. The 0 in front is never used, since `elementCode()` lets through
    // nothing below 1. When writing, the record must already hold the kind that belongs to its
    // code.
    static constexpr int answerTo[] = {0, InfoDefine, InfoSymbol, Info3DData, InfoLayout};
    if (int code = response.info.InfoType; elementCode(io, code, RequestLayout)) {
        Serialize(io, response.info);
        heldRecord(io, response.record, answerTo[code]);
    }
}

void listBody(auto &io, auto &list)
{
    int count = int(list.size());
    int32s(io, count);
    elements(io, count, list, [&](auto &element) { Serialize(io, element); });
}

} // namespace

template <class List> QByteArray recordData(const List &list)
{
    // The first four bytes are kept free for the total length, which includes them and is known
    // only at the end. An empty list gives 8 bytes: the length 8 and the count 0.
    Writer writer{QByteArray(4, '\0')};
    List copy = list; // its bytes and texts are shared
    listBody(writer, copy);
    qToLittleEndian(qint32(writer.buffer.size()), writer.buffer.data());
    return writer.buffer;
}

template <class List> bool parseRecordData(QByteArrayView buffer, List &list)
{
    list.clear();
    const int length = buffer.size() >= 4 ? qFromLittleEndian<qint32>(buffer.data()) : 0;
    // Takes the bytes behind the length field, up to the length it states: with 20 bytes and a
    // length of 12, the reader gets 8 and the last 8 are ignored. A length below 4 or beyond the
    // buffer leaves the reader nothing, so reading the count already fails.
    Reader reader(length >= 4 && length <= buffer.size() ? buffer.sliced(4, length - 4) : QByteArrayView());
    listBody(reader, list);
    if (!reader.goesOn()) {
        qWarning("Damaged parts records are refused");
        list.clear();
    }
    return reader.goesOn();
}

// The templates are defined in this file, so a further kind of list needs its two lines here to
// link.
template QByteArray recordData(const CPLSPartsInfoList &);
template QByteArray recordData(const CPLS3DInfoReqList &);
template QByteArray recordData(const CPLS3DInfoResList &);
template bool parseRecordData(QByteArrayView, CPLSPartsInfoList &);
template bool parseRecordData(QByteArrayView, CPLS3DInfoReqList &);
template bool parseRecordData(QByteArrayView, CPLS3DInfoResList &);
