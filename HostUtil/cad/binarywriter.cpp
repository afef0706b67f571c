// Writes the binary drawing file (.qcd): chunks of a tag, a length and a content, for the header, each layer and
// colour, the font, and each entity as it is placed.

#include "HostUtil/cad/outlines.h"
#include "HostUtil/cad/output.h"
#include "HostUtil/cad/placed.h"
#include "HostUtil/cad/styles.h"
#include "platform/codepage.h"

using namespace cad;

namespace
{

// The layer and colour tables have to be filled before the first entity is written, because
// records name both by number. Chunk lengths are written ahead of the contents and worked out by
// hand, so whoever adds or drops a field must change the number beside it too. One object serves
// one drawing, as the tables are never emptied.
class Writer
{
public:
    explicit Writer(QIODevice &file) : m_out(file) {}

    CadSaveResult write(const CDxfFile &drawing, const QString &name, quint8 flag, double value)
    {
        // Passing constData() ends the name at its first zero byte, and the array made from it is
        // measured up to there, so the chunk length agrees with what is written.
        writeHeader(drawing, toCp932(name).constData(), flag, value);
        writeLayersAndColors(drawing.GetEntities());
        const QByteArray font = toCp932(QStringLiteral("ＭＳ ゴシック"));
        beginChunk("FONT", font.size() + 5);
        bytes({0});
        string(font);
        const bool complete = forEachPlaced(drawing, [this](const PlacedEntity &placed) { writeEntity(placed); });
        return m_out.finish(complete);
    }

private:
    void bytes(std::initializer_list<int> values)
    {
        for (const int value : values)
            m_out.put<quint8>(quint8(value));
    }
    void numbers(std::initializer_list<double> values)
    {
        for (const double value : values)
            m_out.put<double>(value);
    }
    void string(const QByteArray &text)
    {
        m_out.put<qint32>(qint32(text.size()));
        m_out.bytes(text);
    }
    // Only x and y go to the file: 16 bytes, with which the lengths below reckon.
    void point(const CVector &at) { numbers({at.x, at.y}); }
    void point(const PlacedEntity &placed, const CVector &own) { point(transformed(placed.matrix, own)); }

    /// A tag of three letters ends with its zero byte.
    void beginChunk(const char *tag, qsizetype length)
    {
        m_out.bytes({tag, 4});
        m_out.put<qint32>(qint32(length));
    }

    void writeHeader(const CDxfFile &drawing, const QByteArray &name, quint8 flag, double value)
    {
        const CVector paper = drawing.GetLimits().GetSize();
        const CDoubleRect extents = drawing.RecalcExtents();
        // 67 is 1 + 4 for the length of the name + 1 + 8 + 1 + 16 for the paper + 4 + 32 for the
        // extents.
        beginChunk("QCD", 67 + name.size());
        bytes({1});
        string(name);
        bytes({flag});
        numbers({value});
        bytes({255});
        numbers({paper.y, paper.x});
        m_out.put<qint32>(1);
        numbers({extents.GetMin().x, extents.GetMax().x, extents.GetMin().y, extents.GetMax().y});
    }

    // Numbers follow the first use among the given entities. A layer gets its chunk at once, the
    // colours come together after the loop. A colour is a single byte, so there are at most 256 of
    // them and each index fits into the byte it is written to.
    void writeLayersAndColors(const CDxfPrimitiveArray &entities)
    {
        for (const CDxfEntity &entity : entities) {
            const CDxfPrimitive &own = common(entity);
            if (!m_colors.contains(own.m_color))
                m_colors.append(own.m_color);
            if (m_layers.contains(own.m_layer))
                continue;
            const int number = int(m_layers.size());
            m_layers.insert(own.m_layer, number);
            const QByteArray name = toCp932(own.m_layer);
            beginChunk("LAY", name.size() + 7);
            bytes({number});
            string(name);
            bytes({0xFF, 0xFF});
        }
        for (int i = 0; i < m_colors.size(); ++i) {
            const QRgb color = DrawingColor(m_colors[i]);
            beginChunk("COL", 4);
            bytes({i, qRed(color), qGreen(color), qBlue(color)});
        }
    }

    // indexOf() gives -1 for a colour that is not in the table; such an entity takes the first
    // one.
    int colorIndex(const CDxfPrimitive &entity) const { return std::max(0, int(m_colors.indexOf(entity.m_color))); }

    // Writes the first 13 bytes of the content, 3 + 8 + 2, which the caller's length must include:
    // a line has 13 + 4 × 8 = 45.
    void beginRecord(const char *tag, qsizetype length, const CDxfPrimitive &entity)
    {
        beginChunk(tag, length);
        bytes({m_layers.value(entity.m_layer), 0x30, 1});
        numbers({1});
        bytes({LineTypeToPenStyle(entity.m_lineType) + 1, colorIndex(entity)});
    }

