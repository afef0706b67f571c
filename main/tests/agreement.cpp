// A user who goes from page to page, through levels and designs, and takes steps back, all at random: after each of his
// steps the pages show the house as it is.

#include "controls/checklist.h"
#include "engine/files.h"
#include "engine/sitelights.h"
#include "main/commands/document.h"
#include "main/commands/documentfile.h"
#include "main/core/palettepages.h"
#include "main/lights/lamps.h"
#include "main/lights/lightcommands.h"
#include "main/lights/presets.h"
#include "main/lights/suncourse.h"
#include "main/tests/designer.h"
#include "main/uistate/layers.h"
#include "platform/library.h"

#include <QComboBox>
#include <QPushButton>
#include <QSlider>
#include <QTemporaryDir>
#include <random>

namespace
{

class Agreement : public Designer
{
protected:
    void SetUp() override
    {
        Designer::SetUp();
        for (const QString &name : {u"a.q3d"_s, u"b.q3d"_s}) {
            makeHouse(files.isEmpty() ? 90 : 30);
            files += folder.filePath(name);
            ASSERT_EQ(Qmi_SaveFile(0, files.last(), {}), 0);
        }
        open(0);
    }
    /// A wall, and a turned room with a lamp.
    static void makeHouse(double turned)
    {
        FileNew();
        const int room = addBox({3000, 0, 0}), lamp = addBox({500, 0, 0}, Vec3(100), room);
        Qmi_SetPartsOffset(room, {{3000, 0, 0}, {0, 0, turned}, Vec3(1)});
        PartsLightInfo info;
        info.light.kind = LightKind::Point;
        info.on = true;
        Qmi_SetExtendLightInfoEx(lamp, info);
    }
    void open(int file)
    {
        ASSERT_TRUE(CommandForm::OpenFile(files[file], OpenAs::Document));
        room = Qmi_GetChildPartsIndex(0, 0);
    }

    void step(int which)
    {
        const auto button = [&](int number) {
            if (QWidget *page = sunPage(); page->isVisible())
                if (QPushButton *button = page->findChildren<QPushButton *>().value(number); button->isEnabled())
                    button->click();
        };
        const auto command = [this](const char *name) {
            if (window->actions()[name]->isEnabled())
                window->actions().run(name);
        };
        switch (which) {
        case 0:
            return Pal_SelectPalette(PaletteKind::Sunlight);
        case 1:
            return Pal_SelectPalette(PaletteKind::Light);
        case 2:
        case 3:
        case 4:
            return button(which - 2); // a season
        case 5:
            return button(3); // the lights as they were
        case 6:
            if (auto *time = sunPage()->findChild<QSlider *>(); sunPage()->isVisible() && time->isEnabled())
                time->setValue(int(random() % 97));
            return;
        case 7:
            return void(LIT_MAIN::applyLightPack(libraryFolder() + u"/LightAndBack/標準/03夜.ini"_s));
        case 8: {
            const std::vector<int> lights = LIT_MAIN::allLights();
            const int light = lights[random() % lights.size()];
            return LIT_MAIN::switchLights({&light, 1}, !Qmi_GetLightSwitch(light));
        }
        case 9:
            return Mai_DispSelectLevel(EditSelection.CurrentParts ? 0 : room);
        case 10:
            return open(int(random() % 2));
        case 11:
        case 12:
            return command("UndoMenu(0)");
        default:
            return command("UndoMenu(1)");
        }
    }

    QWidget *sunPage() { return window->findChild<QWidget *>(u"SunnyPalette"_s); }
    /// What a page says that isn't so; empty when all is well.
    QString disagreement()
    {
        LightRecord sun;
        Qmi_GetSiteLight(0, sun);
        if (QWidget *page = sunPage(); page->isVisible()) {
            const int place = page->findChild<QComboBox *>()->currentIndex();
            const int time = 4 * 3600 + 600 * page->findChild<QSlider *>()->value();
            const QList<QPushButton *> seasons = page->findChildren<QPushButton *>().first(3);
            for (int i = 0; i < 3; ++i) {
                const SunAngles there = sunAngles({LocationDB::at(place), Seasons[i], 0}, time);
                const bool shines = std::abs(sun.elevation - there.elevation) < 0.01 &&
                                    std::abs(std::remainder(sun.azimuth - there.azimuth, 360)) < 0.01;
                if (seasons[i]->isChecked() != shines)
                    return seasons[i]->text();
            }
        }
        if (QWidget *page = window->findChild<QWidget *>(u"LightPalette"_s); page->isVisible())
            for (const auto *mark : page->findChildren<CheckTextControl *>())
                if ((mark->Value() == CheckTextControl::On) != Qmi_GetLightSwitch(mark->UserTag.toInt()))
                    return mark->text();
        return {};
    }

    std::mt19937 random;
    QTemporaryDir folder;
    QStringList files;
    int room = -1;
};

TEST_F(Agreement, PagesShowTheHouseAfterEveryStep)
{
    constexpr int Steps = 14, Sequences = 100, Length = 12;
    for (const PaletteKind kind : {PaletteKind::Light, PaletteKind::Sunlight})
        Pal_SelectPalette(kind);
    for (int seed = 0; seed < Sequences; ++seed) {
        random.seed(unsigned(seed));
        QStringList done;
        for (int i = 0; i < Length; ++i) {
            const int which = int(random() % Steps);
            done += QString::number(which);
            step(which);
            ASSERT_EQ(disagreement(), QString()) << "seed " << seed << ": " << done.join(u' ').toStdString();
        }
    }
}

} // namespace
