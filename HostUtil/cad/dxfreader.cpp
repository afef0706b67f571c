// Makes entities and blocks of the records of a DXF file. What it doesn't know it passes over.

#include "HostUtil/cad/dxffile.h"
#include "HostUtil/cad/dxfgroups.h"
#include "HostUtil/cad/simplified.h"
#include "platform/codepage.h"
#include "platform/largememory.h"

#include <charconv>
#include <unordered_map>

using namespace cad;

namespace
{

constexpr int firstVersionInUtf8 = 1021;

/// Puts in the characters that stand as "\U+30A2" because the file's code page lacks them.
QString unescaped(QString text)
{
    constexpr QStringView escape = u"\\U+";
    constexpr int digits = 4, length = escape.size() + digits;
    if (!text.contains(escape))
        return text;
    QString result;
    for (QStringView rest = text; !rest.isEmpty();) {
        // Only a complete escape with four hex digits is replaced. If toUShort() fails it clears
        // the flag, and the backslash is copied like other characters.
        bool escaped = rest.size() >= length && rest.startsWith(escape);
        const char16_t code = escaped ? rest.sliced(escape.size(), digits).toUShort(&escaped, 16) : 0;
        result += escaped ? QChar(code) : rest.front();
        rest = rest.sliced(escaped ? length : 1);
    }
    return result;
}

QString decoded(std::string_view value, bool mayBeUtf8)
{
    const QByteArray bytes = QByteArray::fromRawData(value.data(), qsizetype(value.size()));
    if (std::ranges::all_of(value, [](char byte) { return quint8(byte) < 0x80; }))
        return unescaped(QString::fromLatin1(bytes));
    if (mayBeUtf8 && bytes.isValidUtf8())
        return unescaped(QString::fromUtf8(bytes));
    // The code page that a header names is often not the one used; what is not Japanese is taken as Western.
    const QString japanese = fromCp932(bytes);
    return unescaped(japanese.contains(QChar::ReplacementCharacter) ? QString::fromLatin1(bytes) : japanese);
}

// Walks the records once and sends each to the method for its kind. Two pointers carry the state
// from one record to the next: m_target, the list that takes entities, null where none are wanted,
// and m_polyline, which the VERTEX records behind it extend. Both point into containers that may
// move their contents, so neither may be used after its container has grown. The file's bytes must
// outlive the reader, whose name table has views into them.
class Reader
{
public:
    Reader(std::string_view file, CDxfFile &drawing) : m_record(file), m_drawing(drawing) {}

    CDxfFile::DxfHeader header;

    /// Whether the file was whole.
    bool read()
    {
        std::string_view section;
        while (m_record.next()) {
            const std::string_view type = m_record[0].word();
            // Has to come before m_polyline is cleared, since the vertices of a polyline are
            // records of their own behind it.
            if (type == "VERTEX") {
                readVertex();
                continue;
            }
            // Another kind of record ends the polyline. Adding an entity could also move it and
            // leave the pointer dangling.
            m_polyline = nullptr;
            if (type == "EOF")
                return true;
            if (type == "SECTION" || type == "ENDSEC") {
                // word() points into the file and not into the record, so the name outlasts the
                // next call of next().
                section = type == "SECTION" ? m_record[2].word() : "";
                header.hasSections = true;
                m_target = section == "ENTITIES" ? &m_drawing.GetEntities() : nullptr;
            } else if (section == "HEADER") {
                readVariable();
            } else if (section == "TABLES" && type == "LAYER") {
                readLayer();
            } else if (section == "BLOCKS" && type == "BLOCK") {
                readBlock();
            } else if (section == "BLOCKS" && type == "ENDBLK") {
                m_target = nullptr;
            } else if (m_target) {
                readEntity(type);
            }
        }
        // Without an EOF record the file still counts as whole if it ends outside a section and
        // not within a group. An empty one passes too, and can be told by hasSections.
        return section.empty() && !m_record.cutOff();
    }

private:
    double number(int code) const { return m_record[code].number(); }
    int integer(int code) const { return m_record[code].integer(); }
    QString text(std::string_view value) const { return decoded(value, header.version >= firstVersionInUtf8); }
    // Tries UTF-8 whatever the version. Blocks, inserts and dimensions must all get their names
    // here, because ResolveBlockRefs() matches them exactly.
    QString blockName() const { return decoded(m_record[2].value, true); }

