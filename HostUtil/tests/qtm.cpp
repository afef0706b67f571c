#include "HostUtil/qtm.h"

#include "HostUtil/pngthumb.h"
#include "engine/pictures.h"
#include "engine/session.h"
#include "platform/files.h"

#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(MaterialFiles, TheDataOfAColourFollowItsValues)
{
    Engine engine;
    const EngineScope scope(engine);
    const QTemporaryDir folder;
    const QString picture = folder.filePath(u"a.bmp"_s), path = folder.filePath(u"a.qtm"_s);
    QImage sample(4, 4, QImage::Format_RGB32);
    sample.fill(Qt::red);
    replaceFile(picture, bitmapFile(sample));
    const ColorRecord red{.base = {1, 0, 0}, .opacity = 0.5};
    ASSERT_EQ(QTMSaveColorFile(path, u"赤"_s, picture, red), 0);

    QtmHandle file;
    QString text;
    EXPECT_EQ(QTMOpen(picture, file), QtmNotOpened);
    EXPECT_EQ(QTMGetAttributeData(file, u"金額"_s, text), QtmNoFile);
    ASSERT_EQ(QTMOpen(path, file), 0);
    EXPECT_EQ(QTMGetAttributeData(file, u"金額"_s, text), QtmWrongClass);
    EXPECT_EQ(QTMGetAttributeData(file, u"型番"_s, text), QtmNoTag);
    ColorRecord read;
    QTMGetMaterialDesc(file, read);
    EXPECT_EQ(read, red);

    const int color = Qmi_CreateColor();
    QtmData data = QTMCreateData(file);
    ASSERT_EQ(CreateQtmColorExtendInfo(color, path), 0);
    EXPECT_TRUE(CompQtmColorExtendInfo(data, color));
    Qmi_SetColor(color, {}, u"白"_s);
    UpdateQtmColorExtendInfo(color);
    EXPECT_FALSE(CompQtmColorExtendInfo(data, color));
    QTMUpdateDataByMaterial(data, {}, u"白"_s);
    EXPECT_TRUE(CompQtmColorExtendInfo(data, color));
}

TEST(MaterialFiles, ThePictureAppendedLastIsFound)
{
    const QTemporaryDir folder;
    const QString data = folder.filePath(u"data"_s), png = folder.filePath(u"in"_s), out = folder.filePath(u"out"_s);
    int value = 0;
    EXPECT_EQ(HUTIL_GetPNGThumbImage(data, out, value), -1);
    replaceFile(data, "what the file is for, and a false trailer PNG!");
    EXPECT_EQ(HUTIL_GetPNGThumbImage(data, out, value), 0);
    for (const char *picture : {"first", "second"}) {
        replaceFile(png, picture);
        ASSERT_TRUE(HUTIL_SetPNGThumbImage(data, png, -1));
    }
    ASSERT_EQ(HUTIL_GetPNGThumbImage(data, out, value), 1);
    QFile found(out);
    ASSERT_TRUE(found.open(QFile::ReadOnly));
    EXPECT_EQ(found.readAll(), "second");
    EXPECT_EQ(value, -1);
    EXPECT_EQ(HUTIL_GetPNGThumbImage(data, folder.filePath(u"no/out"_s), value), 0);
}
