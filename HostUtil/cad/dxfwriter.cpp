// Writes a drawing as a DXF text file in code page 932, in the plain form that every CAD program reads.

#include "HostUtil/cad/output.h"
#include "HostUtil/cad/styles.h"
#include "platform/codepage.h"

#include <charconv>

using namespace cad;

namespace
{

// Turns a drawing into DXF groups, each a code on one line and its value on the next, and streams
// them to a device. One pass writes the header, the tables, the blocks and the entities in this
// order, so that names are defined before something refers to them. Each entity goes through one
// template that writes its type and layer, then the attributes all kinds share, then the groups of
// its own kind, chosen by overload. Values equal to their default are mostly left out. Names run
// through two caches that last as long as the writer, so a layer or block has the same bytes where
// it is defined and where it is used.
constexpr struct {
    const char *name, *description, *length, *elements;
} lineTypes[] = {
    {"CONTINUOUS", "Solid line", "0.00", ""},
    {"BORDER", "__ __ . __ __ . __ __ . __ __ . __ __ . __ __ .", "0.25", "0.50 -0.25 0.50 -0.25 0.00 -0.25"},
    {"BORDER2", "__.__.__.__.__.__.__.__.__.__.__.__.__.__.__.__", "0.13", "0.25 -0.13 0.25 -0.13 0.00 -0.13"},
    {"BORDERX2", "____  ____  .  ____  ____  .  ____  ____  .  __", "0.50", "1.00 -0.50 1.00 -0.50 0.00 -0.50"},
    {"CENTER", "____ _ ____ _ ____ _ ____ _ ____ _ ____ _ ____ ", "1.00", "1.25 -0.25 0.25 -0.25"},
    {"CENTER2", "___ _ ___ _ ___ _ ___ _ ___ _ ___ _ ___ _ ___ _", "0.63", "0.75 -0.13 0.13 -0.13"},
    {"CENTERX2", "________  __  ________  __  ________  __  _____", "2.00", "2.50 -0.50 0.50 -0.50"},
    {"DASHDOT", "__ . __ . __ . __ . __ . __ . __ . __ . __ . __", "0.00", "0.50 -0.25 0.00 -0.25"},
    {"DASHDOT2", "_._._._._._._._._._._._._._._._._._._._._._._._", "0.00", "0.25 -0.13 0.00 -0.13"},
    {"DASHDOTX2", "____  .  ____  .  ____  .  ____  .  ____  .  __", "0.00", "1.00 -0.50 0.00 -0.50"},
    {"DASHED", "__ __ __ __ __ __ __ __ __ __ __ __ __ __ __ __", "0.25", "0.50 -0.25"},
    {"DASHED2", "_ _ _ _ _ _ _ _ _ _ _ _ _ _ _ _ _ _ _ _ _ _ _ _", "0.13", "0.25 -0.13"},
    {"DASHEDX2", "____  ____  ____  ____  ____  ____  ____  ____ ", "0.50", "1.00 -0.50"},
    {"DIVIDE", "____ . . ____ . . ____ . . ____ . . ____ . . __", "-0.25", "0.50 -0.25 0.00 -0.25 0.00 -0.25"},
    {"DIVIDE2", "__..__..__..__..__..__..__..__..__..__..__..__.", "-0.13", "0.25 -0.13 0.00 -0.13 0.00 -0.13"},
    {"DIVIDEX2", "________  .  .  ________  .  .  ________  .  . ", "-0.50", "1.00 -0.50 0.00 -0.50 0.00 -0.50"},
    {"DOT", ". . . . . . . . . . . . . . . . . . . . . . . .", "-0.25", "0.00 -0.25"},
    {"DOT2", "...............................................", "-0.13", "0.00 -0.13"},
    {"DOTX2", ".  .  .  .  .  .  .  .  .  .  .  .  .  .  .  . ", "-0.50", "0.00 -0.50"},
    {"HIDDEN", "__ __ __ __ __ __ __ __ __ __ __ __ __ __ __ __", "0.13", "0.25 -0.13"},
    {"HIDDEN2", "_ _ _ _ _ _ _ _ _ _ _ _ _ _ _ _ _ _ _ _ _ _ _ _", "0.06", "0.13 -0.06"},
    {"HIDDENX2", "____ ____ ____ ____ ____ ____ ____ ____ ____ __", "0.25", "0.50 -0.25"},
    {"PHANTOM", "______  __  __  ______  __  __  ______  __  __ ", "1.00", "1.25 -0.25 0.25 -0.25 0.25 -0.25"},
    {"PHANTOM2", "___ _ _ ___ _ _ ___ _ _ ___ _ _ ___ _ _ ___ _ _", "0.50", "0.63 -0.13 0.13 -0.13 0.13 -0.13"},
    {"PHANTOMX2", "____________    ____    ____    ____________   ", "2.00", "2.50 -0.50 0.50 -0.50 0.50 -0.50"},
};

/// Other programs refuse a file that uses a line type without defining it.
QByteArray definedLineType(const QString &name)
{
    // BYBLOCK passes although the table lacks it, for it refers to the insert and not to a
    // pattern. Case is ignored, so "dashed" stays as it is spelt. Any other name goes by way of a
    // pen style to the name that stands for that style.
    const bool defined = name == u"BYBLOCK" || std::ranges::any_of(lineTypes, [&](const auto &type) {
                             return name.compare(QLatin1String(type.name), Qt::CaseInsensitive) == 0;
                         });
    return (defined ? name : DxfLineTypeName(LineTypeToPenStyle(name))).toLatin1();
}

/// Characters that the code page lacks stand as "\U+00E9"; a line break would end the value.
QByteArray encoded(const QString &text)
{
    // The whole text is converted at once, and gone through again character by character when a
    // question mark turns up. That mark may be the text's own or stand for a lacking character,
    // and the second pass tells them apart: a real "?" is kept, the others become escapes.
    QByteArray bytes = toCp932(text);
    if (bytes.contains('?')) {
        bytes.clear();
        for (const QChar character : text) {
            const QByteArray one = toCp932(QString(character));
            const bool lacking = !one.isEmpty() && one.front() == '?' && character != u'?';
            bytes += lacking ? QString::asprintf("\\U+%04X", character.unicode()).toLatin1() : one;
        }
    }
    // Works on bytes after the conversion. The second byte of a double-byte character in this code
    // page is 0x40 or more, so no half of a character is taken for a line break. A CR LF pair
    // becomes two spaces.
    std::ranges::replace_if(bytes, [](char byte) { return byte == '\r' || byte == '\n'; }, ' ');
    return bytes;
}

bool isAscii(const QString &text)
{
    return std::ranges::all_of(text, [](QChar character) { return character.unicode() < 128; });
}

// Checks the names that all kinds have, and a text or block name where the kind has such a member;
// this is settled at compile time, so a new kind needs no overload here. A new string member under
// another name would go unnoticed until it is added.
template <class Kind> bool isAscii(const Kind &entity)
{
    bool ascii = isAscii(entity.m_layer) && isAscii(entity.m_lineType);
    if constexpr (requires { entity.m_text; })
        ascii = ascii && isAscii(entity.m_text);
    if constexpr (requires { entity.m_blockName; })
        ascii = ascii && isAscii(entity.m_blockName);
    return ascii;
}

/// Other programs take the texts for Western ones unless the file names its code page.
bool needsCodePage(const CDxfFile &drawing)
{
    // The code page stands in the header, ahead of all texts, so the entire drawing is searched
    // before the first entity is written. Entities inside blocks count as well as those outside.
    const auto allAscii = [](const CDxfPrimitiveArray &entities) {
        return std::ranges::all_of(entities, [](const CDxfEntity &entity) {
            return std::visit([](const auto &kind) { return isAscii(kind); }, entity);
        });
    };
    const auto isAsciiBlock = [&](const CDxfBlock &block) { return isAscii(block) && allAscii(block.m_entities); };
    return !allAscii(drawing.GetEntities()) || !std::ranges::all_of(drawing.GetBlocks(), isAsciiBlock);
}

// Room for the longest finite double in fixed form: a sign, 309 digits, the point and 6 decimals
// make 317.
constexpr int longestNumber = 320;

/// As "%.6f", several times faster.
char *putSixDecimals(char *at, double value)
{
    // The short way works in whole millionths and covers magnitudes below 1e8. For larger ones,
    // and for NaN, `rounded` is 0, so the comparison below fails and they take the slow way, which
    // writes NaN and infinity as 0.
    const double millionths = std::abs(value) * 1e6;
    const quint64 rounded = millionths < 1e14 ? quint64(millionths + 0.5) : 0;
    // Close to a half, the error of the product could decide the rounding.
    if (!(std::abs(millionths - double(rounded)) < 0.48))
        return std::to_chars(at, at + longestNumber, std::isfinite(value) ? value : 0, std::chars_format::fixed, 6).ptr;
    // Taken from the sign bit and not from a comparison with 0, so that -0.0 and tiny negative
    // values give "-0.000000", as printf does.
    if (std::signbit(value))
        *at++ = '-';
    at = std::to_chars(at, at + 20, rounded / 1'000'000).ptr;
    // Adding 1'000'000 makes the fraction seven digits long in all cases. For 2.05, `rounded` is
    // 2050000: "2" is written, then "1050000", whose first digit becomes the point, which gives
    // "2.050000".
    char *end = std::to_chars(at, at + 7, 1'000'000 + unsigned(rounded % 1'000'000)).ptr;
    *at = '.'; // in the place of the 1 that kept the leading zeros
    return end;
}

class Writer
{
public:
    explicit Writer(QIODevice &file) : m_out(file) {}