    /// A drawing has few layers and line types, so their entities share the strings.
    const QString &sharedName(std::string_view value)
    {
        // The key is the raw bytes, so a name is decoded only at its first use. References into an
        // unordered_map stay valid when it grows.
        const auto [place, isNew] = m_names.try_emplace(value);
        if (isNew)
            place->second = text(value);
        return place->second;
    }

    void readVariable()
    {
        const std::string_view variable = m_record[9].word();
        if (variable == "$INSUNITS") {
            header.units = integer(70);
        } else if (variable == "$ACADVER") {
            const std::string_view value = m_record[1].value;
            // Reads from the first digit on, so "AC1015" gives 1015. A value without a digit
            // leaves the version as it was.
            if (const size_t digit = value.find_first_of("0123456789"); digit != value.npos)
                std::from_chars(value.data() + digit, value.data() + value.size(), header.version);
        }
    }

    // The colour is kept in a byte, so 0 and what lies beyond 255 are passed over: -7 is stored as
    // 7, 256 not at all.
    void readLayer()
    {
        // A layer that is switched off has a negative colour.
        if (const int color = std::abs(integer(62)); color >= 1 && color <= 255)
            header.layerColors.insert(text(m_record[2].value).toUpper(), quint8(color));
    }

    void readBlock()
    {
        CDxfBlock &block = m_drawing.GetBlocks().emplace_back();
        readAttributes(block);
        block.m_blockName = blockName();
        block.m_blockFlags = integer(70);
        block.m_basePoint = m_record.point(10);
        // Entities go into this block until ENDBLK or the next section. The block sits in a
        // vector, so the pointer holds only until another block is added.
        m_target = &block.m_entities;
    }

    // Looks the kind up by its name and calls the method beside it. The three kinds named at the
    // end are dropped without a trace, other unknown ones are counted in the header.
    void readEntity(std::string_view type)
    {
        using Read = void (Reader::*)();
        static constexpr std::pair<std::string_view, Read> kinds[] = {{CDxfLine::name, &Reader::readLine},
                                                                      {CDxfFace::name, &Reader::readFace},
                                                                      {"LWPOLYLINE", &Reader::readLightPolyline},
                                                                      {CDxfPolyline::name, &Reader::readPolyline},
                                                                      {"MESH", &Reader::readMesh},
                                                                      {CDxfPoint::name, &Reader::readPoint},
                                                                      {CDxfCircle::name, &Reader::readCircle},
                                                                      {CDxfArc::name, &Reader::readArc},
                                                                      {CDxfText::name, &Reader::readText},
                                                                      {CDxfDimension::name, &Reader::readDimension},
                                                                      {CDxfInsert::name, &Reader::readInsert},
                                                                      {CDxfSolid::name, &Reader::readSolid<CDxfSolid>},
                                                                      {CDxfTrace::name, &Reader::readSolid<CDxfTrace>},
                                                                      {"ELLIPSE", &Reader::readCurve<ellipsePoints>},
                                                                      {"SPLINE", &Reader::readCurve<splinePoints>},
                                                                      {"MTEXT", &Reader::readParagraphs}};
        for (const auto &[name, read] : kinds) {
            if (type == name)
                return (this->*read)();
        }
        if (type != "SEQEND" && type != "ATTRIB" && type != "VIEWPORT")
            ++header.passedOver[QString::fromLatin1(type.data(), qsizetype(type.size()))];
    }

    /// A new entity with the attributes that all kinds have.
    template <class Kind> Kind &add()
    {
        Kind &entity = std::get<Kind>(m_target->emplaceBack(std::in_place_type<Kind>));
        readAttributes(entity);
        return entity;
    }

