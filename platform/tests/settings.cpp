/*
 * Stores settings and reads them back, both through the functions and in settings.json itself.
 * Reads answer from what the program holds, even while the file is locked or cannot be written,
 * and the write follows later. Other programs change the same file, so forked children write to it
 * as well and nothing of theirs may be lost. The tests share one configuration folder, which is
 * why each uses key names of its own.
 */
#include "platform/settings.h"
#include "platform/filelock.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/settingsfile.h"
#include "platform/tests/helpers.h"
#include "platform/usersettings.h"

#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QTest>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(Settings, KeepKindAndOrderOfWhatWasWritten)
{
    {
        const RegKey key = Qmi_RegOpenKey(u"Palette"_s);
        EXPECT_TRUE(Qmi_RegSetValueString(key, u"Zoom"_s, u"1.5"_s));
        EXPECT_TRUE(Qmi_RegSetValueLong(key, u"Width"_s, -3));
        EXPECT_TRUE(Qmi_RegSetValueString(key, u"棚"_s, {}));
        // Only the letter case differs, so this replaces the value of Zoom; the first spelling and
        // place stay, as the list below shows.
        EXPECT_TRUE(Qmi_RegSetValueString(key, u"ZOOM"_s, u"2"_s));
        Qmi_RegOpenKey(u"Palette\\walk"_s);
        // Opening a key also makes the ones above it, here Light.
        Qmi_RegOpenKey(u"Palette\\Light\\a"_s);
    }
    const RegKey key = Qmi_RegOpenKey(u"palette"_s);
    int number = 7;
    QString text = u"preset"_s, name;
    // Asking for the wrong kind fails and leaves the variable alone, so text keeps its preset and
    // number stays 7.
    EXPECT_FALSE(Qmi_RegGetValueString(key, u"Width"_s, text));
    EXPECT_FALSE(Qmi_RegGetValueLong(key, u"Zoom"_s, number));
    EXPECT_EQ(number, 7);
    EXPECT_EQ(text, u"preset");
    EXPECT_TRUE(Qmi_RegGetValueLong(key, u"width"_s, number));
    EXPECT_EQ(number, -3);

    QStringList texts, keys;
    for (int i = 0; Qmi_RegEnumValueString(key, i, name, text); ++i)
        texts += name + u'=' + text;
    for (int i = 0; Qmi_RegEnumKeyString(key, i, name); ++i)
        keys += name;
    // Width is missing because it is a number and only texts are listed.
    EXPECT_EQ(texts.join(u','), u"Zoom=2,棚=");
    // Subkeys come in the order they were made, not by alphabet, and without those further down.
    EXPECT_EQ(keys.join(u','), u"walk,Light");

    EXPECT_TRUE(Qmi_RegDeleteValue(key, u"Zoom"_s));
    EXPECT_FALSE(Qmi_RegDeleteValue(key, u"Zoom"_s));
    EXPECT_FALSE(Qmi_RegCheckValue(key, u"Zoom"_s));
    EXPECT_TRUE(Qmi_RegCheckKey(u"Palette\\light"_s));
    // The beginning of a name is not a key.
    EXPECT_FALSE(Qmi_RegCheckKey(u"Pal"_s));
    // An empty text that was stored is not null; null means that nothing is stored.
    EXPECT_FALSE(storedText("Palette", "棚").isNull());
    EXPECT_TRUE(storedText("Palette", "Zoom").isNull());
}

static QByteArray settingsInFile() { return contentOf(configFolder() + u"/settings.json"_s); }

TEST(Settings, ThatAreOnlyDefaultsWaitForAChangeAndGiveWayToAnotherProgram)
{
    // Asking with a default remembers it but writes nothing to the file yet.
    EXPECT_EQ(settingNumber("Defaults", "Depth", 7), 7);
    EXPECT_EQ(settingText("Defaults", "Name", u"plan"_s), u"plan");
    EXPECT_FALSE(settingsInFile().contains("Defaults"));

    ::waitpid(inChild([] { setSetting("Defaults", "Depth", 3); }), nullptr, 0);
    // The other program's 3 wins over the remembered 7, since a default is nobody's choice.
    EXPECT_EQ(settingNumber("Defaults", "Depth", 7), 3);
    // A real change takes the waiting defaults along, but must keep the 3 that is already in the
    // file.
    setSetting("Defaults", "Width", 1);
    EXPECT_TRUE(settingsInFile().contains("\"Depth\": 3"));
    EXPECT_TRUE(settingsInFile().contains("\"Name\": \"plan\""));

    EXPECT_EQ(settingNumber("Defaults", "Shown", 1), 1);
    // The value does not differ from the default, yet it has to be written, because it is now a
    // choice.
    setSetting("Defaults", "Shown", 1); // the same, but now by the user
    EXPECT_TRUE(settingsInFile().contains("\"Shown\": 1"));
}

TEST(Settings, SetTogetherAreWrittenAtTheEnd)
{
    {
        const SettingsTogether together;
        setSetting("Together", "First", 1);
        {
            // The end of the inner one writes nothing; only the end of the outermost does.
            const SettingsTogether inner;
            Qmi_RegSetValueLong(Qmi_RegOpenKey(u"Together"_s), u"Second"_s, 2);
        }
        // Readers see the value at once, although the file does not have it yet.
        EXPECT_EQ(storedNumber("Together", "Second"), 2);
        EXPECT_FALSE(settingsInFile().contains("Together"));
        // Writes at once, even in the middle of a group.
        saveSettings();
        EXPECT_TRUE(settingsInFile().contains("\"Second\": 2"));
        setSetting("Together", "Third", 3);
    }
    EXPECT_TRUE(settingsInFile().contains("\"Third\": 3"));
}

