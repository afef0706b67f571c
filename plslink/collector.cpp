/*
 * Asks the engine about one part and copies the answers into the records that `plslink/records.h`
 * declares. A part is named by its index or looked up by its network id. Layouts take floor and
 * height from the chain of parents above the part. Symbols are byte elements, either made here
 * from outlines or taken from the part, in which case they are cut to a sound length first and
 * then scaled to the part's box.
 */
#include "plslink/collector.h"

#include "engine/files.h"
#include "engine/packed.h"
#include "engine/shapes.h"

using namespace Qt::StringLiterals;

namespace
{

enum SymbolKind { Bounds = 1, Polyline = 2, Line = 3, Arc = 4, Text = 5, Colour = 9, Counted = 11 };

std::optional<qint32> networkId(int part) { return numberIn<qint32>(ReadPartsExtendBlock(part, PartNetworkIdBlock)); }

// Goes up the parents, nearest first, and stops at the first one that tells the floor. That is one
// without a network id, whose work code has the floor as a signed byte in bits 16 to 23, or one
// whose id starts with the hex digit 1. Parents with other ids are passed over. When none tells
// it, the layout keeps its defaults.
void findFloor(int part, CPLSPartsLayout &layout)
{
    for (int above = Qmi_GetParentPartsIndex(part); above > 0; above = Qmi_GetParentPartsIndex(above)) {
        const auto id = networkId(above);
        if (!id) {
            int code = -1, flags = 0;
            Qmi_GetWorkPartsID(above, code, flags);
            layout.Floor = code == -1 ? 0 : qint8(code >> 16);
            return;
        }
        if (quint32(*id) >> 28 == 1) {
            // The id 0x10020004 gives floor 2 and, by bit value 4, the roof; 0x1FFF0000 gives
            // floor -1.
            const int floor = *id >> 16 & 0xFFF;
            layout.Floor = floor == 0xFFF ? -1 : floor;
            layout.IsRoof = *id & 4;
            return;
        }
    }
}

// Adds up the z offsets of the parents only: below parents at 100 and 2800 the result is 2900,
// whatever the part's own z is. Their rotation and scale are not considered.
double CalcPositionZfromGL(int part)
{
    double height = 0;
    Placement placement;
    for (int above = Qmi_GetParentPartsIndex(part); above > 0; above = Qmi_GetParentPartsIndex(above)) {
        Qmi_GetPartsOffset(above, placement);
        height += placement.position.z;
    }
    return height;
}

void findAttributes(int part, CPLSPartsLayout &layout)
{
    const int item = Qmi_GetAttributeIndex(Qmi_GetPartsModelIndex(part));
    if (item < 0)
        return;
    AttributeText text;
    bool counted = false;
    QString maker;
    Qmi_GetAttribute(item, text, counted);
    Qmi_GetMakerAttribute(item, maker);
    layout.CountFlag = counted;
    layout.Attribute = {{u"Name"_s, text.name},
                        {u"ModelNo"_s, text.productNumber},
                        {u"Amount"_s, text.price},
                        {u"Note"_s, text.remarks},
                        {u"Maker"_s, maker}};
}

// Four int32 with the number of points as the third, then x, y and a zero z as doubles for each
// point: four corners take 16 + 4 * 24 = 112 bytes. `soundBytes()` and `scalePoints()` rely on the
// same offsets.
CPLSSymbolObj polyline(const QPolygonF &points)
{
    PackedWriter out;
    for (const int number : {0x0101, 0, int(points.size()), 0})
        out.int32(number);
    for (const QPointF &point : points)
        for (const double coordinate : {point.x(), point.y(), 0.0})
            out.float64(coordinate);
    return {Polyline, out.bytes};
}

/// The bounds, light grey, and the lines.
QList<CPLSSymbolObj> madeSymbol(const Box3 &box, const QList<QPolygonF> &outlines)
{
    PackedWriter bounds;
    for (const double number : {0.0, box.min.x, box.min.y, box.max.x, box.max.y, 0.0, 0.0})
        bounds.float64(number);
    QList<CPLSSymbolObj> elements{{Bounds, bounds.bytes}, {Colour, "\xC0\xC0\xC0\0\0\0\0\0"_ba}};
    // Index 2 is just behind the bounds and the colour, which must stay in front. An outline equal
    // to one already in the list is left out.
    for (const QPolygonF &outline : outlines)
        if (const CPLSSymbolObj line = polyline(outline); !elements.contains(line))
            elements.insert(2, line); // the last one first
    return elements;
}

/// The element's bytes as far as its kind says; empty when it is of no known kind, or shorter than it says.
QByteArray soundBytes(const PlanSymbolElement &element)
{
    const QByteArray &data = element.data;
    // The size of a kind with a variable tail: `head` fixed bytes, then as many items of `each`
    // bytes as the int32 at `offset` says. It is 0 when the data ends before that number or the
    // number is negative. The sum is done in 64 bits, so a huge count cannot wrap round to a small
    // size.
    const auto counted = [&](int head, int offset, int each) -> qint64 {
        const qint64 count = data.size() >= offset + 4 ? qFromLittleEndian<qint32>(data.data() + offset) : -1;
        return count >= 0 ? head + count * each : 0;
    };
    const int kind = element.kind;
    // `Counted` must be asked before the range 6 to 12, which includes it.
    const qint64 size = kind == Bounds            ? 40
                        : kind == Polyline        ? counted(16, 8, 24)
                        : kind == Line            ? 64
                        : kind == Arc             ? 80
                        : kind == Text            ? counted(39, 24, 1)
                        : kind == Counted         ? counted(11, 0, 1)
                        : kind >= 6 && kind <= 12 ? 8
                                                  : 0;
    return size <= data.size() ? data.first(size) : QByteArray();
}

// Multiplies x and y in place and leaves z alone. It does no length checks, so the element must
// have come through `soundBytes()`: a line of 64 bytes has its points at 16 and 40, 24 bytes each.
void scalePoints(CPLSSymbolObj &element, QSizeF factor)
{
    const auto scale = [&](qsizetype offset) {
        char *x = element.data.data() + offset, *y = x + 8;
        qToLittleEndian(qFromLittleEndian<double>(x) * factor.width(), x);
        qToLittleEndian(qFromLittleEndian<double>(y) * factor.height(), y);
    };
    if (element.kind == Polyline) {
        for (qsizetype offset = 16; offset < element.data.size(); offset += 24)
            scale(offset);
    } else if (element.kind == Line || element.kind == Arc) {
        scale(16);
        scale(40);
    } else if (element.kind == Text) {
        scale(0);
    }
}

/// The symbol that the part brought along, fitted to its box; false when that draws nothing.
bool takeOwnSymbol(int part, const Box3 &box, CPLSPartsSymbol &symbol)
{
    // Filled apart from `symbol`, which must stay as it was when nothing is drawn, because the
    // caller then puts a made symbol there.
    CPLSPartsSymbol own = symbol;
    QSizeF factor(1, 1);
    bool draws = false;
    for (const PlanSymbolElement &stored : Qmi_GetSymbolBlockHandleEx2(part)) {
        CPLSSymbolObj element{stored.kind, soundBytes(stored)};
        const qsizetype size = element.data.size();
        if (size == 0)
            continue;
        if (element.kind == Bounds) {
            const auto at = [&](int offset) { return qFromLittleEndian<double>(element.data.constData() + offset); };
            own.SymbolBound = QRectF(QPointF(at(8), at(16)), QPointF(at(24), at(32)));
            // A box 900 wide around a drawing 450 wide gives the factor 2. A drawn size of zero,
            // infinity or NaN gives 1. The factor applies to the elements that follow the bounds;
            // those before them keep their size.
            const auto ratio = [](double whole, double drawn) { return std::isnormal(drawn) ? whole / drawn : 1; };
            factor = {ratio(box.max.x - box.min.x, own.SymbolBound.width()),
                      ratio(box.max.y - box.min.y, own.SymbolBound.height())};
            continue;
        }
        // Colours and the like draw nothing by themselves, nor does a polyline without points (16
        // bytes) or a text without characters (39 bytes).
        draws = draws || element.kind == Line || element.kind == Arc || (element.kind == Polyline && size > 16) ||
                (element.kind == Text && size > 39);
        scalePoints(element, factor);
        own.Symbols.append(element);
    }
    if (draws)
        symbol = own;
    return draws;
}

} // namespace

