#include "HostUtil/extendblocks.h"
#include "HostUtil/glspec.h"
#include "HostUtil/shellservices.h"
#include "HostUtil/windowframe.h"
#include "engine/scene.h"
#include "engine/session.h"
#include "platform/codepage.h"
#include "platform/files.h"
#include "platform/hardware.h"

#include <QTest>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(NetworkIds, TheFirstPartFromTheTopIsFound)
{
    Engine engine;
    const int house = Qmi_CreateChildParts(0), later = Qmi_CreateChildParts(0), wall = Qmi_CreateChildParts(house);
    for (const int part : {later, wall})
        Qmi_SetPartsExtendBlockDataEx(part, 302, QByteArray("\7\0\0\0", 4));
    EXPECT_EQ(FindPartsByNWID(7, 0), wall);
    EXPECT_EQ(FindPartsByNWID(7, later), later);
    EXPECT_EQ(FindPartsByNWID(8, 0), -1);
}

TEST(StyleFiles, AreFoundByTheirExactNames)
{
    const QTemporaryDir folder;
    replaceFile(folder.filePath(u"StyleWith.qwm"_s), toCp932(u"#a x\r\n表, 床.qis 注\r\nb/c\r\nd\r\nd e\r\n"_s));
    for (const auto &[style, with] : {std::pair{u"表"_s, u"床.qis"_s}, {u"b"_s, u"c"_s}})
        EXPECT_EQ(GetStyleFileName(folder.path(), style), folder.filePath(with));
    for (const QString &style : {u"#a"_s, u"B"_s, u"d"_s, u""_s})
        EXPECT_EQ(GetStyleFileName(folder.path(), style), QString());
}

TEST(Displays, AreListedUntilTheListEnds)
{
    ASSERT_GE(BeginEnumDisplayVB(), 1);
    EXPECT_EQ(GetDisplayInfoVB(0).rectangle, QGuiApplication::screens().first()->geometry());
    EndEnumDisplayVB();
    EXPECT_TRUE(GetDisplayInfoVB(0).rectangle.isNull());
}

TEST(Displays, ChipsHaveTheNamesOfTheSystemsList)
{
    const QTemporaryDir root;
    const QString chip = u"sys/bus/pci/devices/0000:01:00.0/"_s;
    for (const auto &[path, text] :
         {std::pair{chip + u"vendor"_s, "0x1234\n"},
          {chip + u"device"_s, "0x0002\n"},
          {chip + u"class"_s, "0x030000\n"},
          {u"usr/share/misc/pci.ids"_s, "#\n1111  A\n\t0002  B\n1234  C\n\t0001  D\n\t0002  E\n"}}) {
        QDir().mkpath(QFileInfo(root.filePath(path)).path());
        replaceFile(root.filePath(path), text);
    }
    const PciDevice device = pciDevices(root.path()).value(0);
    EXPECT_EQ(device.maker + device.name, u"CE"_s);
    EXPECT_TRUE(device.isDisplay && !device.videoMemory);
}

TEST(Displays, ListedChipsLoseFeatures)
{
    const QTemporaryDir folder;
    replaceFile(
        folder.filePath(u"glspec.ini"_s),
        "[DisablePhong]\nChipType1=Old\n[DisableAntiAlias]\nChipType1=OLD\nName=Old\n[UncheckPhong]\nNoteChipType=9");
    const GLSpecResult spec = EnvChk_GetGLSpec(folder.path(), true, {u"An Old 9"_s, 32});
    EXPECT_TRUE(spec.antiAliasing && spec.memory && spec.directXLevel);
    EXPECT_FALSE(spec.phong || spec.phongPreset);
    EXPECT_FALSE(EnvChk_GetGLSpec(folder.path(), true, {{}, -1}).directXLevel);
}

TEST(WindowFrame, IsPaintedClosesItsWindowAndGivesItBack)
{
    QWidget window;
    window.resize(400, 300);
    const int frame = KVZFrameCreate(&window);
    window.show();
    for (const int state : {FrameActive, FrameInactive})
        EXPECT_EQ(KVZFrameSetColor(frame, FrameCaption, state, Qt::red), 0);
    EXPECT_EQ(KVZFrameSetColor(frame, FrameElements, 0, Qt::red), -1);
    EXPECT_EQ(KVZFrameLoadImage(frame, u"/missing"_s), -1);
    EXPECT_EQ(window.grab().toImage().pixelColor(200, 15), Qt::red);

    const QPoint close(380, 15), maximise(345, 15);
    QTest::mousePress(window.childAt(close), Qt::LeftButton, {}, close);
    QTest::mouseRelease(window.childAt(close), Qt::LeftButton, {}, maximise);
    QCoreApplication::processEvents();
    EXPECT_TRUE(window.isVisible() && !window.isMaximized());
    QTest::mouseClick(window.childAt(close), Qt::LeftButton, {}, close);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !window.isVisible(); }, 30000));

    EXPECT_EQ(KVZFrameDelete(frame), 0);
    EXPECT_EQ(KVZFrameDelete(frame), -1);
    EXPECT_TRUE(window.contentsMargins().isNull() && !window.windowFlags().testFlag(Qt::FramelessWindowHint));
}
