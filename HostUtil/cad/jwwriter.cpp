// Writes the lines, polylines and texts of a drawing as a jw_cad file.

#include "HostUtil/cad/jwlayout.h"
#include "HostUtil/cad/outlines.h"
#include "HostUtil/cad/output.h"
#include "HostUtil/cad/styles.h"
#include "platform/codepage.h"

using namespace cad;

namespace
{

// The order matters: entities are collected group by group, and so layers get their numbers in
// this order.
constexpr int writtenGroups[] = {999, 1001, 1002, 1003, 1004};
// Strings are found by a 16-bit offset in a segment.
constexpr quint32 textSegment = 0x656D;
// The total also stays within 16 bits, because the head gives the end of the strings as four
// hexadecimal digits.
constexpr qsizetype roomForStrings = 0xFFFF;

quint8 LineTypeToJwType(const QString &name)
{
    // The reader's table turns these types back into SOLID, DASHED, DOT, DASHDOT and DASHDOTDOT.
    // The pen style must lie between 0 and 4.
    constexpr quint8 byStyle[] = {1, 4, 2, 5, 7};
    return byStyle[LineTypeToPenStyle(name)];
}

quint8 JwColorFromDxfColor(quint8 color)
{
    // Each pair is the last colour of a range and its number, in rising order for the binary
    // search. Colour 50 falls into the range up to 69 and gives 4. The last range ends at 255, so
    // a match is always found.
    constexpr std::pair<int, quint8> upTo[] = {{0, 2},   {1, 0},   {2, 4},   {3, 3},  {4, 1},  {5, 6},
                                               {6, 5},   {9, 2},   {39, 0},  {69, 4}, {99, 3}, {129, 6},
                                               {149, 1}, {179, 6}, {209, 5}, {255, 2}};
    return std::ranges::lower_bound(upTo, int(color), {}, &std::pair<int, quint8>::first)->second;
}

/// A file has a table of sizes instead of a height for each text. Nine of its entries are ours to set.
class TextSizes
{
public:
    // Heights get an entry in order of arrival. Once nine are known, a further one is dropped,
    // however often it occurs.
    void count(double height)
    {
        if (const auto known = find(height); known != m_heights.end())
            ++known->uses;
        else if (m_heights.size() < jw::textSizes - firstOwn)
            m_heights.push_back({height, 1});
    }
    // Must come after the last count() and before indices are handed out or the tables are
    // written, since an index is a position in this list. Equal counts keep their order of
    // arrival.
    void sortByUse() { std::ranges::stable_sort(m_heights, std::greater(), &Height::uses); }

    // The third height in the list gets index 4. One without an entry falls back to the preset at
    // index 1.
    quint8 FindTextSizeIndex(double height)
    {
        const auto known = find(height);
        return known == m_heights.end() ? 1 : quint8(firstOwn + (known - m_heights.begin()));
    }

    void write(Output &out) const
    {
        using Table = std::array<quint16, jw::textSizes>;
        Table colors{0, 2, 1, 2, 2, 3, 3, 4, 4, 5, 5};
        Table sizes{20, 30, 25, 30, 40, 50, 60, 70, 80, 90, 100};
        Table spacings{0, 5, 0, 5, 5, 5, 10, 10, 10, 10, 10};
        for (size_t i = 0; i < m_heights.size(); ++i) {
            colors[firstOwn + i] = 2;
            // A height of 250 is written as 25. The clamp keeps negative and huge heights within a
            // word.
            sizes[firstOwn + i] = quint16(std::clamp(truncated(m_heights[i].height / 100 * 10), 0, 0xFFFF));
            spacings[firstOwn + i] = 0;
        }
        // The sizes go out twice, as widths and as heights, so characters are as wide as they are
        // high.
        for (const Table &table : {colors, sizes, sizes, spacings}) {
            for (const quint16 entry : table)
                out.put<quint16>(entry);
        }
    }

private:
    static constexpr int firstOwn = 2;
    struct Height {
        double height;
        int uses;
    };
    std::vector<Height>::iterator find(double height)
    {
        // The tolerance lets 3.00 and 3.04 share an entry, so rounding noise doesn't use up the
        // nine.
        return std::ranges::find_if(m_heights,
                                    [height](const Height &h) { return std::abs(h.height - height) < 0.05; });
    }
    std::vector<Height> m_heights;
};

// Collects everything first and writes afterwards, because the head needs the number of lines and
// texts and the length of the strings before any of them is written. One object serves for one
// write().
class Writer
{
public:
    Writer(QIODevice &file, const CVector &origin, double scale) : m_out(file), m_origin(origin), m_scale(scale) {}

