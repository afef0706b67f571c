#include <gsf/gsf.h>

#include "dialogs/floorplanfile.h"
#include "engine/pictures.h"
#include "platform/codepage.h"
#include "platform/files.h"

#include <QTemporaryDir>
#include <QtEndian>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace
{
void writeFloorPlan(const QString &path, const char *storage, const char *stream, quint32 length,
                    const QByteArray &content)
{
    GsfOutput *file = gsf_output_stdio_new(qPrintable(path), nullptr);
    std::vector<GsfOutput *> nested{GSF_OUTPUT(gsf_outfile_msole_new(file))};
    for (const char *name : {"VudazaVezovu", storage, stream})
        nested.push_back(gsf_outfile_new_child(GSF_OUTFILE(nested.back()), name, name != stream));
    const quint32_le head(length);
    gsf_output_write(nested.back(), 4, reinterpret_cast<const guint8 *>(&head));
    gsf_output_write(nested.back(), content.size(), reinterpret_cast<const guint8 *>(content.data()));
    for (; !nested.empty(); nested.pop_back()) {
        gsf_output_close(nested.back());
        g_object_unref(nested.back());
    }
    g_object_unref(file);
}
} // namespace

TEST(FloorPlanFile, TheCommentEndsAtItsLengthOrAZeroOrTheStreamsEnd)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"plan.qwd"_s);
    const QByteArray text = toCp932(u"平屋"_s);
    const std::tuple<quint32, QByteArray, QString> cases[] = {{4, text + "more", u"平屋"_s},
                                                              {9, text + '\0' + "more", u"平屋"_s},
                                                              {0xFFFFFFFF, text, u"平屋"_s},
                                                              {0, text, {}}};
    for (const auto &[length, content, comment] : cases) {
        writeFloorPlan(path, "FILECOMMENT", "FileComment.1", length, content);
        EXPECT_EQ(ReadDiruvaComment(path), comment) << length;
        EXPECT_TRUE(ReadDiruvaThumbnail(path).isNull());
    }
    replaceFile(path, "no compound file");
    EXPECT_EQ(ReadDiruvaComment(path), QString());
    EXPECT_EQ(ReadDiruvaComment(folder.filePath(u"missing.qwd"_s)), QString());
}

TEST(FloorPlanFile, ItsPictureIsRead)
{
    const QTemporaryDir folder;
    QImage picture(40, 30, QImage::Format_RGB32);
    picture.fill(Qt::green);
    const QByteArray bitmap = bitmapFile(picture);
    writeFloorPlan(folder.filePath(u"間取り.qwd"_s), "THUMBNAIL", "Thumbnail.1", bitmap.size(), bitmap);
    EXPECT_EQ(ReadDiruvaThumbnail(folder.filePath(u"間取り.qwd"_s)), picture);
}
