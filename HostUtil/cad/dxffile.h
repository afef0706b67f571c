#pragma once
// A CAD drawing: entities and blocks, read from DXF and jw_cad files, painted, and written in three formats.
// A drawing is a value and shares nothing with others, so each thread may have its own.

#include "HostUtil/cad/entities.h"

#include <QHash>
#include <QStringList>
#include <map>

class QDataStream;
class QIODevice;
class QPainter;

enum class CadLoadResult { CannotOpen = 0, Incomplete = 1, Read = 2 };
enum class CadSaveResult {
    Written,
    Shortened, // a sound file that lacks something: texts beyond the room of jw_cad, absurdly many copies of blocks
    Failed
};

class CDxfFile
{
public:
    CDxfPrimitiveArray &GetEntities() { return m_entities; }
    const CDxfPrimitiveArray &GetEntities() const { return m_entities; }
    std::vector<CDxfBlock> &GetBlocks() { return m_blocks; }
    const std::vector<CDxfBlock> &GetBlocks() const { return m_blocks; }
    /// Links inserts and dimensions to the first block of their name. The readers do it by themselves.
    void ResolveBlockRefs();
    /// Of blocks and top-level entities, in the order of their first use.
    QStringList CollectLayerNames() const;

    /// Places the whole drawing, for extents, painting and the binary file.
    const CMatrix &GetMatrix() const { return m_matrix; }
    void SetMatrix(const CMatrix &matrix) { m_matrix = matrix; }
    /// Of the paper.
    const CDoubleRect &GetLimits() const { return m_limits; }
    void SetLimits(const CDoubleRect &limits) { m_limits = limits; }
    /// The box around all that is painted.
    CDoubleRect RecalcExtents() const;

    /// The readers add to what the drawing holds. DXF may be text or binary; of a file that is cut off,
    /// what stands before the cut is kept. A damaged jw_cad file adds nothing.
    CadLoadResult LoadDxf(const QString &path);
    CadLoadResult LoadJwCad(const QString &path);
    CadLoadResult ParseDxf(QByteArrayView bytes);
    CadLoadResult ParseJwCad(QByteArrayView bytes);

    /// What the last DXF file told beside its entities.
    struct DxfHeader {
        bool hasSections = false;           // without any it was no drawing
        int version = 0;                    // 1015 for "AC1015"
        int units = 0;                      // $INSUNITS: 0 none, 1 inch, 2 foot, 4 mm, 5 cm, 6 m, …
        QHash<QString, quint8> layerColors; // by the name in capitals
        std::map<QString, int> passedOver;  // how many entities of kinds that aren't read, by the kind
    };
    const DxfHeader &GetDxfHeader() const { return m_header; }

    /// The writers append to an open file; a `ReplacedFile` gives them one to replace another.
    CadSaveResult SaveDxf(QIODevice &file) const;
    /// Top-level lines, polylines and texts by their m_group, at (point + origin) / scale.
    CadSaveResult SaveJwCad(QIODevice &file) const;
    CadSaveResult SaveBinary(QIODevice &file, const QString &name, quint8 flag, double value) const;
    void SetJwScale(double scale) { m_jwScale = scale; }
    void SetJwOrigin(const CVector &origin) { m_jwOrigin = origin; }
    /// With this scale a drawing comes back from a jw_cad file in its own size: 1 : 100 on A4.
    static constexpr double jwPaperScale = 297.0 / 518 * 100;

    /// Matrix, blocks and entities with all their values, for this library alone. Reading replaces them; from a
    /// damaged stream, whose status tells so, it changes nothing.
    friend QDataStream &operator<<(QDataStream &out, const CDxfFile &drawing);
    friend QDataStream &operator>>(QDataStream &in, CDxfFile &drawing);

    /// Y runs up in a drawing: the painter's transform or the drawing's matrix must turn it over.
    void Draw(QPainter &painter) const;

private:
    CDxfPrimitiveArray m_entities;
    std::vector<CDxfBlock> m_blocks;
    CMatrix m_matrix{1};
    CDoubleRect m_limits;
    DxfHeader m_header;
    double m_jwScale = jwPaperScale;
    CVector m_jwOrigin{0};
};