    CadSaveResult write(const CDxfPrimitiveArray &entities)
    {
        // If the first group used 5 layers, 11 empty names fill up the 16 and the next group
        // starts at layer 16. A layer already met in an earlier group keeps its number there.
        for (const int group : writtenGroups) {
            // Each of our groups begins a group of layers.
            while (m_layerNames.size() % jw::layersInGroup != 0)
                addLayer({});
            for (const CDxfEntity &entity : entities) {
                if (common(entity).m_group == group)
                    collect(entity);
            }
        }
        m_sizes.sortByUse();

        writeHead();
        writeTables();
        for (const Line &line : m_lines)
            WriteJwLine(line);
        for (const Text &text : m_texts)
            WriteJwText(text);
        m_out.bytes(m_strings);
        writeLayerNames();
        return m_out.finish(m_complete);
    }

private:
    struct Line {
        glm::dvec2 start, end;
        quint8 type, color, layer;
    };
    struct Text {
        // Points into the list given to write(), which must not change until the texts are
        // written.
        const CDxfText *entity;
        quint16 offset;
        quint8 layer;
    };

    // A name keeps the number it got first. Layers beyond the 256th get number 0, so their
    // entities land on the first layer. The name is appended in any case, as the length of the
    // list gives the next number.
    void addLayer(const QString &name)
    {
        if (!m_layerNumbers.contains(name))
            m_layerNumbers.insert(name, m_layerNames.size() < jw::layers ? quint8(m_layerNames.size()) : 0);
        m_layerNames.append(name);
    }

    void collect(const CDxfEntity &entity)
    {
        const auto *text = as<CDxfText>(entity);
        if (!text && !as<CDxfLine>(entity) && !as<CDxfPolyline>(entity))
            return;
        const CDxfPrimitive &own = common(entity);
        if (!m_layerNumbers.contains(own.m_layer))
            addLayer(own.m_layer);
        const quint8 layer = m_layerNumbers.value(own.m_layer);
        if (text)
            return collectText(*text, layer);
        const quint8 type = LineTypeToJwType(own.m_lineType), color = JwColorFromDxfColor(own.m_color);
        forEachOutline(entity, [&](const Outline &outline) {
            const size_t count = outline.points.size();
            // Four points give three lines, or four when closed, the last one leading back to the
            // first point. The test for two points comes first, since 0 - 1 would wrap around to a
            // huge count.
            for (size_t i = 0; count >= 2 && i < count - !outline.closed; ++i)
                m_lines.push_back({outline.points[i], outline.points[(i + 1) % count], type, color, layer});
        });
    }

    void collectText(const CDxfText &text, quint8 layer)
    {
        // After one text didn't fit, later ones are skipped too, even shorter ones; lines are
        // still collected.
        if (text.m_text.isEmpty() || !m_complete)
            return;
        const QByteArray string = toCp932(text.m_text) + '\0';
        // The zero byte counts as well: with 65530 bytes used, a string of five bytes needs six
        // and no longer fits.
        m_complete = m_strings.size() + string.size() <= roomForStrings;
        if (!m_complete)
            return;
        // The offset is the length before the string is appended, so this must precede the next
        // line.
        m_texts.push_back({&text, quint16(m_strings.size()), layer});
        m_strings += string;
        m_sizes.count(text.m_height);
    }

    // Arcs and points are given as 0, as none are written. The strings run from offset 0 to their
    // length, so 18 bytes end at 0012.
    void writeHead()
    {
        const QString parameters[] = {
            QString::asprintf("%zu,0,%zu,0,0,1,2,1,1,100,0,4,2,1,5,5,5,10,30,0,0,0,1,2,3,5,5,0,0,0,518,0",
                              m_lines.size(), m_texts.size()),
            QStringLiteral("0.5,0.0,3.0,15.0,1,1,0,0,0,1,0.0,0.0,0.0,0.0,0.0,0.0,0,0,0,"
                           "1000.000,1000.000,100.000,200.000,300.000,500.000,0,0,1"),
            QString::asprintf("%04X:0000,%04X:%04X,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,36,-23.45,0,0,-1,215,0", textSegment,
                              textSegment, unsigned(m_strings.size()))};
        // The character at index 22 is a dot rather than an f, which tells the reader to expect
        // the word factors that writeTables() puts out.
        WritePaddedLine(jw::identification + QByteArray(64, '\0'));
        // The zero byte ends the values; the reader ignores the blanks behind it.
        for (const QString &line : parameters)
            WritePaddedLine(line.toLatin1() + '\0');
    }