    // The sections depend on this order: layers name a line type from the table before them, and
    // inserts and dimensions name blocks. The result comes from `finish`, after EOF has been
    // written.
    CadSaveResult write(const CDxfFile &drawing)
    {
        section("HEADER", [&] {
            if (needsCodePage(drawing))
                words({{9, "$DWGCODEPAGE"}, {3, "ANSI_932"}});
            writeHeader(drawing.RecalcExtents(), drawing.GetLimits());
        });
        section("TABLES", [&] {
            writeLineTypes();
            writeLayers(drawing.CollectLayerNames());
            writeTextStyle();
        });
        section("BLOCKS", [&] {
            for (const CDxfBlock &block : drawing.GetBlocks())
                writeEntity(block);
        });
        section("ENTITIES", [&] { writeEntities(drawing.GetEntities()); });
        word(0, "EOF");
        return m_out.finish();
    }

private:
    // Also tells `name` which cache and which conversion to use.
    static constexpr int LineTypeCode = 6;

    static char *endLine(char *at) { return std::copy_n("\r\n", 2, at); }
    // Right-aligns the code in three columns: 5 gives "  5", 40 gives " 40", 210 gives "210".
    // Codes must lie between 0 and 999. With the line end this makes the 5 bytes that callers
    // reserve.
    static char *putCode(char *at, int code)
    {
        *at++ = code >= 100 ? char('0' + code / 100) : ' ';
        *at++ = code >= 10 ? char('0' + code / 10 % 10) : ' ';
        *at++ = char('0' + code % 10);
        return endLine(at);
    }

