/*
 * Sends a drawing with a placed insert, a block and derived entity types through QDataStream and
 * back, and compares the two as DXF text.
 */
#include "HostUtil/cad/tests/drawings.h"

#include <QDataStream>

TEST(CadStreams, ADrawingComesBackWithItsLinksAndACutStreamChangesNothing)
{
    CDxfBlock door{onLayer(u"建具"_s), u"扉"_s, {1, 2, 0}};
    door.m_entities = {CDxfArc{onLayer(u"建具"_s, 3), {0, 0, 0}, 800, 0, 90}};
    CDxfInsert insert{{onLayer(u"建具"_s), u"扉"_s}, {5000, 0, 0}, {2, 2, 1}, 30, 2, 1, 900};
    insert.m_matrix = std::make_shared<const CMatrix>(translation({0, 7000, 0}));
    const CDxfFile drawing =
        drawingOf({insert, CDxfText{{}, {1, 2, 0}, {3, 4, 0}, 200, 15, 1, 2, u"居間"_s},
                   CDxfLWPolyline{{{}, CDxfPolyline::Closed, 0, 0, {{{0, 0, 0}, 0.5}, {{10, 0, 0}}}}},
                   CDxfTrace{{{}, {CVector(1), CVector(2), CVector(3), CVector(4)}}}},
                  {door});
    QByteArray bytes;
    QDataStream out(&bytes, QIODevice::WriteOnly);
    out << drawing;

    CDxfFile copy;
    QDataStream whole(bytes), cut(bytes.chopped(9));
    whole >> copy;
    // The cut stream is read into the copy that is already complete. A reader that filled it in
    // piece by piece would leave it half overwritten, and the comparison below would fail.
    cut >> copy;
    EXPECT_EQ(whole.status(), QDataStream::Ok);
    EXPECT_NE(cut.status(), QDataStream::Ok);
    EXPECT_EQ(asDxf(copy), asDxf(drawing)); // the extents in its header tell of the placement and the linked block
}
