/*
 * Builds drawings in memory, saves them to bytes and loads bytes back, so that a test can state
 * its case in a few lines. Data runs from onLayer and drawingOf to asDxf, or from section to
 * fromDxf, and entityAt and isAt then look at the outcome. The save and load helpers check the
 * result code with EXPECT_EQ, so a wrong one fails the test but still hands back what was made.
 */
#pragma once
// Small drawings, and their files as bytes.

#include "HostUtil/cad/dxffile.h"

#include <QBuffer>
#include <QtEndian>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace cad;

inline CDxfPrimitive onLayer(const QString &layer, quint8 color = 0, int group = 1001)
{
    CDxfPrimitive attributes;
    attributes.m_layer = layer;
    attributes.m_color = color;
    attributes.m_group = group;
    return attributes;
}

inline CDxfFile drawingOf(const CDxfPrimitiveArray &entities, const std::vector<CDxfBlock> &blocks = {})
{
    CDxfFile drawing;
    drawing.GetEntities() = entities;
    drawing.GetBlocks() = blocks;
    drawing.ResolveBlockRefs();
    return drawing;
}

inline QByteArray written(const std::function<CadSaveResult(QIODevice &)> &save,
                          CadSaveResult expected = CadSaveResult::Written)
{
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    EXPECT_EQ(save(file), expected);
    return file.data();
}

inline QByteArray asDxf(const CDxfFile &drawing)
{
    return written([&](QIODevice &file) { return drawing.SaveDxf(file); });
}

/// DXF text from lines that are parted by "|".
inline QByteArray lines(QByteArray text) { return text.replace('|', "\r\n") + "\r\n"; }
inline QByteArray section(const QByteArray &name, const QByteArray &content)
{
    // The content must be whole pairs of code and value, or ENDSEC would be taken for the wrong
    // half.
    return lines("0|SECTION|2|" + name + "|" + content + "|0|ENDSEC");
}

inline CDxfFile fromDxf(const QByteArray &file, CadLoadResult expected = CadLoadResult::Read)
{
    CDxfFile drawing;
    EXPECT_EQ(drawing.ParseDxf(file), expected);
    return drawing;
}

template <class Kind> Kind entityAt(const CDxfFile &drawing, int index)
{
    // std::get throws if the entity is of another kind.
    return std::get<Kind>(drawing.GetEntities().value(index));
}

template <class T> T valueAt(const QByteArray &file, qsizetype offset)
{
    // Bytes missing at the end are filled up with spaces, 0x20, so a short file doesn't lead to a
    // read beyond the buffer.
    return qFromLittleEndian<T>(file.mid(offset).leftJustified(sizeof(T)).constData());
}

inline testing::AssertionResult isAt(const CVector &point, const CVector &expected, double within = 1e-6)
{
    if (glm::distance(point, expected) <= within)
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << "it is at " << point.x << ", " << point.y << ", " << point.z;
}
