// Reads the lines, arcs, texts and points of a jw_cad file.

#include "HostUtil/cad/dxffile.h"
#include "HostUtil/cad/jwlayout.h"
#include "platform/codepage.h"

#include <QtEndian>
#include <optional>

using namespace cad;

namespace
{

// Bytes in one record. The read methods look at no more than the first 19, 29, 22 and 10 of them,
// but the loops must step by the full lengths.
constexpr int lineLength = 22, arcLength = 32, textLength = 24, pointLength = 12;

struct Head {
    qint64 lines = 0, arcs = 0, texts = 0, points = 0, stringBytes = 0;
    double scale = 1;
    bool floatFactors = false;
};

// A code that isn't in the table, such as 0, gives 1189.
double paperWidth(int code)
{
    constexpr std::pair<int, double> papers[] = {{1, 841},     {2, 594},     {3, 420},      {4, 297},
                                                 {20, 1682},   {30, 2378},   {40, 3364},    {50, 4756},
                                                 {100, 10000}, {500, 50000}, {1000, 100000}};
    const auto paper = std::ranges::find(papers, code, &std::pair<int, double>::first);
    return paper == std::end(papers) ? 1189 : paper->second;
}

// Gives nothing unless the mark matches, four lines with text are there and the counts are numbers
// of zero or more. Reader relies on this: a negative count would move later tables to the front of
// earlier ones.
std::optional<Head> readHead(QByteArray text)
{
    constexpr int markLength = 20, factorKindAt = 22;
    if (!text.startsWith(QByteArrayView(jw::identification, markLength)))
        return {};
    // Carriage returns become line feeds and empty lines are dropped, so either kind of line end
    // works and the lines are found by their order.
    QByteArrayList lines = text.replace(' ', "").replace('\r', '\n').split('\n');
    lines.removeAll(QByteArray());
    if (lines.size() < 4 || lines[0].size() <= factorKindAt)
        return {};
    // The values of a line end at its zero byte.
    const QByteArrayList values = QByteArray(lines[1].constData()).split(',');
    // With the colon turned into a comma, "656D:0000,656D:0012" splits into four fields. Fields 1
    // and 3 are the offsets where the strings begin and end, here 0 and 18, so there are 18 bytes
    // of strings.
    const QByteArrayList addresses = QByteArray(lines[3].constData()).replace(':', ',').split(',');
    if (values.size() < 4 || addresses.size() < 4)
        return {};

    bool sound = true;
    // One bad number clears the shared flag for good, so the result needs only one test after all
    // the counts are taken.
    const auto count = [&sound](const QByteArray &digits, int base = 10) {
        bool isNumber = false;
        const int value = digits.toInt(&isNumber, base);
        sound = sound && isNumber && value >= 0;
        return qint64(value);
    };
    Head head{count(values[0]), count(values[1]), count(values[2]), count(values[3]),
              count(addresses[3], 16) - count(addresses[1], 16)};
    // Code 4 with 518 units gives 297 / 518, about 0.573. A missing or unreadable field counts as
    // 0 and leaves the scale at 1, which also avoids a division by zero.
    if (const int paperUnits = values.value(30).toInt())
        head.scale = paperWidth(values.value(11).toInt()) / paperUnits;
    // This decides whether the table of factors has 64 or 32 bytes, and so where all the records
    // begin.
    head.floatFactors = lines[0][factorKindAt] == 'f';
    return sound && head.stringBytes >= 0 ? std::optional(head) : std::nullopt;
}

quint8 colorNumber(int jwColor)
{
    // The remainder keeps any byte or word from the file inside the table: colour 8 is read as
    // colour 1 and gives 4.
    constexpr quint8 numbers[] = {0, 4, 0, 11, 10, 14, 50};
    return numbers[jwColor % std::size(numbers)];
}

const QString &lineTypeName(int jwType)
{
    // Built once, because the function returns a reference into the list. Type 14 wraps to 4,
    // which is DASHED.
    static const QStringList names =
        QStringLiteral("SOLID SOLID DOT DOT DASHED DASHDOT DASHDOT DASHDOTDOT DASHDOTDOT DOT").split(u' ');
    return names[jwType % names.size()];
}

QString layerName(QByteArrayView slot, int layer)
{
    // A name ends at its first zero byte, or fills the whole slot without one.
    QByteArray name(slot.data(), qstrnlen(slot.data(), slot.size()));
    // The slot may end in the middle of a character.
    for (qsizetype at = 0; at < name.size(); ++at) {
        const quint8 byte = name[at];
        // The first byte of a two-byte character in code page 932. Its second byte is stepped
        // over, as it could look like a first byte itself; if it is missing, the lone first byte
        // is cut off.
        const bool leadsPair = (byte >= 0x81 && byte <= 0x9F) || (byte >= 0xE0 && byte <= 0xFC);
        if (leadsPair && ++at == name.size())
            name.chop(1);
    }
    // Layer 35 without a name becomes "2-3".
    if (name.isEmpty())
        return QString::asprintf("%d-%d", layer / jw::layersInGroup, layer % jw::layersInGroup);
    return fromCp932(name);
}

// Turns the records into entities. It only views the bytes, which must outlive it, and a failed
// check is remembered in m_sound while reading goes on.
class Reader
{
public:
    Reader(QByteArrayView file, const Head &head) : m_file(file), m_head(head) {}