    // A circle or an arc keeps its own kind of record only under a matrix that just moves it,
    // since radius and angles are written as they are; otherwise it becomes outlines. There an arc
    // whose angles differ by 0 or by whole turns is first given a sweep of 360: 90 to 90 goes on
    // as -270 to 90.
    void writeEntity(const PlacedEntity &placed)
    {
        const auto *circle = as<CDxfCircle>(placed.entity);
        const auto *arc = as<CDxfArc>(placed.entity);
        if (const auto *line = as<CDxfLine>(placed.entity)) {
            beginRecord("LINE", 45, *line);
            point(placed, line->m_start);
            point(placed, line->m_end);
        } else if (const auto *mark = as<CDxfPoint>(placed.entity)) {
            beginRecord("CIRC", 49, *mark);
            bytes({1, colorIndex(*mark), 0, 0});
            writeSquare(placed, mark->m_position, -CDxfPoint::halfSize);
        } else if (const auto *text = as<CDxfText>(placed.entity)) {
            writeText(*text, placed.matrix);
        } else if (circle && onlyTranslates(placed.matrix)) {
            beginRecord("CIRC", 49, *circle);
            bytes({0, 0, 0, 0});
            writeSquare(placed, circle->m_center, circle->m_radius);
        } else if (arc && onlyTranslates(placed.matrix)) {
            beginRecord("ARC", 66, *arc);
            bytes({0, 0, 0, 0, 0});
            writeSquare(placed, arc->m_center, arc->m_radius);
            numbers({arc->m_startAngle, arc->m_endAngle});
        } else if (arc && std::fmod(arc->m_endAngle - arc->m_startAngle, 360) == 0) {
            // In this format equal angles mean a full turn.
            writeOutlines(CDxfArc{*arc, arc->m_center, arc->m_radius, arc->m_endAngle - 360, arc->m_endAngle}, placed);
        } else {
            writeOutlines(placed.entity, placed);
        }
    }

    // Writes two opposite corners of the box around the centre: (10, 5) with half size 2 gives (8,
    // 3) and (12, 7). The half size is applied after the transform, so the matrix moves the box
    // but doesn't scale it.
    void writeSquare(const PlacedEntity &placed, const CVector &centre, double halfSize)
    {
        const CVector middle = transformed(placed.matrix, centre);
        point(middle - halfSize);
        point(middle + halfSize);
    }

    void writeOutlines(const CDxfEntity &entity, const PlacedEntity &placed)
    {
        const CDxfPrimitive &own = common(entity);
        const bool filled = as<CDxfSolid>(entity);
        // A circle stands as an open line that ends with its first point twice.
        const int repeats = as<CDxfCircle>(entity) ? 2 : 0;
        forEachOutline(entity, [&](const Outline &outline) {
            // The repeated points belong to the count, which sets both the chunk length and the
            // number of points: 4 corners take 22 + 64 = 86 bytes.
            const qsizetype count = qsizetype(outline.points.size()) + repeats;
            beginRecord("LINS", 22 + 16 * count, own);
            bytes({outline.closed && repeats == 0, filled, filled ? colorIndex(own) : 0, 0, 0});
            m_out.put<qint32>(qint32(count));
            for (const CVector &corner : outline.points)
                point(placed, corner);
            for (int i = 0; i < repeats; ++i)
                point(placed, outline.points.front());
        });
    }

    void writeText(const CDxfText &text, const CMatrix &matrix)
    {
        // The second column of the matrix is where the y axis goes, so its length scales the
        // height; the first column gives the turn that is added to the text's own.
        const double size = std::clamp(std::hypot(matrix[1].x, matrix[1].y) * text.m_height, 1.0, 16384.0);
        const double angle = text.m_rotation + CMath::RadToDeg(std::atan2(matrix[0].y, matrix[0].x));
        const CVector at = transformed(matrix, text.m_insertion);
        const QByteArray content = toCp932(text.m_text);
        beginChunk("CHAR", content.size() + 45);
        bytes({m_layers.value(text.m_layer), 0x30, 0});
        numbers({size, 0});
        bytes({colorIndex(text), 0});
        // The point is raised by the size, or by half of it for Bottom: size 10 at y = 20 gives
        // 30, or 25.
        numbers({at.x, at.y + (text.m_vAlign == CDxfText::Bottom ? size / 2 : size)});
        // Tenths of a degree; the 0.5 rounds before the cut, so 45.27 becomes 453.2 and then 453.
        m_out.put<qint32>(truncated(angle * 10 + 0.5));
        string(content);
    }

    Output m_out;
    QHash<QString, int> m_layers;
    QList<quint8> m_colors;
};

} // namespace

CadSaveResult CDxfFile::SaveBinary(QIODevice &file, const QString &name, quint8 flag, double value) const
{
    return Writer(file).write(*this, name, flag, value);
}