TEST(Settings, OfProgramsThatWriteAtTheSameTimeAreAllKept)
{
    constexpr int many = 1000, atOnce = 20;
    const auto writeAll = [](const QString &program) {
        for (int i = 0; i < many;) {
            // Opened anew for every 20 values, so both programs come back to the file again and
            // again. As 1000 is a multiple of 20, the inner loop ends exactly at the last value.
            const RegKey key = Qmi_RegOpenKey(u"Race"_s);
            for (const int end = i + atOnce; i < end; ++i)
                Qmi_RegSetValueLong(key, program + QString::number(i), i);
        }
        // The child ends through _exit, which runs no destructors, so whatever still waits has to
        // be written here.
        userSettings().finish();
    };
    const pid_t other = inChild([&] { writeAll(u"other"_s); });
    writeAll(u"mine"_s);
    ::waitpid(other, nullptr, 0);

    const RegKey key = Qmi_RegOpenKey(u"Race"_s);
    for (const QString &program : {u"mine"_s, u"other"_s})
        for (int i = 0; i < many; ++i) {
            // Stays -1 if the value is missing, as it would be if one program had written over the
            // other's.
            int value = -1;
            Qmi_RegGetValueLong(key, program + QString::number(i), value);
            ASSERT_EQ(value, i) << qPrintable(program);
        }
}

TEST(Settings, DoNotWaitForAnotherProgramAndAreWrittenAfterIt)
{
    // Takes the lock that guards the settings file, as another program would while writing.
    const auto held = [] { return std::make_unique<FileLock>(configFolder() + u"/settings.json.lock"_s); };
    std::unique_ptr<FileLock> other = held();
    ASSERT_TRUE(*other);
    QElapsedTimer time;
    time.start();
    for (int i = 0; i < 20; ++i)
        setSetting("Busy", QString::number(i), i);
    // If each of the 20 calls waited for the lock, this would take far longer.
    EXPECT_LT(time.elapsed(), 1000);
    EXPECT_EQ(storedNumber("Busy", "19"), 19);
    EXPECT_FALSE(settingsInFile().contains("Busy"));
    other.reset();
    // Once the lock is free the values follow by themselves; qWaitFor keeps the event loop running
    // meanwhile.
    EXPECT_TRUE(QTest::qWaitFor([] { return settingsInFile().contains("\"19\": 19"); }));

    other = held();
    // Ends through std::exit while the lock is still held, so the last setting has to be written
    // during the exit, after the parent lets go.
    const pid_t ending = inChild([] {
        setSetting("Busy", "Last", 1);
        ::alarm(3); // some versions of Qt wait at the very end for a thread that only the parent has
        std::exit(0);
    });
    ::usleep(300'000);
    other.reset();
    ::waitpid(ending, nullptr, 0);
    EXPECT_TRUE(settingsInFile().contains("\"Last\": 1"));
}

TEST(Settings, ADamagedFileIsSetAsideAndDefaultsHold)
{
    Qmi_RegSetValueLong(Qmi_RegOpenKey(u"Environment"_s), u"Unit"_s, 2);
    const QString path = configFolder() + u"/settings.json"_s;
    // Breaks off in the middle of an object, so it is no valid JSON.
    const QByteArray damaged = "{ \"Environment\": { \"Unit\": 2,";
    ASSERT_EQ(replaceFile(path, damaged), WriteResult::Done);

    const RegKey key = Qmi_RegOpenKey(u"Environment"_s);
    // The 2 set above no longer counts: the file was replaced by one that cannot be read, so the
    // key has no value.
    EXPECT_FALSE(Qmi_RegCheckValue(key, u"Unit"_s));
    Qmi_RegSetValueLong(Qmi_RegOpenKey(u"Environment"_s), u"Unit"_s, 1);
    const QStringList aside = QDir(configFolder()).entryList({u"settings.json.damaged-*"_s});
    ASSERT_EQ(aside.size(), 1);
    // The damaged bytes stay whole under the other name, so that nothing in them is lost to the
    // new file.
    EXPECT_EQ(contentOf(configFolder() + u'/' + aside[0]), damaged);
}

TEST(Settings, StayInUseWhileTheyCannotBeWritten)
{
    const QString path = configFolder() + u"/settings.json"_s;
    const QByteArray before = contentOf(path);
    // Opens the key anew each time and gives -1 where there is no value.
    const auto unit = [] {
        int value = -1;
        Qmi_RegGetValueLong(Qmi_RegOpenKey(u"Full"_s), u"Unit"_s, value);
        return value;
    };
    {
        // The file cannot be written beyond 10 bytes, so the change stays in memory and the old
        // file remains as it was.
        const FullDisk full;
        Qmi_RegSetValueLong(Qmi_RegOpenKey(u"Full"_s), u"Unit"_s, 3);
        EXPECT_EQ(unit(), 3);
        EXPECT_EQ(contentOf(path), before);
    }
    // The next change that can be written takes the waiting Unit along.
    Qmi_RegSetValueLong(Qmi_RegOpenKey(u"Full"_s), u"Later"_s, 1);
    EXPECT_TRUE(contentOf(path).contains("\"Unit\": 3"));
}

TEST(Settings, OfTheMachineAreOnlyRead)
{
    // Under this root a missing key is not made by opening it; the result is false, and setting a
    // value through it fails.
    Qmi_RegSetDefaultRoot(0);
    const RegKey missing = Qmi_RegOpenKey(u"NoSuchKey"_s);
    // Goes back to the user's settings, as the root holds for all later calls in the process.
    Qmi_RegSetDefaultRoot(1);
    EXPECT_FALSE(missing);
    EXPECT_FALSE(Qmi_RegSetValueLong(missing, u"Unit"_s, 1));
}
