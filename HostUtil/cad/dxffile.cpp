/*
 * Loads a drawing from disk and answers questions about the whole of it. A load reads the file
 * into memory in one go and hands the bytes to a parser. Inserts and dimensions hold the index of
 * their block, so they have to be linked once the blocks are complete, and again when the order of
 * the blocks changes. Layer names and extents are worked out afresh at each call and stored
 * nowhere.
 */
#include "HostUtil/cad/dxffile.h"

#include "HostUtil/cad/outlines.h"
#include "HostUtil/cad/placed.h"
#include "platform/largememory.h"

#include <QFile>
#include <QFileInfo>
#include <QSet>

using namespace cad;

namespace
{
CadLoadResult load(CDxfFile &drawing, const QString &path, CadLoadResult (CDxfFile::*parse)(QByteArrayView))
{
    QFile file(path);
    // Devices and pipes may never end.
    if (!QFileInfo(path).isFile() || !file.open(QIODevice::ReadOnly))
        return CadLoadResult::CannotOpen;
    const qint64 length = file.size();
    QByteArray bytes;
    reserveLarge(bytes, length);
    bytes.resize(length);
    // A short read, or -1 after an error, ends here, and nothing is parsed.
    return file.read(bytes.data(), length) < length ? CadLoadResult::Incomplete : (drawing.*parse)(bytes);
}
} // namespace

CadLoadResult CDxfFile::LoadDxf(const QString &path) { return load(*this, path, &CDxfFile::ParseDxf); }

CadLoadResult CDxfFile::LoadJwCad(const QString &path) { return load(*this, path, &CDxfFile::ParseJwCad); }

void CDxfFile::ResolveBlockRefs()
{
    QHash<QString, QList<int>> byName;
    for (int block = 0; block < int(m_blocks.size()); ++block)
        byName[m_blocks[block].m_blockName].append(block);

    const auto link = [&byName](CDxfPrimitiveArray &entities, int owner) {
        for (CDxfEntity &entity : entities) {
            auto *reference = as<CDxfBlockReference>(entity);
            if (!reference)
                continue;
            const QList<int> blocks = byName.value(reference->m_blockName);
            // An insert inside the first block of its own name would contain itself, so it takes
            // the second one: with A at 0 and 3, an insert of A within block 0 links to 3. Where
            // there is no such block, the old link stays.
            const bool insertsItsOwner = as<CDxfInsert>(entity) && blocks.value(0, -1) == owner;
            reference->m_block = blocks.value(insertsItsOwner ? 1 : 0, reference->m_block);
        }
    };
    for (int block = 0; block < int(m_blocks.size()); ++block)
        link(m_blocks[block].m_entities, block);
    link(m_entities, -1);
}

QStringList CDxfFile::CollectLayerNames() const
{
    QStringList names;
    QSet<QString> known;
    const auto add = [&](const QString &name) {
        if (!known.contains(name)) {
            known.insert(name);
            names.append(name);
        }
    };
    for (const CDxfBlock &block : m_blocks)
        add(block.m_layer);
    for (const CDxfEntity &entity : m_entities)
        add(common(entity).m_layer);
    return names;
}

CDoubleRect CDxfFile::RecalcExtents() const
{
    // Turned inside out, so that the first point sets both. If nothing is placed, low stays above
    // high and the result is the default rectangle.
    CVector low(HUGE_VAL), high(-HUGE_VAL);
    const auto measure = [&](const PlacedEntity &placed) {
        const auto add = [&](const CVector &own) {
            const CVector point = transformed(placed.matrix, own);
            low = glm::min(low, point);
            high = glm::max(high, point);
        };
        if (const auto *text = as<CDxfText>(placed.entity))
            std::ranges::for_each(textCorners(*text), add);
        else if (const auto *point = as<CDxfPoint>(placed.entity))
            add(point->m_position);
        else
            forEachOutline(placed.entity, [&add](const Outline &line) { std::ranges::for_each(line.points, add); });
    };
    forEachPlaced(*this, measure, EmptyGrid::OneCopy);
    return low.x <= high.x ? CDoubleRect{low, high} : CDoubleRect{};
}