    // What the record leaves out gets its usual value: scale 1, extrusion (0, 0, 1), otherwise 0.
    // A missing line type leaves the entity's default alone.
    void readAttributes(CDxfPrimitive &entity)
    {
        entity.m_layer = sharedName(m_record[8].value);
        if (m_record.has(6))
            entity.m_lineType = sharedName(m_record[6].word());
        entity.m_lineTypeScale = m_record.number(48, 1);
        entity.m_color = quint8(integer(62));
        // The colour alone can't tell this, as both a missing 62 and the value 256 end as 0 in a
        // byte; only a 0 that is written out counts.
        entity.m_colorByBlock = m_record.has(62) && integer(62) == 0;
        entity.m_space = quint8(integer(67));
        entity.m_thickness = number(39);
        entity.m_extrusion = {number(210), number(220), m_record.number(230, 1)};
    }

    void readLine()
    {
        auto &line = add<CDxfLine>();
        line.m_start = m_record.point(10);
        line.m_end = m_record.point(11);
    }

    void readPoint() { add<CDxfPoint>().m_position = m_record.point(10); }

    void readCircle()
    {
        auto &circle = add<CDxfCircle>();
        circle.m_center = m_record.point(10);
        circle.m_radius = number(40);
    }

    void readArc()
    {
        auto &arc = add<CDxfArc>();
        arc.m_center = m_record.point(10);
        arc.m_radius = number(40);
        arc.m_startAngle = number(50);
        arc.m_endAngle = number(51);
    }

    void readText()
    {
        auto &entity = add<CDxfText>();
        entity.m_insertion = m_record.point(10);
        entity.m_alignment = m_record.point(11);
        entity.m_height = number(40);
        entity.m_rotation = number(50);
        entity.m_hAlign = integer(72);
        entity.m_vAlign = integer(73);
        // Takes value and not word(), so blanks at the ends of the text are kept.
        entity.m_text = text(m_record[1].value);
    }

    void readPolyline()
    {
        m_polyline = &add<CDxfPolyline>();
        m_polyline->m_flags = integer(70);
        const bool flat = !m_polyline->isMesh() && !(m_polyline->m_flags & CDxfPolyline::Spatial);
        // A flat polyline has its height in its own 30, and readVertex() puts it over the z of the
        // vertices unless it is 0. Meshes and spatial polylines keep the z of each vertex.
        m_elevation = flat ? number(30) : 0;
        if (m_polyline->isMesh()) {
            // A smoothed mesh has counts of its own for the points of its surface.
            const bool smoothed = integer(75) != 0 && integer(73) > 0;
            // With 4 × 5 in 71 and 72, 10 × 12 in 73 and 74, and a 75 other than 0, the mesh gets
            // 10 rows and 12 columns.
            m_polyline->m_meshRows = integer(smoothed ? 73 : 71);
            m_polyline->m_meshColumns = integer(smoothed ? 74 : 72);
        }
    }

    void readVertex()
    {
        if (!m_polyline)
            return;
        CDxfVertex vertex{m_record.point(10), number(42), integer(70)};
        if (m_elevation != 0)
            vertex.m_point.z = m_elevation;
        if (vertex.isFace())
            vertex.m_face = {integer(71), integer(72), integer(73), integer(74)};
        m_polyline->m_vertices.push_back(vertex);
    }

    /// Its points, then its faces as lists of numbers, each behind its length; becomes a polyface mesh.
    void readMesh()
    {
        auto &mesh = add<CDxfPolyline>();
        mesh.m_flags = CDxfPolyline::Polyface;
        constexpr int onPoint = CDxfVertex::OfPolyface | CDxfVertex::OfMesh;
        std::vector<int> face;
        // The parts only go forward, so a code counts just within its own part. A 93 with the
        // value 5 and then 4, 0, 1, 2, 3 in groups of 90 make one face: 4 is its length, and its
        // corners become 1, 2, 3, 4, because a polyface counts its points from 1.
        enum { Head, Points, Faces, Rest } part = Head;
        int corners = 0, numbers = 0; // still to come of this face, and of all of them
        for (const DxfGroup &group : m_record.groups()) {
            if (group.code == 92 && part == Head) {
                part = Points;
            } else if (group.code == 93 && part == Points) {
                part = Faces;
                numbers = group.integer();
            } else if (part == Points && group.code == 10) {
                mesh.m_vertices.push_back({{group.number(), 0, 0}, 0, onPoint});
            } else if (part == Points && (group.code == 20 || group.code == 30) && !mesh.m_vertices.empty()) {
                mesh.m_vertices.back().m_point[group.code / 10 - 1] = group.number();
            } else if (part == Faces && group.code == 90 && numbers-- > 0) {
                if (corners > 0) {
                    face.push_back(group.integer() + 1);
                    if (--corners == 0)
                        addFace(mesh, std::exchange(face, {}));
                } else {
                    corners = group.integer();
                }
            } else if (part == Faces) {
                part = Rest; // edges and their creases
            }
        }
    }

