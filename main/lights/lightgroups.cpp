#include "main/lights/lightgroups.h"

#include "engine/scene.h"
#include "main/lights/lamps.h"
#include "main/uistate/layers.h"

#include <QRegularExpression>
#include <map>

using namespace Qt::StringLiterals;
using namespace LIT_MAIN;

/// Copies of a lamp bear its name.
static void numberTwins(std::vector<LightGroup> &groups)
{
    std::map<QString, int> all, passed;
    for (const LightGroup &group : groups)
        ++all[group.caption];
    for (LightGroup &group : groups) {
        numberTwins(group.below);
        if (const QString name = group.caption; all[name] > 1)
            group.caption = u"%1（%2）"_s.arg(name).arg(++passed[name]);
    }
}

static void addTo(LightGroup &group, const LightGroup &member)
{
    if (member.lights.empty())
        return;
    group.lights.insert(group.lights.end(), member.lights.begin(), member.lights.end());
    group.below.push_back(member);
}

std::vector<LightGroup> lightGroups()
{
    LightGroup general{u"全体光源"_s, {}, {}}, added{u"追加光源"_s, {}, {}}, outside{u"外構"_s, {}, {}};
    std::map<int, LightGroup> rooms;
    for (const int light : allLights()) {
        const int lamp = Qmi_GetLightParts(light), room = GetLightRoom(light);
        const QString name = lamp < 0 ? shownName(light) : Qmi_GetPartsName(lamp);
        LightGroup &group = room >= 0                                 ? rooms[room]
                            : lamp >= 0 && !Qmi_GetPartsLightStatus() ? outside
                            : lamp < 0 && !isAddedByUser(light)       ? general
                                                                      : added;
        addTo(group, {name, {light}, {}, true});
    }

    static const QRegularExpression storeyInName(u"^([1-4]階|地下)"_s);
    std::vector<LightGroup> groups;
    for (const Storey &storey : storeys()) {
        groups.push_back({storey.name, {}, {}});
        for (const int room : roomsOf(storey.part))
            if (auto lit = rooms.extract(room)) {
                lit.mapped().caption = Qmi_GetPartsName(room).remove(storeyInName).remove(u'　');
                addTo(groups.back(), lit.mapped());
            }
    }
    for (const auto &[wall, lit] : rooms) // the floor plan names an outer wall as the room of a lamp on it
        for (const LightGroup &light : lit.below)
            addTo(outside, light);

    LightGroup all;
    groups.insert(groups.begin(), {general, added, outside});
    for (const LightGroup &group : groups)
        addTo(all, group);
    numberTwins(all.below);
    return all.below;
}
