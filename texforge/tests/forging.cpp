/*
 * Tests the path from photograph to saved texture, first through the functions alone and then
 * through the window. Pictures are painted in plain colours, so that single pixels tell where a
 * part of the photograph has landed. Tests that save write into a temporary folder and read the
 * file back, which checks pixels and material block together. The window tests send keys and mouse
 * events to the real widgets.
 */
#include "texforge/forging.h"

#include "controls/style.h"
#include "engine/materialblock.h"
#include "engine/pictures.h"
#include "platform/files.h"
#include "tests/harness/dialogkeys.h"
#include "texforge/cropview.h"
#include "texforge/forgewindow.h"

#include <QPainter>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

using namespace texforge;
using namespace Qt::StringLiterals;

/// A floor seen at a slant on green ground: its left half red, its right half blue.
static QImage slantedFloor(Treatment &treatment)
{
    QImage photo(400, 300, QImage::Format_RGB32);
    photo.fill(Qt::green);
    QPainter painter(&photo);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Qt::red);
    painter.drawPolygon(QPolygon({{120, 60}, {200, 60}, {200, 270}, {40, 270}}));
    painter.setBrush(Qt::blue);
    painter.drawPolygon(QPolygon({{200, 60}, {280, 60}, {360, 270}, {200, 270}}));
    // The outer corners of both halves as shares of 400 x 300 pixels: 0.3 and 0.2 stand for the
    // point 120, 60.
    treatment.corners = QPolygonF({{0.3, 0.2}, {0.7, 0.2}, {0.9, 0.9}, {0.1, 0.9}});
    return photo;
}

TEST(Forging, ASlantedFloorIsPulledStraightAndTurned)
{
    Treatment treatment;
    const QImage photo = slantedFloor(treatment);
    const QImage straight = treated(photo, treatment, {64, 64});
    // One row near the far edge and one near the close edge: if the slant remained, green ground
    // would show at the sides of the upper one.
    for (const int y : {4, 60}) {
        EXPECT_EQ(straight.pixelColor(4, y), QColor(Qt::red));
        EXPECT_EQ(straight.pixelColor(60, y), QColor(Qt::blue));
    }
    // A clockwise turn brings the left half to the top, so red now reaches the upper right.
    treatment.quarterTurns = 1;
    EXPECT_EQ(treated(photo, treatment, {64, 64}).pixelColor(60, 4), QColor(Qt::red));
    // 4000 x 1500 is first reduced to 1024 x 384, and 384 is nearer to 512 than to 256 when
    // counted in powers of two.
    EXPECT_EQ(textureSize(naturalSize({4000, 1500}, {}), 1024), QSize(1024, 512));
}

TEST(Forging, AWholePictureKeepsItsEdgesAndGetsBrighter)
{
    QImage grey(50, 30, QImage::Format_RGB32);
    grey.fill(QColor(100, 100, 100));
    Treatment treatment;
    // The outermost pixels must be exactly 100; any blending with the white that the result is
    // filled with would make them lighter.
    for (const QPoint corner : {QPoint(0, 0), QPoint(63, 31)})
        EXPECT_EQ(treated(grey, treatment, {64, 32}).pixelColor(corner).red(), 100);
    treatment.brightness = 40;
    // The exponent is 2 to the power -40/60, about 0.63, which lifts 100 to about 141.
    EXPECT_GT(treated(grey, treatment, {64, 32}).pixelColor(9, 9).red(), 120);
}

TEST(Forging, EditingInPlaceKeepsTheProduct)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"oak.qtb"_s);
    QImage picture(8, 8, QImage::Format_RGB32);
    picture.fill(Qt::red);
    MaterialBlock block = MaterialBlock::standard();
    block.setText(u"型番"_s, u"OK-1"_s);
    replaceFile(path, bitmapFile(picture) + block.bytes());

    picture.fill(Qt::blue);
    // Target and source are the same file, so the product text survives only if the block is read
    // before the file is replaced.
    ASSERT_TRUE(saveTexture(path, picture, QSizeF(600, 300), path, {8, 8}));
    EXPECT_EQ(readPicture(path).pixelColor(1, 1), QColor(Qt::blue));
    EXPECT_EQ(OpenQTB(path)->block().text(u"型番"_s), u"OK-1"_s);
    EXPECT_EQ(realSizeOf(path), QSizeF(600, 300));
}