    /// In pieces of up to four corners, whose joints don't show.
    static void addFace(CDxfPolyline &mesh, const std::vector<int> &corners)
    {
        // A fan around the first corner. A negative number hides the edge that starts at that
        // corner: corners 1 to 6 give 1, 2, 3, -4 and -1, 4, 5, 6, so the joint between 4 and 1 is
        // hidden from both sides. With 5 corners the second piece is the triangle -1, 4, 5, 0.
        // Fewer than three corners give nothing.
        for (size_t i = 1; i + 1 < corners.size(); i += 2) {
            const bool isFirst = i == 1, isTriangle = i + 2 == corners.size(), isLast = i + 3 >= corners.size();
            CDxfVertex face{{}, 0, CDxfVertex::OfPolyface};
            face.m_face = {isFirst ? corners[0] : -corners[0], corners[i], corners[i + 1],
                           isTriangle ? 0 : corners[i + 2]};
            if (!isLast)
                face.m_face[3] = -face.m_face[3];
            mesh.m_vertices.push_back(face);
        }
    }

    void readLightPolyline()
    {
        auto &polyline = add<CDxfLWPolyline>();
        polyline.m_flags = integer(70) & ~(CDxfPolyline::Mesh | CDxfPolyline::Polyface);
        polyline.m_vertices.reserve(std::ranges::count(m_record.groups(), 10, &DxfGroup::code));
        // A vertex is complete only when the next 10 or the end of the record comes, so it is
        // gathered here and stored late, the last one behind the loop. Its z starts as the common
        // elevation in 38.
        CDxfVertex vertex{{0, 0, number(38)}};
        bool begun = false;
        for (const DxfGroup &group : m_record.groups()) {
            if (group.code == 10) {
                if (std::exchange(begun, true))
                    polyline.m_vertices.push_back(vertex);
                vertex.m_point.x = group.number();
                // A straight segment may have no 42, so the bulge of the vertex before must not
                // stay.
                vertex.m_bulge = 0;
            } else if (group.code == 20) {
                vertex.m_point.y = group.number();
            } else if (group.code == 30) {
                vertex.m_point.z = group.number();
            } else if (group.code == 42) {
                vertex.m_bulge = group.number();
            }
        }
        polyline.m_vertices.push_back(vertex);
    }

    template <auto pointsOf> void readCurve()
    {
        std::vector<CVector> points = pointsOf(m_record);
        if (points.size() < 2)
            return;
        auto &polyline = add<CDxfPolyline>();
        // Put over the extrusion from the record, so that it doesn't turn the points.
        polyline.m_extrusion = {0, 0, 1};
        // An end that repeats the start is replaced by the Closed flag; asking for more than 3
        // points makes sure that at least 3 remain.
        if (points.size() > 3 && nearlyEqual(points.front(), points.back())) {
            polyline.m_flags = CDxfPolyline::Closed;
            points.pop_back();
        }
        const bool spatial = std::ranges::any_of(points, [](const CVector &point) { return point.z != 0; });
        polyline.m_flags |= spatial ? CDxfPolyline::Spatial : 0;
        for (const CVector &point : points)
            polyline.m_vertices.push_back({point, 0, spatial ? CDxfVertex::OfSpatial : 0});
    }