    // The value goes out byte for byte, so it must be encoded already and free of line breaks;
    // text from the drawing comes here through `name` or `encoded`.
    void word(int code, QByteArrayView value)
    {
        m_out.advance(putCode(m_out.room(5), code));
        m_out.bytes(value);
        m_out.advance(endLine(m_out.room(2)));
    }
    void words(std::initializer_list<std::pair<int, const char *>> groups)
    {
        for (const auto &[code, value] : groups)
            word(code, value);
    }
    void name(int code, const QString &value)
    {
        // Each distinct name is converted once, however many entities use it. Two caches are
        // needed because the same string can be a layer and a line type: as a layer it is kept, as
        // an unknown line type it is replaced by a defined one.
        QHash<QString, QByteArray> &names = code == LineTypeCode ? m_lineTypes : m_names;
        auto known = names.constFind(value);
        if (known == names.constEnd())
            known = names.insert(value, code == LineTypeCode ? definedLineType(value) : encoded(value));
        word(code, *known);
    }
    // Pads on the left to `width`, and never cuts a longer number. The digits start behind 12
    // spaces, and the value begins `width` characters before their end or at the first digit,
    // whichever comes first. So 7 with width 6 gets five spaces, 1234567 gets none, and width 0
    // means no padding.
    void integer(int code, int value, int width = 6)
    {
        char field[24] = "            ";
        char *digits = field + 12, *end = std::to_chars(digits, std::end(field), value).ptr;
        word(code, {std::min(digits, end - width), end});
    }
    void number(int code, double value)
    {
        // The 7 bytes beyond the number are the code with its line end, 5, and the line end after
        // the value, 2.
        m_out.advance(endLine(putSixDecimals(putCode(m_out.room(longestNumber + 7), code), value)));
    }
    // The codes of the axes lie 10 apart: 11 stands for 11, 21, 31 and 210 for 210, 220, 230. With
    // two axes the Z group is left out.
    void point(int xCode, const CVector &value, int axes = 3)
    {
        for (int axis = 0; axis < axes; ++axis)
            number(xCode + 10 * axis, value[axis]);
    }
    void integerUnlessZero(int code, int value, int width = 6)
    {
        if (value != 0)
            integer(code, value, width);
    }
    // `usual` must be what a reader assumes when the group is missing, or the value changes on the
    // way. Differences up to the epsilon are dropped.
    void numberUnless(int code, double value, double usual)
    {
        if (std::abs(value - usual) > CMath::EPSILON)
            number(code, value);
    }

