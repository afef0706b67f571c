/*
 * Converts text to code page 932 and back, and checks that stored text returns unchanged even
 * where that code page lacks a character.
 */
#include "platform/codepage.h"

#include <gtest/gtest.h>

TEST(CodePage, KeepsJapaneseTextAndSaysWhatItLacks)
{
    EXPECT_EQ(toCp932(QStringLiteral("３Ｄ文字～①")), QByteArray("\x82\x52\x82\x63\x95\xB6\x8E\x9A\x81\x60\x87\x40"));
    EXPECT_EQ(fromCp932("\x95\xB6\x8E\x9A\xB1"), QStringLiteral("文字ｱ"));
    bool complete = true;
    // The emoji is two UTF-16 units but gives one question mark.
    EXPECT_EQ(toCp932(QStringLiteral("a🏠b"), &complete), "a?b");
    EXPECT_FALSE(complete);
    for (const QString &text :
         {QStringLiteral("居間"), QStringLiteral("居間🏠"), QStringLiteral("¥1,000〜"), QString()})
        EXPECT_EQ(fromStoredText(toStoredText(text)), text);
}
