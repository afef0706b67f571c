// The property window over the palette of the running program.
#include "main/palette/itemproperties.h"

#include "main/palette/palettebrowser.h"
#include "main/palette/palettepanel.h"
#include "main/palette/paletterow.h"
#include "main/tests/designer.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "tests/harness/answers.h"

namespace
{
class ItemProperties : public Designer
{
protected:
    void SetUp() override
    {
        QDir(library.path()).mkpath(u"Kagu/01和室"_s);
        replaceFile(library.filePath(u"Kagu/01和室/a.q3d"_s), {});
        replaceFile(library.filePath(u"Kagu/01和室/b.q3d"_s), {});
        Qmi_RegSetValueString(Qmi_RegOpenKey(u"Directories"_s), u"PartsLibDir0"_s, library.path());
        Designer::SetUp();
    }

    ~ItemProperties() override { Qmi_RegDeleteValue(Qmi_RegOpenKey(u"Directories"_s), u"PartsLibDir0"_s); }

    static void clickItem(int item)
    {
        PaletteRow &row = paletteBrowser().row();
        QTest::mouseClick(row.viewport(), Qt::LeftButton, {},
                          row.viewport()->mapFromGlobal(row.itemRect(item).center()));
    }
    static QString shownTexts()
    {
        for (QWidget *widget : QApplication::topLevelWidgets())
            if (widget->isVisible() && widget->windowTitle() == u"詳細ウィンドウ")
                return textsOf(*widget);
        return {};
    }

    QTemporaryDir library;
};
} // namespace

TEST_F(ItemProperties, TheyGoWhenAClickedPartLeavesThePalette)
{
    clickItem(1);
    EXPECT_TRUE(isPropPanelShown());
    QEvent leave(QEvent::Leave);
    QApplication::sendEvent(paletteBrowser().row().viewport(), &leave);
    EXPECT_FALSE(isPropPanelShown());
}

TEST_F(ItemProperties, AClickShowsThemWhileTheUserWantsThemAndADragEndsThem)
{
    clickItem(1);
    EXPECT_TRUE(shownTexts().contains(u"b.q3d"));
    emit paletteBrowser().itemDragged(1);
    EXPECT_FALSE(isPropPanelShown());

    clickItem(0);
    EXPECT_TRUE(shownTexts().contains(u"a.q3d"));
    auto *wanted = window->findChild<QCheckBox *>(u"PalTexCheck(2)"_s);
    wanted->click();
    EXPECT_FALSE(isPropPanelShown());
    clickItem(1);
    EXPECT_FALSE(isPropPanelShown());
    wanted->click();
}