    template <class Content> void section(const char *title, Content content)
    {
        words({{0, "SECTION"}, {2, title}});
        content();
        word(0, "ENDSEC");
    }
    // `entries` must match the number of records that follow, and the caller has to close the
    // table with ENDTAB.
    void beginTable(const char *title, qsizetype entries)
    {
        words({{0, "TABLE"}, {2, title}});
        integer(70, int(entries));
    }

    void writeHeader(const CDoubleRect &extents, const CDoubleRect &limits)
    {
        words({{9, "$INSBASE"}, {10, "0.0"}, {20, "0.0"}, {30, "0.0"}});
        word(9, "$EXTMIN");
        point(10, extents.GetMin());
        word(9, "$EXTMAX");
        point(10, extents.GetMax());
        word(9, "$LIMMIN");
        point(10, limits.GetMin(), 2);
        word(9, "$LIMMAX");
        point(10, limits.GetMax(), 2);
        word(9, "$LTSCALE");
        // Scales the dash patterns with the size of the drawing: limits of 400 by 300 have a
        // diagonal of 500, which gives 12.5.
        number(40, std::hypot(limits.GetSize().x, limits.GetSize().y) / 40);
    }

    void writeLineTypes()
    {
        beginTable("LTYPE", std::size(lineTypes));
        for (const auto &type : lineTypes) {
            QByteArrayList elements = QByteArray(type.elements).split(' ');
            // Splitting an empty string yields one empty piece. Without this, CONTINUOUS would
            // announce one element and write an empty value for it instead of announcing 0.
            elements.removeAll(QByteArray());
            words({{0, "LTYPE"}, {2, type.name}, {70, "    64"}, {3, type.description}, {72, "    65"}});
            integer(73, int(elements.size()));
            word(40, type.length);
            for (const QByteArray &element : elements)
                word(49, element);
        }
        word(0, "ENDTAB");
    }

