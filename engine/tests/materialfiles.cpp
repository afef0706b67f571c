/*
 * Checks how material values live in a block that follows a bitmap in the same file: reading them,
 * adding or replacing a colour, carrying unfamiliar values along and refusing damaged data. The
 * fixture keeps small files in a temporary folder, and textureBlock builds a block byte by byte,
 * so reading is tested without the engine's own writer. The last two tests start from ordinary
 * pictures and check the texture files made of them.
 */
#include "engine/materialblock.h"
#include "engine/materials.h"
#include "engine/pictures.h"

#include <QDir>
#include <QFile>
#include <QPainter>
#include <QTemporaryDir>
#include <QtEndian>
#include <gtest/gtest.h>

namespace
{
class MaterialFiles : public testing::Test
{
protected:
    QTemporaryDir folder;
    QString path(const char *name) const { return folder.filePath(QString::fromUtf8(name)); }
    QString write(const char *name, const QByteArray &bytes) const
    {
        QFile file(path(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
        return path(name);
    }
    static QByteArray read(const QString &path)
    {
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return file.readAll();
    }
    static QByteArray sample(QSize size = {5, 3})
    {
        QImage image(size, QImage::Format_RGB32);
        image.fill(QColor(10, 20, 30));
        return bitmapFile(image);
    }
};

// Lays the values end to end in the machine's byte order. The block's numbers are little-endian,
// so the tests count on a little-endian host.
template <class T> QByteArray packed(std::initializer_list<T> values)
{
    QByteArray bytes;
    for (T value : values)
        bytes.append(reinterpret_cast<const char *>(&value), sizeof value);
    return bytes;
}

/// A block with one texture's values, put together by hand.
QByteArray textureBlock()
{
    struct Tag {
        int tagClass, kind;
        QByteArray name, value;
        int number;
    };
    // Names and text are Shift_JIS bytes. Text sits in value and a plain number in number, so the
    // price has an empty value.
    const Tag tags[] = {
        {1, 1, "\x95\x69\x96\xBC", QByteArray("\x96\xD8\x96\xDA\0", 5), 0}, // 品名: 木目
        {1, 2, "\x8B\xE0\x8A\x7A", {}, 1980},                               // 金額
        {2, 4, "\x93\x5C\x95\x74\x95\xFB\x96\x40",                          // 貼付方法
         packed<int>({1, 2, 3, 0, 2, 1}) + packed<double>({450, 900}) + packed<int>({3, 1}) + packed<double>({90}) +
             packed<int>({7}) + packed<double>({0.25}),
         0},
        {2, 4, "\x94\xBD\x8E\xCB\x95\xFB\x96\x40", packed<int>({2}) + '\x33' + packed<float>({1.5f, 40.0f}),
         0}, // 反射方法
        {9, 4, "later", "unknown", 0},
    };
    QByteArray table, data;
    for (const Tag &tag : tags) {
        // An entry takes 64 bytes: six ints, a double and a name padded to 32. Its offset is the
        // length of data so far, so the value may be appended only afterwards; the third entry
        // gets offset 5, behind five bytes of the first and none of the second.
        table += packed<int>({tag.tagClass, tag.kind, 1, int(data.size()), int(tag.value.size()), tag.number}) +
                 packed<double>({0}) + tag.name.leftJustified(32, '\0');
        data += tag.value;
    }
    // The header has 32 bytes, four of letters and seven ints, among them the table size 5 * 64 =
    // 320. The explicit length 4 keeps the zero after the letters.
    return QByteArray("QTB\0", 4) + packed<int>({1, 32, 1, int(table.size()), 1, 5, int(data.size())}) + table + data;
}
} // namespace

TEST_F(MaterialFiles, ATextureFileTellsItsProductMappingAndSurface)
{
    const QString file = write("a.qtb", sample() + textureBlock());
    EXPECT_FALSE(IsColor(file));
    const auto qtb = OpenQTB(file);
    ASSERT_TRUE(qtb);

    QString text;
    EXPECT_EQ(Qmi_QTBGetAttributeData(*qtb, QStringLiteral("品名"), text), 0);
    EXPECT_EQ(text, QStringLiteral("木目"));
    EXPECT_EQ(Qmi_QTBGetAttributeData(*qtb, QStringLiteral("金額"), text), 0);
    EXPECT_EQ(text, QStringLiteral("1980"));
    EXPECT_LT(Qmi_QTBGetAttributeData(*qtb, QStringLiteral("備考"), text), 0);
    EXPECT_TRUE(text.isEmpty());
    // Starts at 5 to show that a failed read sets it to zero; the product name exists, but as
    // text.
    int number = 5;
    EXPECT_LT(Qmi_QTBGetAttributeLong(*qtb, QStringLiteral("品名"), number), 0);
    EXPECT_EQ(number, 0);

    TextureFileMapping mapping;
    ASSERT_EQ(GetTextureData(*qtb, mapping), 0);
    EXPECT_EQ(mapping.target, 2);
    EXPECT_EQ(mapping.fixed, 3);
    EXPECT_EQ(mapping.direction, 2);
    EXPECT_TRUE(mapping.realSize);
    EXPECT_EQ(mapping.height, 900);
    EXPECT_EQ(mapping.reverse, 1);
    EXPECT_EQ(mapping.rotation, 90);
    EXPECT_EQ(mapping.bumpValue, 0.25);

    // The byte 0x33 is 51 and counts as transparency, so the opacity is 1 - 51 / 255 = 0.8.
    const TextureSurface surface = qtb->block().surface().value();
    EXPECT_EQ(surface.opacity, 0.8);
    EXPECT_EQ(surface.refraction, 1.5);
    EXPECT_EQ(surface.mirror, 0.4) << "an older file's percent";

    ColorRecord record;
    // Reading colour data refuses a texture file, while loading it as a colour file gives a white
    // base and the opacity of the surface.
    EXPECT_LT(GetRXCData(*qtb, record, text), 0);
    ASSERT_EQ(Qmi_LoadColorFile(file, record, text), 0);
    EXPECT_EQ(record.opacity, 0.8);
    EXPECT_EQ(record.base, (Color3{1, 1, 1}));
}

TEST_F(MaterialFiles, AColorIsAddedToABitmapAndReplacedThere)
{
    const QByteArray trailer = "something of another program";
    const QString file = write("色.rxc", sample() + trailer);
    ColorRecord record;
    record.base = {0.25, 0.5, 0.75};
    record.opacity = 0.3;
    // Has bits above the lower sixteen, so a flag cut to 16 bits would come back as 1.
    record.mirrorFlag = 0x70001;
    ASSERT_EQ(Qmi_SaveColorFile(file, record, QStringLiteral("濃紺🏠")), 0);

    const QByteArray bytes = read(file), block = bytes.mid(sample().size());
    EXPECT_TRUE(bytes.startsWith(sample()));
    EXPECT_TRUE(bytes.endsWith(trailer));
    EXPECT_TRUE(block.startsWith(QByteArray("QTB\0\1\0\0\0\x20\0\0\0\1\0\0\0\0\1\0\0\1\0\0\0\4\0\0\0", 28)));
    EXPECT_TRUE(
        block.contains(packed<float>({1, 1, 1, 0.25f, 0.5f, 0.75f, 0.2f, 0.2f, 0.2f, 0, 0, 0, 0.3f, 1, 0, 0.3f}) +
                       packed<int>({0x70001})));

    ColorRecord loaded;
    QString name;
    ASSERT_EQ(Qmi_LoadColorFile(file, loaded, name), 0);
    EXPECT_TRUE(loaded == record);
    EXPECT_EQ(name, QStringLiteral("濃紺🏠"));
    // Saving the same again must replace the earlier block, so the file stays the same byte for
    // byte.
    ASSERT_EQ(Qmi_SaveColorFile(file, record, QStringLiteral("濃紺🏠")), 0);
    EXPECT_EQ(read(file), bytes);
    EXPECT_LT(Qmi_SaveColorFile(path("missing.rxc"), record, name), 0);
}

TEST_F(MaterialFiles, MaterialDataKeepWhatTheyDoNotKnow)
{
    ColorRecord record;
    record.emission = {0, 0, 1};
    const QByteArray data = UpdateQtmColorData(record, QStringLiteral("青"), textureBlock());
    EXPECT_TRUE(data.contains("unknown"));
    ASSERT_EQ(SaveQtmFile(path("b.qtm"), record, QStringLiteral("青"), data, write("p.bmp", sample())), 0);
    const auto file = OpenQTB(path("b.qtm"));
    ASSERT_TRUE(file);
    EXPECT_EQ(GetQtmData(*file), data);
    QString text;
    EXPECT_EQ(Qmi_QTBGetAttributeData(*file, QStringLiteral("品名"), text), 0);
    EXPECT_TRUE(UpdateQtmColorData(record, text, "no block").isEmpty());
}

TEST_F(MaterialFiles, DamagedBlocksCountAsAbsent)
{
    EXPECT_FALSE(OpenQTB(write("plain.bmp", sample())));
    EXPECT_FALSE(OpenQTB(write("text.qtb", "BM")));
    const QByteArray block = textureBlock();
    // The block has 32 + 320 + 93 = 445 bytes, so the last cut is at 441 and the whole block is
    // never tried. Steps of 7 also cut through the middle of numbers.
    for (qsizetype length = 0; length < block.size(); length += 7)
        EXPECT_FALSE(OpenQTB(write("cut.qtb", sample() + block.left(length)))) << length;
    // These are the header size, entry count and data size, then the first entry's data offset and
    // value size. The values are negative, large enough to overflow in sums, and simply past the
    // end.
    for (int place : {8, 24, 28, 32 + 12, 32 + 16})
        for (int value : {-1, 0x7fffffff, 100000}) {
            QByteArray broken = block;
            qToLittleEndian(value, broken.data() + place);
            EXPECT_FALSE(OpenQTB(write("broken.qtb", sample() + broken))) << place << ' ' << value;
        }
}

TEST_F(MaterialFiles, AnyPictureBecomesATexture)
{
    QImage photo(300, 100, QImage::Format_RGB32);
    photo.fill(Qt::red);
    ASSERT_TRUE(photo.save(path("photo.jpg")));
    ASSERT_EQ(QXTEXFORGE_CreateTexture(path("photo.jpg"), path("photo.qtb")), 0);
    EXPECT_TRUE(OpenQTB(path("photo.qtb")) && !IsColor(path("photo.qtb")));
    // Both sides go to the nearest power of two: 300 shrinks to 256 and 100 grows to 128.
    EXPECT_EQ(readPicture(path("photo.qtb")).size(), QSize(256, 128));
    EXPECT_LT(QXTEXFORGE_CreateTexture(write("no.jpg", "no picture"), path("no.qtb")), 0);
    EXPECT_FALSE(QFile::exists(path("no.qtb")));
}

TEST_F(MaterialFiles, ClearPartsOfAPictureBecomeHolesAndHalfClearOnesStaySo)
{
    QImage leaf(64, 64, QImage::Format_ARGB32);
    leaf.fill(Qt::transparent);
    QPainter painter(&leaf);
    painter.fillRect(0, 0, 32, 32, Qt::black);
    painter.fillRect(32, 0, 32, 32, QColor(0, 0, 255, 204));
    painter.end();
    ASSERT_TRUE(leaf.save(path("leaf.png")));
    ASSERT_EQ(QXTEXFORGE_CreateTexture(path("leaf.png"), path("leaf.qtb")), 0);
    const QImage made = readPicture(path("leaf.qtb"));
    // Black stands for holes in the file made, so opaque black must become another colour to stay
    // visible, while the clear quarter below it turns black.
    EXPECT_NE(made.pixelColor(10, 10), QColor(Qt::black)) << "is seen";
    EXPECT_EQ(made.pixelColor(40, 10), QColor(0, 0, 255, 204));
    EXPECT_EQ(made.pixelColor(10, 40), QColor(Qt::black));
    // Blue at 204 / 255 = 0.8 over white leaves 0.2 * 255 = 51 in red and green.
    EXPECT_EQ(readTexturePicture(path("leaf.qtb")).pixelColor(40, 10), QColor(51, 51, 255)) << "on white paper";
    TextureFileMapping mapping;
    ASSERT_EQ(GetTextureData(*OpenQTB(path("leaf.qtb")), mapping), 0);
    EXPECT_TRUE(mapping.flags & TextureBlackIsClear);
}
