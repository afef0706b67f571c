/*
 * Kills a second program, saving-forever, at random moments and checks what it has left on disk.
 * That program prints each new name before it sets it, so its last line tells how far it had come.
 * The first test aims at the middle of a save and loads the file; the second lets it work without
 * saving and loads the copy kept for the next start. The fixed seed repeats the same series of
 * random numbers.
 */
#include "engine/files.h"
#include "engine/session.h"
#include "main/commands/unsavedcopies.h"

#include <QtCore>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

TEST(KilledSave, TheOldFileOrTheNewOneIsAlwaysThereAndWhole)
{
    Engine engine;
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"わが家.q3d"_s);
    // Bytes that cannot be packed, so that writing them is most of a save.
    QByteArray ballast(4 << 20, '\0');
    QRandomGenerator random(1);
    random.fillRange(reinterpret_cast<quint32 *>(ballast.data()), ballast.size() / 4);
    Qmi_SetPartsExtendBlockDataEx(Qmi_CreateChildParts(0), 327, ballast);
    ASSERT_EQ(Qmi_SaveFile(0, path, {}), 0);

    for (int kill = 0; kill < 100; ++kill) {
        QProcess program;
        // Qt takes -platform and its value out of the arguments, so the path is the first one that
        // the program sees.
        program.start(QCoreApplication::applicationDirPath() + u"/saving-forever"_s,
                      {u"-platform"_s, u"offscreen"_s, path});
        // The first save tells how long one takes on this machine.
        ASSERT_TRUE(program.waitForReadyRead(120000));
        // The second line is printed when the first save is done, so the time between the two
        // lines is one save.
        QElapsedTimer save;
        save.start();
        ASSERT_TRUE(program.waitForReadyRead(120000));
        // In microseconds: if a save takes 80 ms, the kill comes 0 to 80 ms into the next one. The
        // 1 is added because the bound itself is never drawn.
        QThread::usleep(random.bounded(save.nsecsElapsed() / 1000 + 1));
        program.kill();
        program.waitForFinished(-1);
        // A program that had ended by itself, as it does when a save fails, would give NormalExit.
        ASSERT_EQ(program.exitStatus(), QProcess::CrashExit);
        const int begun = program.readAll().trimmed().split('\n').last().toInt();

        ASSERT_EQ(Qmi_LoadFile(-1, path), 0) << "kill " << kill;
        const int part = Qmi_GetChildPartsIndex(0, 0);
        QByteArray kept;
        Qmi_GetPartsExtendBlockDataEx(part, 327, kept);
        // If 7 was printed last, the save of 7 may or may not have taken effect, so the file holds
        // 6 or 7.
        ASSERT_THAT(Qmi_GetPartsName(part).toInt(), testing::AnyOf(begun - 1, begun));
        ASSERT_TRUE(kept == ballast);
    }
}

TEST(KilledWork, TheNextStartFindsTheWorkOfSomeSecondsAgo)
{
    Engine engine;
    QRandomGenerator random(1);
    for (int kill = 0; kill < 3; ++kill) {
        QProcess program;
        program.start(QCoreApplication::applicationDirPath() + u"/saving-forever"_s, {u"-platform"_s, u"offscreen"_s});
        ASSERT_TRUE(program.waitForReadyRead(120000));
        constexpr int lost = 10000;
        QThread::msleep(lost + random.bounded(3000));
        program.kill();
        program.waitForFinished(-1);
        const int newest = program.readAll().trimmed().split('\n').last().toInt();

        const QStringList copies = UnsavedCopy::abandoned();
        ASSERT_EQ(copies.size(), 1) << "kill " << kill;
        ASSERT_EQ(Qmi_LoadFile(-1, copies.first()), 0);
        // Names are milliseconds: with 12000 as the last name, the copy must hold one above 2000.
        EXPECT_GT(Qmi_GetPartsName(Qmi_GetChildPartsIndex(0, 0)).toInt(), newest - lost);
        // Otherwise the next round would find two copies.
        UnsavedCopy(copies.first()).remove();
    }
}
