#include "platform/folders.h"
#include "platform/settings.h"

#include <QDir>
#include <QFile>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(Settings, KeepKindAndOrderOfWhatWasWritten)
{
    {
        const RegKey key = Qmi_RegOpenKey(u"Palette"_s);
        EXPECT_TRUE(Qmi_RegSetValueString(key, u"Zoom"_s, u"1.5"_s));
        EXPECT_TRUE(Qmi_RegSetValueLong(key, u"Width"_s, -3));
        EXPECT_TRUE(Qmi_RegSetValueString(key, u"棚"_s, {}));
        EXPECT_TRUE(Qmi_RegSetValueString(key, u"ZOOM"_s, u"2"_s));
        Qmi_RegOpenKey(u"Palette\\walk"_s);
        Qmi_RegOpenKey(u"Palette\\Light\\a"_s);
    }
    const RegKey key = Qmi_RegOpenKey(u"palette"_s);
    int number = 7;
    QString text = u"preset"_s, name;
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
    EXPECT_EQ(texts.join(u','), u"Zoom=2,棚=");
    EXPECT_EQ(keys.join(u','), u"walk,Light");

    EXPECT_TRUE(Qmi_RegDeleteValue(key, u"Zoom"_s));
    EXPECT_FALSE(Qmi_RegDeleteValue(key, u"Zoom"_s));
    EXPECT_FALSE(Qmi_RegCheckValue(key, u"Zoom"_s));
    EXPECT_TRUE(Qmi_RegCheckKey(u"Palette\\light"_s));
    EXPECT_FALSE(Qmi_RegCheckKey(u"Pal"_s));
}
