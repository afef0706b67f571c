/*
 * Checks that pictures come out upright, in the right colours and within the size asked for, that
 * broken files are survived, and that kinds of files are told by their endings. The photographs
 * show the same four coloured fields in six formats, so one set of expectations serves them all.
 * Their paths are relative: the tests have to run in the folder that holds `formats`.
 */
#include "formats/filekinds.h"
#include "formats/picturefile.h"
#include "platform/filecontent.h"

#include <QBuffer>
#include <QtEndian>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace
{
const QStringList Formats{u"jpg"_s, u"png"_s, u"tif"_s, u"webp"_s, u"heic"_s, u"avif"_s};

/// Taken with the camera on its side. Its corners, from the left above: blue, red, orange, green.
QByteArray photo(const QString &format) { return contentOf(u"formats/tests/phone/turned."_s + format); }

// The largest difference of the three colours counts, and less than 12 passes, which leaves room
// for lossy formats. Cover is not compared.
testing::AssertionResult near(const QImage &picture, QPoint at, const QColor &colour)
{
    const QColor found = picture.pixelColor(at);
    const int apart = std::max({std::abs(found.red() - colour.red()), std::abs(found.green() - colour.green()),
                                std::abs(found.blue() - colour.blue())});
    return apart < 12 ? testing::AssertionSuccess()
                      : testing::AssertionFailure() << found.name().toStdString() << " at " << at.x() << ' ' << at.y();
}

void replace(QByteArray &bytes, const QByteArray &from, const QByteArray &to)
{
    // Found exactly once, or the test would change some other place or none. A failure here leaves
    // only this function, and the caller goes on.
    ASSERT_EQ(bytes.count(from), 1);
    bytes.replace(from, to);
}
} // namespace

TEST(Pictures, PhotographsStandUprightInTheirColours)
{
    for (const QString &format : Formats) {
        SCOPED_TRACE(qPrintable(format));
        const QImage picture = decodePicture(photo(format));
        ASSERT_EQ(picture.size(), QSize(48, 64));
        // The four points are the middles of the quarters of 48 by 64, far from the borders where
        // lossy formats blur.
        EXPECT_TRUE(near(picture, {12, 16}, Qt::blue));
        EXPECT_TRUE(near(picture, {36, 16}, Qt::red));
        EXPECT_TRUE(near(picture, {36, 48}, Qt::green));
        // That file holds the colours of a wide screen.
        EXPECT_TRUE(near(picture, {12, 48}, format == u"heic" ? QColor(213, 96, 33) : QColor(200, 100, 50)));

        const QString path = u"formats/tests/phone/turned."_s + format;
        // Height decides here: 64 to 32 halves both sides, so the width is 24 and not 30. The
        // larger box below must not enlarge anything.
        EXPECT_EQ(readPicture(path, {30, 32}).size(), QSize(24, 32));
        EXPECT_EQ(readPicture(path, {300, 300}).size(), QSize(48, 64));
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        EXPECT_EQ(pictureFacts(file).size, QSize(48, 64));
    }
}

/// Qt knows the ways of holding a camera from JPEG files.
TEST(Pictures, AllWaysOfHoldingTheCameraCount)
{
    for (char way = 1; way <= 8; ++way) {
        const auto held = [way](const QString &format) {
            QByteArray file = photo(format);
            // The lengths are given because the bytes contain zeros, at which a plain string would
            // end. The last byte is 6 in the photographs and is replaced by the way under test.
            replace(file, QByteArray("\x01\x12\x00\x03\x00\x00\x00\x01\x00\x06", 10),
                    QByteArray("\x01\x12\x00\x03\x00\x00\x00\x01\x00", 9) + way);
            return decodePicture(file);
        };
        const QImage known = held(u"jpg"_s);
        for (const QString &format : {u"png"_s, u"webp"_s}) {
            const QImage picture = held(format);
            ASSERT_EQ(picture.size(), known.size());
            // With four different colours, three corners are enough to tell the eight ways apart.
            for (const QPoint at : {QPoint(10, 10), QPoint(known.width() - 10, 10), QPoint(10, known.height() - 10)})
                EXPECT_TRUE(near(picture, at, known.pixelColor(at))) << int(way) << qPrintable(format);
        }
    }
}