    CDxfPrimitiveArray entities;

    // Works out where each table begins from the counts, checks the end of the last one against
    // the file, then reads scales, names and strings before the records that look them up. On
    // false, entities may be partly filled and must be dropped.
    bool read()
    {
        // Skips the four tables of text sizes, 22 bytes each: 1709 + 88 = 1797. With word factors
        // the lines then begin at 1797 + 32 + 544 + 16 = 2389.
        const qint64 factors = jw::textTablesOffset + 4 * textTableLength;
        const qint64 lines =
            factors + jw::layerGroups * (m_head.floatFactors ? 4 : 2) + jw::layerStatesLength + jw::layerGroups;
        const qint64 arcs = lines + m_head.lines * lineLength;
        const qint64 texts = arcs + m_head.arcs * arcLength;
        const qint64 strings = texts + m_head.texts * textLength;
        const qint64 points = strings + m_head.stringBytes;
        const qint64 names = points + m_head.points * pointLength;
        // With this, every record lies inside the file.
        if (names + jw::layers * jw::layerNameLength > m_file.size())
            return false;

        for (int group = 0; group < jw::layerGroups; ++group) {
            const double factor = m_head.floatFactors ? real(factors + 4 * group) : at<quint16>(factors + 2 * group);
            m_scales[group] = m_head.scale * factor;
        }
        for (int layer = 0; layer < jw::layers; ++layer)
            m_layers[layer] = layerName(m_file.sliced(names + layer * jw::layerNameLength, jw::layerNameLength), layer);
        m_strings = m_file.sliced(strings, m_head.stringBytes);
        // A budget for all texts together. The offsets in text records may overlap, so the size of
        // the strings alone sets no limit.
        m_stringBytesLeft = 64 * m_file.size();

        entities.reserve(m_head.lines + m_head.arcs + m_head.texts + m_head.points);
        for (qint64 record = lines; record < arcs; record += lineLength)
            readLine(record);
        for (qint64 record = arcs; record < texts; record += arcLength)
            readArc(record);
        // Stops at the first failure, because going on could spend far more than the budget.
        for (qint64 record = texts; record < strings && m_sound; record += textLength)
            readText(record);
        for (qint64 record = points; record < names; record += pointLength)
            readPoint(record);
        return m_sound;
    }

private:
    static constexpr int textTableLength = 2 * jw::textSizes;

    // Has no bounds check of its own: offsets must come from the tables and records that read()
    // has measured. The data need not be aligned.
    template <class T> T at(qint64 offset) const { return qFromLittleEndian<T>(m_file.data() + offset); }
    // An infinite value or a NaN makes the whole file fail, though it is still returned here.
    double real(qint64 offset)
    {
        const float value = at<float>(offset);
        m_sound = m_sound && std::isfinite(value);
        return value;
    }
    // Angles are fixed-point numbers with 16 bits of fraction: 5898240 / 65536 is 90 degrees.
    double degrees(qint64 offset) const { return at<qint32>(offset) / 65536.0; }
    // Layer numbers come from single bytes, so 0 to 255 fit both the 256 names and, divided by 16,
    // the 16 scales.
    double scaleOf(int layer) const { return m_scales[layer / jw::layersInGroup]; }
    CVector point(qint64 offset, int layer) { return CVector(real(offset), real(offset + 4), 0) * scaleOf(layer); }