TEST(Forging, ATextureKeepsTheProportionsOfItsPhotograph)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"lake.qtb"_s);
    const QImage photo(150, 100, QImage::Format_RGB32);
    // The photograph is 3 to 2 but the texture 2 to 1, so the true proportions have to travel in
    // the block. The pixels are left unset, as only sizes are compared.
    ASSERT_TRUE(saveTexture(path, treated(photo, {}, {128, 64}), {}, {}, photo.size()));
    EXPECT_EQ(readPicture(path).size(), QSize(128, 64));
    EXPECT_EQ(originalSize(path), photo.size());
}

TEST(ForgeWindow, EnterPressesTheFocusedButton)
{
    ForgeWindow window(false);
    window.show();
    // If no button had this text, the window would stay visible and the test would fail.
    for (auto *button : window.findChildren<QPushButton *>())
        if (button->text() == u"閉じる"_s) {
            button->setFocus();
            QTest::keyClick(button, Qt::Key_Return);
        }
    EXPECT_FALSE(window.isVisible());
}

TEST(ForgeWindow, IsWorkedByKeysAndFitsALaptop)
{
    applyStyle(*qApp);
    ForgeWindow window(false);
    window.show();
    // Joined into one string, so that a failure prints what is amiss.
    EXPECT_EQ(amissInDialog(window).join(QLatin1Char('\n')).toStdString(), "");
}

TEST(Forging, WhatIsClearInAPictureStaysClear)
{
    const QTemporaryDir folder;
    QImage leaf(64, 64, QImage::Format_ARGB32);
    leaf.fill(Qt::transparent);
    // The left half is opaque black and the right half clear. Since black marks holes in the file,
    // the two must still differ after saving.
    QPainter(&leaf).fillRect(0, 0, 32, 64, Qt::black);
    const QString path = folder.filePath(u"leaf.qtb"_s);
    ASSERT_TRUE(saveTexture(path, treated(leaf, {}, {64, 64}), {}, {}, {64, 64}));
    EXPECT_TRUE(OpenQTB(path)->block().mapping()->flags & TextureBlackIsClear);
    const QImage saved = readPicture(path);
    EXPECT_NE(saved.pixel(10, 10), saved.pixel(50, 10)) << "black leaves are no holes";
}

TEST(ForgeWindow, APieceOfATextureIsAsLargeAsItWasThere)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"tiles.qtb"_s);
    QImage tiles(240, 160, QImage::Format_RGB32);
    tiles.fill(Qt::gray);
    ASSERT_TRUE(saveTexture(path, tiles, QSizeF(1200, 800), {}, {240, 160}));
    ForgeWindow window(true);
    window.show();
    ASSERT_TRUE(window.openPicture(path));
    const auto widgets = window.findChildren<QWidget *>();
    const auto view = std::ranges::find_if(widgets, [](QWidget *child) { return dynamic_cast<CropView *>(child); });
    ASSERT_NE(view, widgets.end());
    // In a view of 624 x 500 the picture is shown at 600 x 400, so a share of 0.25 lies at 162,
    // 150.
    const auto at = [view](double share) { // the picture fills the width but for a margin of 12 pixels
        const QSizeF size = (*view)->size(), shown(size.width() - 24, (size.width() - 24) * 160 / 240);
        return QPointF(size.width() / 2 + (share - 0.5) * shown.width(),
                       size.height() / 2 + (share - 0.5) * shown.height());
    };
    QTest::mousePress(*view, Qt::LeftButton, {}, at(0.25).toPoint());
    // The drag runs from a quarter to three quarters of both sides, which cuts out half of 1200 x
    // 800 millimetres. No release follows: the fields must already be right during the drag.
    for (const double share : {0.5, 0.75}) {
        QMouseEvent move(QEvent::MouseMove, at(share), (*view)->mapToGlobal(at(share)), Qt::NoButton, Qt::LeftButton,
                         {});
        QApplication::sendEvent(*view, &move);
    }
    std::vector<double> sizes;
    for (auto *edit : window.findChildren<LengthEdit *>())
        sizes.push_back(edit->value());
    ASSERT_EQ(sizes.size(), 2u);
    // The margin of 12 millimetres allows for mouse positions being rounded to whole pixels.
    EXPECT_NEAR(sizes[0], 600, 12);
    EXPECT_NEAR(sizes[1], 400, 12);
}