int CPLSPartsInfoCollector::FindPartsByNWID(int nwid)
{
    int part = Qmi_GetTopPartsIndex();
    // A part without a network id counts as 0 here, so a search for 0 finds the first such part.
    while (part >= 0 && networkId(part).value_or(0) != nwid)
        part = Qmi_GetNextPartsIndex(part);
    return part;
}

CPLSPartsLayout CPLSPartsInfoCollector::CollectPartsLayout(int part, int nwid)
{
    CPLSPartsLayout layout;
    if (nwid != 0 && part >= 0)
        return layout;
    if (nwid != 0)
        part = FindPartsByNWID(nwid);
    layout.info.PartsIdx = part;
    layout.info.PartsNWID = nwid != 0 ? nwid : networkId(part).value_or(0);
    Placement placement;
    // On failure the record still says which part was asked for, and the rest keeps its defaults.
    if (Qmi_GetPartsOffset(part, placement) < 0)
        return layout;

    Box3 box;
    Qmi_GetPartsDefBoundary(part, box);
    layout.Layer = Qmi_GetPartsLayerDispSW(part);
    layout.PartsName = Qmi_GetPartsName(part);
    layout.Position = placement.position;
    layout.Rotate = placement.rotation;
    layout.Scale = placement.scale;
    layout.BoundaryLow = box.min;
    layout.BoundaryHigh = box.max;
    layout.PositionZfromGL = CalcPositionZfromGL(part);
    findFloor(part, layout);
    findAttributes(part, layout);
    return layout;
}