    void readParagraphs()
    {
        std::string content;
        for (const DxfGroup &group : m_record.groups()) {
            if (group.code == 101) // what follows repeats the codes for another purpose
                break;
            // The pieces are joined as bytes and decoded afterwards in one go, because a character
            // of several bytes may be split between two of them.
            if (group.code == 3 || group.code == 1)
                content += group.value;
        }
        // The record's operator[] gives the last group of a code, which may stand behind the 101;
        // this takes the first.
        const auto first = [this](int code, double otherwise = 0) {
            const auto group = std::ranges::find(m_record.groups(), code, &DxfGroup::code);
            return group == m_record.groups().end() ? otherwise : group->number();
        };
        CDxfText line;
        readAttributes(line);
        line.m_extrusion = {0, 0, 1};
        line.m_height = first(40);
        // Without an angle the direction in 11 and 21 counts: (0, 1) gives 90, and if that is
        // missing too, (1, 0) gives 0.
        line.m_rotation = m_record.has(50) ? number(50) : CMath::RadToDeg(std::atan2(first(21), first(11, 1)));
        // The point is one of nine, counted in rows from the upper left.
        const int attachment = std::clamp(truncated(first(71)), 1, 9) - 1, row = attachment / 3;
        line.m_hAlign = attachment % 3;
        line.m_vAlign = CDxfText::Top - row;

        const QStringList lines = plainLines(text(content));
        const CVector up = transformed(rotation(line.m_rotation), {0, line.m_height * 5 / 3, 0});
        // Row 0 puts the first line at the point, row 1 lifts it by half of the stack, row 2 by
        // all of it. Three lines of height 3 are 5 apart, so in row 1 they stand at +5, 0 and -5.
        const CVector top = CVector(first(10), first(20), first(30)) + up * (double(lines.size() - 1) * row / 2);
        for (qsizetype i = 0; i < lines.size(); ++i) {
            line.m_insertion = line.m_alignment = top - up * double(i);
            line.m_text = lines[i];
            // An empty line keeps its place in the stack but adds no entity.
            if (!line.m_text.isEmpty())
                m_target->append(line);
        }
    }

    /// A triangle may leave its fourth corner out.
    std::array<CVector, 4> corners() const
    {
        return {m_record.point(10), m_record.point(11), m_record.point(12), m_record.point(m_record.has(13) ? 13 : 12)};
    }

    template <class Kind> void readSolid() { add<Kind>().m_corners = corners(); }

    void readFace()
    {
        auto &face = add<CDxfFace>();
        face.m_corners = corners();
        face.m_hiddenEdges = integer(70);
    }

    void readDimension()
    {
        auto &dimension = add<CDxfDimension>();
        dimension.m_blockName = blockName();
        dimension.m_defPoint = m_record.point(10);
        dimension.m_textPoint = m_record.point(11);
        dimension.m_clonePoint = m_record.point(12);
        dimension.m_extLine1Point = m_record.point(13);
        dimension.m_extLine2Point = m_record.point(14);
        dimension.m_angle = number(50);
        dimension.m_aligned = integer(70) == 1;
    }

    void readInsert()
    {
        auto &insert = add<CDxfInsert>();
        insert.m_blockName = blockName();
        insert.m_insertPoint = m_record.point(10);
        // A factor that is absent means 1; read as 0 it would flatten the block.
        insert.m_scale = {m_record.number(41, 1), m_record.number(42, 1), m_record.number(43, 1)};
        insert.m_rotation = number(50);
        insert.m_columns = truncated(m_record.number(70, 1));
        insert.m_rows = truncated(m_record.number(71, 1));
        insert.m_columnSpacing = number(44);
        insert.m_rowSpacing = number(45);
    }

    DxfRecords m_record;
    CDxfFile &m_drawing;
    CDxfPrimitiveArray *m_target = nullptr; // where entities go
    CDxfPolyline *m_polyline = nullptr;     // where vertices go
    double m_elevation = 0;                 // of that polyline
    std::unordered_map<std::string_view, QString> m_names;
};

} // namespace

CadLoadResult CDxfFile::ParseDxf(QByteArrayView bytes)
{
    constexpr int usualEntityBytes = 120;
    // A guess that saves regrowing: 12 million bytes make room for 100,000 more entities, and
    // further ones still fit.
    reserveLarge(m_entities, m_entities.size() + bytes.size() / usualEntityBytes);
    Reader reader({bytes.data(), size_t(bytes.size())}, *this);
    const bool whole = reader.read();
    m_header = reader.header;
    // Runs behind the last record, because an insert may stand before the block it names. It also
    // goes over what the drawing held before.
    ResolveBlockRefs();
    return whole ? CadLoadResult::Read : CadLoadResult::Incomplete;
}