    // All layers get the same colour and a solid line, so an entity without a colour or line type
    // of its own takes these.
    void writeLayers(const QStringList &layers)
    {
        beginTable("LAYER", layers.size());
        for (const QString &layer : layers) {
            word(0, "LAYER");
            name(2, layer);
            words({{70, "     0"}, {62, "     7"}, {6, "CONTINUOUS"}});
        }
        word(0, "ENDTAB");
    }

    // The one style of the file. Texts are written without a style group, which in DXF means
    // STANDARD.
    void writeTextStyle()
    {
        beginTable("STYLE", 1);
        words({{0, "STYLE"},
               {2, "STANDARD"},
               {70, "     0"},
               {40, "0.0"},
               {41, "1.0"},
               {50, "0.0"},
               {71, "     0"},
               {42, "0.2"},
               {3, "txt.shx"},
               {4, "bigfont.shx"},
               {0, "ENDTAB"}});
    }

    void writeEntities(const CDxfPrimitiveArray &entities)
    {
        // The visitor hands over the concrete kind. A CDxfLWPolyline inherits its name and groups
        // from CDxfPolyline and so comes out as POLYLINE; a CDxfTrace has a name of its own but
        // the groups of a solid.
        for (const CDxfEntity &entity : entities)
            std::visit([this](const auto &kind) { writeEntity(kind); }, entity);
    }

    // Needs a static `name` and a fitting `writeGroups` for the kind; a new kind in the variant
    // does not compile without them. Blocks come through here too, though they are not in the
    // variant.
    template <class Kind> void writeEntity(const Kind &entity)
    {
        writeType(Kind::name, entity.m_layer);
        writeAttributes(entity);
        writeGroups(entity);
    }

    void writeType(const char *type, const QString &layer)
    {
        word(0, type);
        if (!layer.isEmpty())
            name(8, layer);
    }

    void writeAttributes(const CDxfPrimitive &entity)
    {
        // A negative handle means none; 0 is written.
        if (entity.m_handle >= 0)
            integer(5, entity.m_handle, 0);
        if (entity.m_lineType != u"BYLAYER")
            name(LineTypeCode, entity.m_lineType);
        if (entity.m_lineTypeScale != 1)
            number(48, entity.m_lineTypeScale);
        // Colour 0 has two meanings. With `m_colorByBlock` it is written, as 62 with 0 is BYBLOCK
        // in DXF; without it the group is left out, which means the colour of the layer.
        if (entity.m_color != 0 || entity.m_colorByBlock)
            integer(62, entity.m_color, 0);
        integerUnlessZero(67, entity.m_space, 0);
        if (!nearlyEqual(entity.m_extrusion, {0, 0, 1}))
            point(210, entity.m_extrusion);
        numberUnless(39, entity.m_thickness, 0);
    }

    void writeGroups(const CDxfLine &line)
    {
        point(10, line.m_start);
        point(11, line.m_end);
    }

    void writeGroups(const CDxfPoint &entity) { point(10, entity.m_position); }

    void writeGroups(const CDxfCircle &circle)
    {
        point(10, circle.m_center);
        number(40, circle.m_radius);
    }

    void writeGroups(const CDxfArc &arc)
    {
        point(10, arc.m_center);
        number(40, arc.m_radius);
        number(50, arc.m_startAngle);
        number(51, arc.m_endAngle);
    }

    void writeGroups(const CDxfText &text)
    {
        point(10, text.m_insertion);
        // A text at the left of its baseline is placed by the insertion point alone; other
        // alignments need the second point.
        if (text.m_hAlign > 0 || text.m_vAlign > 0)
            point(11, text.m_alignment);
        number(40, text.m_height);
        word(1, encoded(text.m_text));
        numberUnless(50, text.m_rotation, 0);
        integerUnlessZero(72, text.m_hAlign);
        integerUnlessZero(73, text.m_vAlign);
    }