    CDxfPrimitive attributes(int layer, int color) const
    {
        CDxfPrimitive entity;
        entity.m_layer = m_layers[layer];
        entity.m_color = colorNumber(color);
        return entity;
    }
    /// From the three bytes of line type, colour and layer.
    CDxfPrimitive penAttributes(qint64 offset) const
    {
        CDxfPrimitive entity = attributes(at<quint8>(offset + 2), at<quint8>(offset + 1));
        entity.m_lineType = lineTypeName(at<quint8>(offset));
        return entity;
    }

    void readLine(qint64 record)
    {
        // The layer is needed first, since its group's scale applies to the coordinates.
        const int layer = at<quint8>(record + 18);
        entities.append(CDxfLine{penAttributes(record + 16), point(record, layer), point(record + 8, layer)});
    }

    void readArc(qint64 record)
    {
        const int layer = at<quint8>(record + 28);
        const CVector centre = point(record, layer);
        // Flatness is stored in ten-thousandths, so 5000 squeezes the circle to half its height.
        const double radius = real(record + 8) * scaleOf(layer), flatness = at<quint16>(record + 12) / 10000.0;
        const double start = degrees(record + 14), end = degrees(record + 18), tilt = degrees(record + 22);
        CDxfPrimitive own = penAttributes(record + 26);
        // The squeeze along Y comes first, then the tilt, both about the centre. Plain circles and
        // arcs carry no matrix.
        if (flatness != 1 || tilt != 0)
            own.m_matrix = std::make_shared<CMatrix>(about(centre, rotation(tilt) * scaling({1, flatness, 1})));
        // Equal angles mean a full turn; as an arc they would have no length.
        if (start == end)
            entities.append(CDxfCircle{own, centre, radius});
        else
            entities.append(CDxfArc{own, centre, radius, start, end});
    }

    void readText(qint64 record)
    {
        // An offset past the end is cut back to it. The rest is then empty, no zero byte is found,
        // and the file fails below.
        const QByteArrayView rest = m_strings.sliced(std::min<qsizetype>(at<quint16>(record + 16), m_strings.size()));
        const qsizetype length = rest.indexOf('\0');
        // Many records that share one long string would take memory out of all proportion.
        m_stringBytesLeft -= length;
        if (length < 0 || m_stringBytesLeft < 0) {
            m_sound = false;
            return;
        }
        const int layer = at<quint8>(record + 21);
        // Each table holds one word per size, so this is the entry in the first table, the
        // colours. The heights lie two tables, 44 bytes, further on.
        const qint64 size = jw::textTablesOffset + 2 * (at<quint8>(record + 20) % jw::textSizes);
        auto text = like<CDxfText>(attributes(layer, at<quint16>(size)));
        text.m_insertion = text.m_alignment = point(record, layer);
        // Only the direction of the second point counts; the width of the text isn't taken from
        // it.
        const CVector way = point(record + 8, layer) - text.m_insertion;
        text.m_rotation = CMath::RadToDeg(std::atan2(way.y, way.x));
        // Heights are in tenths: an entry of 25 is 2.5 before the scale.
        text.m_height = at<quint16>(size + 2 * textTableLength) * 0.1 * scaleOf(layer);
        text.m_vAlign = 8; // stands on its baseline, and isn't lowered when it is written as jw_cad again
        text.m_text = fromCp932(rest.first(length).toByteArray());
        entities.append(std::move(text));
    }

    void readPoint(qint64 record)
    {
        const int layer = at<quint8>(record + 8);
        entities.append(CDxfPoint{attributes(layer, at<quint8>(record + 9)), point(record, layer)});
    }

    const QByteArrayView m_file;
    const Head m_head;
    QByteArrayView m_strings;
    qint64 m_stringBytesLeft = 0;
    std::array<double, jw::layerGroups> m_scales{};
    std::array<QString, jw::layers> m_layers;
    bool m_sound = true;
};

} // namespace

// The length is checked before the head is cut out. Entities join the drawing only after the whole
// file was read, so a failure leaves the drawing's list as it was.
CadLoadResult CDxfFile::ParseJwCad(QByteArrayView bytes)
{
    const auto head =
        bytes.size() < jw::headLength ? std::nullopt : readHead(bytes.first(jw::headLength).toByteArray());
    if (!head)
        return CadLoadResult::Incomplete;
    Reader reader(bytes, *head);
    if (!reader.read())
        return CadLoadResult::Incomplete;
    m_entities.append(std::move(reader.entities));
    return CadLoadResult::Read;
}
