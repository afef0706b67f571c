/*
 * Turns the sections of an ini file into a house, a floor and stairs in the plan. Each section is
 * read into a record through a table of its fields, while finishes become colours or textures of
 * the scene on the way. A line that can't be read throws a Fault, which ends the whole reading and
 * is caught in the one public function. The plan objects are added last, so a fault leaves none of
 * them behind.
 */
#include "stairs/description.h"

#include "engine/materials.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace
{
struct Fault {
    QString text;
};

Fault badLine(const IniFile &file, const QString &section, const QString &key)
{
    // The three texts go in by a single call, so a "%1" within the user's own line isn't taken for
    // a place to fill.
    return {u"[%1] の「%2=%3」を読み取れません。"_s.arg(section, key, file.text(section, key))};
}

// Integers may be written in hexadecimal, so "0x10" gives 16. The same branch serves bool, where a
// number other than 0 means true. On failure the value has already been overwritten, so callers
// must drop the record.
template <class T> bool parse(const QString &text, T &value)
{
    bool isNumber = false;
    if constexpr (std::is_floating_point_v<T>)
        value = T(text.toDouble(&isNumber));
    else
        value = T(text.toInt(&isNumber, text.startsWith(u"0x") ? 16 : 10));
    return isNumber;
}

// Goes by the keys that are present: a field without a key keeps the record's default, while a key
// without a field is a fault, so misspellings don't pass unnoticed.
template <class Record>
Record readSection(const IniFile &file, const QString &section, std::span<const RecordField<Record>> fields)
{
    Record record;
    for (const QString &key : file.keys(section)) {
        const auto field = std::ranges::find_if(fields, [&](const RecordField<Record> &candidate) {
            return key.compare(QLatin1String(candidate.name), Qt::CaseInsensitive) == 0;
        });
        const auto read = [&](auto member) { return parse(file.text(section, key), record.*member); };
        // The test for the end must come first, because the visit reads through the iterator.
        if (field == fields.end() || !std::visit(read, field->member))
            throw badLine(file, section, key);
    }
    return record;
}

struct Place {
    int floorIndex = 0;
    bool outdoor = false;
};
constexpr RecordField<Place> PlaceFields[] = {{"index", 0, &Place::floorIndex}, {"outdoor", 0, &Place::outdoor}};

// An id of -1 means that there is none; makeFinish sets at most one of the two.
struct Finish {
    int colour = -1, texture = -1;
    Vec2 tile;
};

/// A colour like "#c8a070", or a picture file.
Finish makeFinish(const QString &value, const QString &name, const QString &folder)
{
    Finish finish;
    // The "#" is required because QColor also accepts names, and a picture called "red" would
    // become a colour.
    if (const QColor colour(value); value.startsWith(u'#') && colour.isValid()) {
        ColorRecord record;
        record.base = record.dark = {colour.redF(), colour.greenF(), colour.blueF()};
        finish.colour = Qmi_CreateColor();
        Qmi_SetColor(finish.colour, record, name);
        return finish;
    }
    finish.texture = Qmi_CreateTexture(findFile(QDir(folder).filePath(value)));
    if (finish.texture >= 0 && ReadTexture(finish.texture, finish.tile) < 0) {
        finish.tile = {1000, 1000}; // for plain pictures, which don't tell their size
        Qmi_SetTextureInfo(finish.texture, {.method = 7, .a = finish.tile.x, .b = finish.tile.y});
    }
    return finish;
}

void readFinishes(const IniFile &file, const QString &folder, PlanObject &owner, StairsOptions &o)
{
    static const QMap<QString, int> kinds{
        {u"tread"_s, KindTread},       {u"riser"_s, KindRiser},         {u"side"_s, KindSide},
        {u"wall"_s, KindWall},         {u"underside"_s, KindUnderside}, {u"coping"_s, KindCoping},
        {u"skirting"_s, KindSkirting}, {u"cornice"_s, KindCornice},     {u"underskirting"_s, KindUnderSkirting}};
    const QString section = u"Finishes"_s;
    for (const QString &key : file.keys(section)) {
        const Finish finish = makeFinish(file.text(section, key), key, folder);
        // The order must match both std::tie lists below, which are assigned by position. Only
        // frame and panel take the tile size; the other finishes pass on just the two ids.
        const auto own = std::tuple(finish.colour >= 0, finish.colour, finish.texture >= 0, finish.texture,
                                    float(finish.tile.x), float(finish.tile.y));
        const QString name = key.toLower();
        if (name == u"frame")
            std::tie(o.frameColourSet, o.frameColourId, o.frameTextureSet, o.frameTextureId, o.frameTextureWidth,
                     o.frameTextureHeight) = own;
        else if (name == u"panel")
            std::tie(o.panelColourSet, o.panelColourId, o.panelTextureSet, o.panelTextureId, o.panelTextureWidth,
                     o.panelTextureHeight) = own;
        else if (kinds.contains(name))
            owner.finishes[kinds[name]] = {finish.colour, finish.texture};
        else
            throw badLine(file, section, key);
        // Reached when the picture gave no texture.
        if (finish.colour < 0 && finish.texture < 0)
            throw badLine(file, section, key);
    }
}
} // namespace

std::optional<int> addDescribedStairs(const IniFile &description, const QString &folder, PlanStore &store,
                                      QString &fault)
try {
    if (description.keys(u"Stairs"_s).isEmpty())
        throw Fault{u"[Stairs] がありません。"_s};
    PlanObject house, floor, stairs;
    house.kind = MaterialOwnerObject;
    floor.kind = FloorObject;
    stairs.kind = StairsObject;
    stairs.id = 1;
    // Takes the lowest id from 1 up that the store doesn't hold yet.
    while (store.HandleOfId(stairs.id) != 0)
        ++stairs.id;

    stairs.stairs = readSection(description, u"Stairs"_s, stairsRecordFields());
    // Counts from Segment0 and stops at the first gap: with Segment0 and Segment2 only the first
    // is read.
    for (int i = 0; description.sections().contains(u"Segment%1"_s.arg(i), Qt::CaseInsensitive); ++i)
        stairs.plan.push_back(readSection(description, u"Segment%1"_s.arg(i), planSegmentFields()));
    StairsOptions options = readSection(description, u"Options"_s, stairsOptionsFields());
    // Has to run before the options are turned into bytes below, since it writes the finishes of
    // frame and panel into them.
    readFinishes(description, folder, house, options);
    const Place place = readSection<Place>(description, u"Floor"_s, PlaceFields);
    floor.floor.index = place.floorIndex;
    stairs.options = {{StairsOptionsBlock, toBytes(options)}, {OutdoorBlock, QByteArray(1, place.outdoor)}};

    // Runs from the inside out: each call returns the parent for the next, so the house comes
    // first, then its floor, then the stairs.
    store.AddPlanObject(store.AddPlanObject(store.AddPlanObject(0, house), floor), stairs);
    return stairs.id;
} catch (const Fault &caught) {
    fault = caught.text;
    return {};
}