    // 199 characters and a line feed make 200 bytes. Longer text isn't cut and would shift
    // everything after it.
    void WritePaddedLine(const QByteArray &text) { m_out.bytes(text.leftJustified(jw::headLineLength - 1) + '\n'); }

    // Fills the space from the head to the records in the order of the layout, so that the lines
    // begin at byte 2389, where the reader expects them.
    void writeTables()
    {
        m_out.fill(0, jw::textTablesOffset - jw::headLength);
        m_sizes.write(m_out);
        for (int group = 0; group < jw::layerGroups; ++group)
            m_out.put<quint16>(100);
        m_out.fill(1, jw::layerStatesLength);
        for (int group = 0; group < jw::layerGroups; ++group)
            m_out.put<quint8>(quint8(group * jw::layersInGroup));
    }

    void WriteJwPoint(const glm::dvec2 &point)
    {
        // With an origin of 20 and a scale of 2, 100 becomes 60.
        m_out.put<float>(float((point.x + m_origin.x) / m_scale));
        m_out.put<float>(float((point.y + m_origin.y) / m_scale));
    }

    void WriteJwLine(const Line &line)
    {
        WriteJwPoint(line.start);
        WriteJwPoint(line.end);
        // The three bytes left out of the list are zero and bring the record to 22 bytes.
        for (const quint8 byte : std::array<quint8, 6>{line.type, line.color, line.layer})
            m_out.put<quint8>(byte);
    }

    void WriteJwText(const Text &record)
    {
        const CDxfText &text = *record.entity;
        const bool centred = text.m_vAlign == CDxfText::Baseline || text.m_vAlign == CDxfText::HalfHeight;
        // How far the text is lowered: half its height, all of it, or nothing for other
        // alignments, such as the 8 that the reader sets.
        const double below = text.m_height * (centred ? 0.5 : text.m_vAlign == CDxfText::Top ? 1 : 0);
        const double width = textWidth(text), before = width * textShareBeforeAnchor(text);
        const CMatrix frame = translation(text.m_alignment) * rotation(text.m_rotation);
        WriteJwPoint(transformed(frame, {-before, -below, 0}));
        // Both ends of the baseline are turned and moved together. A centred text 40 wide runs
        // from -20 to 20 along its direction.
        WriteJwPoint(transformed(frame, {width - before, -below, 0}));
        // The low half is the offset that the reader looks up, the high half is the segment.
        m_out.put<quint32>(textSegment << 16 | record.offset);
        m_out.put<quint8>(m_sizes.FindTextSizeIndex(text.m_height));
        m_out.put<quint8>(record.layer);
        m_out.put<quint16>(0);
    }

    void writeLayerNames()
    {
        // More slots than there can be layers, so at least 32 stay zero. With 20 names, 268 slots
        // of 8 bytes are filled.
        constexpr int slotsInFile = 288;
        const QStringList names = m_layerNames.mid(0, jw::layers);
        // Cutting at 8 bytes can split a two-byte character, which the reader's layerName() drops
        // again.
        for (const QString &name : names)
            m_out.bytes(toCp932(name).leftJustified(jw::layerNameLength, ' ', true));
        m_out.fill(0, (slotsInFile - names.size()) * jw::layerNameLength);
    }

    Output m_out;
    const CVector m_origin;
    const double m_scale;
    QStringList m_layerNames;
    QHash<QString, quint8> m_layerNumbers;
    std::vector<Line> m_lines;
    std::vector<Text> m_texts;
    QByteArray m_strings;
    TextSizes m_sizes;
    bool m_complete = true;
};

} // namespace

CadSaveResult CDxfFile::SaveJwCad(QIODevice &file) const
{
    // Every coordinate is divided by the scale. Nothing has been written at this point.
    if (m_jwScale == 0)
        return CadSaveResult::Failed;
    return Writer(file, m_jwOrigin, m_jwScale).write(m_entities);
}
