// Large text, and screens on which a window has little room.

#include "controls/textsize.h"
#include "controls/style.h"

#include <QTest>
#include <QtWidgets>
#include <gtest/gtest.h>

TEST(TextScale, OnlyLargerTextThanDesktopsBeginWithCounts)
{
    const struct {
        double points, factor, scale;
    } cases[] = {{9, 1, 1}, {11, 1, 1}, {15, 1, 1.5}, {8, 1, 1}, {11, 1.5, 1.5}, {11, 0.8, 1}, {-1, 1, 1}};
    for (const auto &[points, factor, scale] : cases)
        EXPECT_DOUBLE_EQ(textScale(points, factor), scale) << points << " × " << factor;
}

TEST(SmallScreen, AWindowThatIsTooHighScrollsAboveItsButtons)
{
    applyStyle(*qApp);
    QDialog dialog;
    auto *form = new QFormLayout(&dialog);
    const auto addRows = [&](int count) {
        while (count--)
            form->insertRow(0, QStringLiteral("高さ"), new QLineEdit);
    };
    addRows(3);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    form->addRow(buttons);
    dialog.show();
    EXPECT_FALSE(dialog.findChild<QScrollArea *>());

    addRows(100); // while it is open
    EXPECT_TRUE(QTest::qWaitFor([&] { return dialog.findChild<QScrollArea *>(); }));
    EXPECT_LE(dialog.height(), dialog.screen()->availableSize().height());
    EXPECT_EQ(buttons->visibleRegion().boundingRect(), buttons->rect());
}