    void writeGroups(const CDxfPolyline &polyline)
    {
        // The point is a dummy, since the real ones are in the vertices. Group 66 announces that
        // vertices follow, up to SEQEND, which is therefore written even when there are none.
        words({{10, "0.0"}, {20, "0.0"}, {30, "0.0"}, {66, "     1"}});
        integerUnlessZero(70, polyline.m_flags);
        integerUnlessZero(71, polyline.m_meshRows);
        integerUnlessZero(72, polyline.m_meshColumns);
        for (const CDxfVertex &vertex : polyline.m_vertices) {
            // Vertices are records of their own in DXF, so each repeats the layer of its polyline.
            writeType("VERTEX", polyline.m_layer);
            point(10, vertex.m_point);
            numberUnless(42, vertex.m_bulge, 0);
            integerUnlessZero(70, vertex.m_flags);
            // Groups 71 to 74 hold the corners of a polyface face. Unused corners are 0 and left
            // out: a triangle writes three groups, an ordinary vertex none. Negative numbers,
            // which mark hidden edges, are kept.
            for (int corner = 0; corner < 4; ++corner)
                integerUnlessZero(71 + corner, vertex.m_face[corner]);
        }
        word(0, "SEQEND");
    }

    // The corner sets the last digit of the code and the axis the tens, so corner 2 has the codes
    // 12, 22 and 32. The corners keep their stored order, which differs between solids and faces.
    void writeCorners(const std::array<CVector, 4> &corners)
    {
        for (int corner = 0; corner < 4; ++corner)
            point(10 + corner, corners[corner]);
    }

    void writeGroups(const CDxfSolid &solid) { writeCorners(solid.m_corners); }

    void writeGroups(const CDxfFace &face)
    {
        writeCorners(face.m_corners);
        integerUnlessZero(70, face.m_hiddenEdges);
    }

    void writeGroups(const CDxfDimension &dimension)
    {
        name(2, dimension.m_blockName);
        point(10, dimension.m_defPoint);
        point(11, dimension.m_textPoint);
        if (!nearlyEqual(dimension.m_clonePoint, CVector(0)))
            point(12, dimension.m_clonePoint);
        point(13, dimension.m_extLine1Point);
        point(14, dimension.m_extLine2Point);
        number(50, dimension.m_angle);
        // Written as 1 for an aligned dimension; a missing group stands for a rotated one, whose
        // direction is the angle above.
        integerUnlessZero(70, dimension.m_aligned);
    }

    void writeGroups(const CDxfInsert &insert)
    {
        name(2, insert.m_blockName);
        point(10, insert.m_insertPoint);
        for (int axis = 0; axis < 3; ++axis)
            numberUnless(41 + axis, insert.m_scale[axis], 1);
        numberUnless(50, insert.m_rotation, 0);
        // A count of 1 is the default, and the spacing goes with its count: 3 columns 50 apart in
        // a single row give 70 with 3 and 44 with 50, but neither 71 nor 45.
        if (insert.m_columns > 1)
            integer(70, insert.m_columns);
        if (insert.m_rows > 1)
            integer(71, insert.m_rows);
        if (insert.m_columns > 1)
            number(44, insert.m_columnSpacing);
        if (insert.m_rows > 1)
            number(45, insert.m_rowSpacing);
    }

    // The entities stand between the head of the block and ENDBLK. This calls back into
    // `writeEntities`, but goes no deeper, as a block cannot be an entity of another; nesting is
    // done by inserts, which hold a name.
    void writeGroups(const CDxfBlock &block)
    {
        name(2, block.m_blockName);
        integer(70, block.m_blockFlags);
        point(10, block.m_basePoint);
        name(3, block.m_blockName);
        writeEntities(block.m_entities);
        word(0, "ENDBLK");
    }

    Output m_out;
    QHash<QString, QByteArray> m_names, m_lineTypes; // of layers and blocks, and of line types, as they are written
};

} // namespace

// A fresh writer for each call, so the name caches start empty and nothing carries over between
// files.
CadSaveResult CDxfFile::SaveDxf(QIODevice &file) const { return Writer(file).write(*this); }
