/*
 * Lets the user choose a season, an hour and a place in a modal dialog that starts from the last
 * choice. After it is accepted, the choice is saved and the sun's angles are computed from it,
 * with the north of the design. The controls write straight into local variables, so the saved
 * values and the result come from the same three.
 */
#include "main/lights/sundirect.h"

#include "controls/fielddialog.h"
#include "main/lights/suncourse.h"
#include "main/mainwindow/layouts.h"
#include "platform/usersettings.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QLabel>
#include <QRadioButton>

using namespace Qt::StringLiterals;

bool Lit_SunDirect::Execute(QWidget *owner, double &direction, double &elevation)
{
    constexpr int FirstHour = 4, LastHour = 20, UsualHour = 10;
    // The setting holds a half-month, such as 6 for summer, while the dialog works with an index
    // from 0 to 2; saving turns it back through Seasons.
    int season = seasonChoice(settingNumber("Environment", "SunDirSeason", 0));
    int place = LocationDB::validIndex(LocationDB::SunDirPrefecture.peek(), LocationDB::Tokyo);
    int hour = settingNumber("Environment", "SunDirTime", UsualHour);
    // An hour outside the list would give the control an index that it does not have.
    if (hour < FirstHour || hour > LastHour)
        hour = UsualHour;

    FieldDialog dialog(owner);
    dialog.setWindowTitle(u"太陽方向指定"_s);
    FieldSet &fields = dialog.fields();
    auto *seasons = new QHBoxLayout(new QWidget);
    seasons->setContentsMargins({});
    // The callbacks hold references to the locals above, which therefore are declared before the
    // dialog and outlive it.
    for (QRadioButton *option : fields.options(
             {u"春・秋(&F)"_s, u"夏(&S)"_s, u"冬(&W)"_s}, [&] { return season; }, [&](int i) { season = i; }))
        seasons->addWidget(option);
    QStringList hours;
    for (int each = FirstHour; each <= LastHour; ++each)
        hours << QString::number(each);
    QGridLayout *grid = fieldGrid();
    addRow(grid, u"季節:"_s, seasons->parentWidget());
    // Entry 0 is 4 o'clock, so hour 10 is entry 6.
    addRow(grid, u"時刻(&T):"_s,
           fields.list(hours, [&] { return hour - FirstHour; }, [&](int i) { hour = i + FirstHour; }));
    grid->addWidget(new QLabel(u"時ごろ"_s), grid->rowCount() - 1, 2);
    addRow(grid, u"所在地(&P):"_s, fields.list(LocationDB::Names(), [&] { return place; }, [&](int i) { place = i; }));
    auto *content = new QVBoxLayout;
    content->addLayout(grid);
    dialog.setContent(content, true);
    // Cancel leaves before settings or results are touched.
    if (!dialog.Execute())
        return false;

    setSetting("Environment", "SunDirSeason", Seasons[season]);
    setSetting("Environment", "SunDirTime", hour);
    LocationDB::SunDirPrefecture.set(place);
    const SunAngles sun = sunAngles({LocationDB::at(place), Seasons[season], GetDirection()}, hour * 3600);
    direction = sun.azimuth;
    elevation = sun.elevation;
    return true;
}