CPLSPartsDefine CPLSPartsInfoCollector::CollectPartsDefine(int part)
{
    CPLSPartsDefine define;
    define.info.PartsIdx = part;
    // Zeros take the place of a block that cannot be had. An empty one would be dropped when the
    // record is written.
    if (Qmi_GetPartsDefInfo(part, define.Data[0]) < 0)
        define.Data[0] = QByteArray(344, '\0');
    for (const quint16 id : {321, 621, 320, 322, 323, 327})
        if (const QByteArray block = ReadPartsExtendBlock(part, id); !block.isEmpty())
            define.Data.insert(id, block);
    return define;
}

CPLSParts3DData CPLSPartsInfoCollector::CollectParts3DData(int part)
{
    CPLSParts3DData data;
    data.info.PartsIdx = part;
    // Whatever a failed save has left in the buffer is thrown away, so failure shows as empty
    // data.
    if (Qmi_SaveFileToMemory(part, data.Data) < 0)
        data.Data.clear();
    return data;
}

std::optional<CPLSPartsSymbol> CPLSPartsInfoCollector::CollectPartsSymbol(int part, int nwid, int mode)
{
    CPLSPartsSymbol symbol;
    symbol.info.PartsIdx = part;
    if (part < 0 && (part = FindPartsByNWID(nwid)) < 0)
        return {};
    Box3 box;
    Qmi_GetPartsDefBoundary(part, box);
    const QPolygonF rectangle{
        {{box.min.x, box.min.y}, {box.max.x, box.min.y}, {box.max.x, box.max.y}, {box.min.x, box.max.y}}};
    // Modes other than outline and boundary try the part's own symbol, and get the plain rectangle
    // when that draws nothing.
    if (mode == SymbolOutline)
        symbol.Symbols = madeSymbol(box, Qmi_GetPartsOutline(part));
    else if (mode == SymbolBoundary || !takeOwnSymbol(part, box, symbol))
        symbol.Symbols = madeSymbol(box, {rectangle});
    return symbol;
}
