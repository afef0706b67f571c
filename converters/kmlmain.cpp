// q3d2kml DESIGN [WINDOW] [-o FILE]: the design at a place on the globe. The place is kept for the next time.

#include "controls/fielddialog.h"
#include "converters/converter.h"
#include "platform/usersettings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;
using namespace converters;

namespace
{
const QString Title = u"Google Earth形式で保存"_s, Key = u"KmlExport"_s;

struct Coordinate {
    // A pointer to member lets one table serve reading, editing and storing alike.
    double Place::*value;
    QString setting, caption;
    // Degrees, allowed on both sides of zero: 90 means -90 to 90.
    double limit;
};
const Coordinate coordinates[] = {{&Place::latitude, u"Latitude"_s, u"緯度（北緯）(&A)："_s, 90},
                                  {&Place::longitude, u"Longitude"_s, u"経度（東経）(&O)："_s, 180}};

// Starts from the defaults in Place and replaces each coordinate on its own, so a missing or
// out-of-range setting leaves the other one intact.
Place storedPlace()
{
    Place place;
    for (const Coordinate &c : coordinates)
        if (const QString text = storedText(Key, c.setting); !text.isNull() && std::abs(text.toDouble()) <= c.limit)
            place.*c.value = text.toDouble();
    return place;
}

// Edits the caller's place directly; settings are stored only when the dialog is accepted.
bool askForPlace(Place &place)
{
    FieldDialog dialog(nullptr);
    dialog.setWindowTitle(Title);
    QGridLayout *grid = fieldGrid();
    for (const Coordinate &c : coordinates) {
        auto *edit = new NumberEdit;
        edit->setDecimals(6);
        edit->setRange(-c.limit, c.limit);
        edit->setStep(0.0001);
        edit->setUnitText(u"度"_s);
        edit->setMinimumWidth(150);
        // Refers into the caller's Place, not to a local, so both lambdas stay valid after this
        // turn of the loop.
        double &value = place.*c.value;
        addRow(grid, c.caption,
               dialog.fields().number(edit, [&value] { return value; }, [&value](double v) { value = v; }));
    }
    auto *content = new QVBoxLayout;
    content->addWidget(framed(u"建てる場所"_s, grid));
    content->addWidget(new QLabel(u"南緯と西経は、負の数で入力します。\n方位は、データの北の向きに合わせます。"_s));
    dialog.setContent(content, true);
    attachToCaller(dialog);
    if (!dialog.Execute())
        return false;
    const SettingsTogether together;
    // Six decimals, as many as the fields take, and never an exponent: 139.767125 is stored as
    // "139.767125".
    for (const Coordinate &c : coordinates)
        setSetting(Key, c.setting, QString::number(place.*c.value, 'f', 6));
    return true;
}
} // namespace

int main(int argc, char **argv)
{
    // Filled by the question and read by the writer. With "-o" nothing is asked, so it stays
    // empty.
    std::optional<Place> place;
    return run(argc, argv,
               {.title = Title,
                .filter = u"Google Earth (*.kmz)"_s,
                .ending = u"kmz"_s,
                .advice = u"Google Earthで開くと、指定した場所に表示されます。"_s,
                .ask = [&] { return askForPlace(place.emplace(storedPlace())); },
                .write =
                    [&](Model model, const QString &path) {
                        // Falls back to the stored place, or its defaults, when no question was
                        // asked.
                        return writeKmz(std::move(model), place ? *place : storedPlace(), path);
                    }});
}