/// One that would take 400 MB is read line by line, another than a PNG file as a whole.
TEST(Pictures, LargeOnesAreReadSmaller)
{
    // Four bytes a pixel make 400,000,000, well over what counts as large in the reader. With one
    // byte a pixel the test itself gets along with a quarter of that.
    QImage large(10'000, 10'000, QImage::Format_Indexed8);
    large.setColorTable({qRgb(200, 0, 0), qRgb(0, 0, 200), qRgba(0, 200, 0, 0)});
    large.fill(0);
    for (int y = 0; y < large.height(); ++y) {
        // Above, red on the left and blue on the right; below, red and blue columns in turn on the
        // left and fully clear pixels on the right.
        std::fill_n(large.scanLine(y) + 5000, 5000, uchar(y < 5000 ? 1 : 2));
        if (y >= 5000) // thinner than a pixel of the small one
            for (int x = 0; x < 5000; x += 2)
                large.scanLine(y)[x] = 1;
    }
    for (const char *format : {"png", "bmp"}) {
        QByteArray file;
        QBuffer buffer(&file);
        ASSERT_TRUE(large.save(&buffer, format));
        // 10000 by 301 is no whole number, about 33.2, so neighbours in the small picture share
        // pixels of the large one.
        const QImage small = decodePicture(file, {301, 400});
        ASSERT_EQ(small.size(), QSize(301, 301)) << format;
        EXPECT_TRUE(near(small, {75, 75}, QColor(200, 0, 0)));
        EXPECT_TRUE(near(small, {299, 1}, QColor(0, 0, 200)));
        // Columns of (200, 0, 0) and (0, 0, 200) have to mix to the mean; a reader that skips
        // pixels would show one or the other.
        EXPECT_TRUE(near(small, {75, 299}, QColor(100, 0, 100)));
        EXPECT_EQ(small.pixelColor(299, 299).alpha(), format == QByteArray("png") ? 0 : 255);
        // Half a file must give nothing, not a picture with an empty lower half.
        EXPECT_TRUE(decodePicture(file.first(file.size() / 2), {301, 400}).isNull());
    }
}

TEST(Pictures, DamagedAndHugeOnesDoNoHarm)
{
    for (const QString &format : Formats) {
        const QByteArray whole = photo(format);
        // The results are not looked at: it passes when nothing crashes. Cutting goes in steps of
        // 7 bytes, and below, one byte in five is inverted, one at a time.
        for (qsizetype length = 0; length < whole.size(); length += 7)
            decodePicture(whole.first(length));
        for (qsizetype at = 0; at < whole.size(); at += 5) {
            QByteArray damaged = whole;
            damaged[at] = char(~damaged[at]);
            decodePicture(damaged);
        }
    }
    QByteArray huge = photo(u"heic"_s);
    // The four letters are followed by four bytes of version and flags, then width and height with
    // four bytes each, high byte first. 60000 by 60000 pixels would take 14.4 GB.
    const qsizetype size = huge.indexOf("ispe") + 8;
    qToBigEndian(60000, huge.data() + size);
    qToBigEndian(60000, huge.data() + size + 4);
    EXPECT_TRUE(decodePicture(huge).isNull());
}

TEST(FileKinds, AreToldByTheEnding)
{
    // The dot in the folder's name must not count, nor the capitals of the ending.
    EXPECT_EQ(fileKind(u"/a.b/イス.Q3D"_s), FilePart);
    EXPECT_EQ(fileKind(u"a.JPEG"_s), FileJpeg);
    EXPECT_EQ(fileKind(u"a.txt"_s), FileUnknown);
    EXPECT_EQ(fileKind({}), FileUnknown);
    EXPECT_EQ(filePatterns(InTextureRow), (QStringList{u"*.bmp"_s, u"*.qtb"_s, u"*.qtm"_s}));
    EXPECT_TRUE(isFileFor(UseAsPicture, u"IMG_0001.HEIC"_s));
    EXPECT_TRUE(RX_FileInfo::IsTextureKind(FileBmp) && !RX_FileInfo::IsColorKind(FileTexture));
}

TEST(FileKinds, WhatThisMachineCannotReadIsNotOffered)
{
    for (const FileFilter &filter : fileFilters(UseAsPicture))
        EXPECT_TRUE(missingReader(filter.patterns.first()).isEmpty());
    EXPECT_TRUE(filePatterns(InBackgrounds).contains(u"*.heic"_s)); // the project's packages bring all readers
    EXPECT_TRUE(filePatterns(InBackgrounds).contains(u"*.webp"_s));
}
