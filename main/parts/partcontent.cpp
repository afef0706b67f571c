/*
 * Records where the content of a part stands and writes it back moved against the part's origin.
 * The constructor gathers shapes, child parts, sensors and light data, also from the other parts
 * that use the same model, since moving a shared shape changes them too. Shifting works from these
 * records alone, so repeated calls don't add up and a shift by zero puts everything back.
 */
#include "main/parts/partcontent.h"

#include "engine/scene.h"
#include "engine/shapes.h"

#include <ranges>

PartContent::PartContent(int part) : box(SceneObject::Part(part).ownBox())
{
    const auto note = [](Placed &list, const SceneObject &object) { list.emplace_back(object, object.placement()); };
    const int model = Qmi_GetPartsModelIndex(part);
    for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape)
        note(m_inner, SceneObject::Shape(model, shape));
    // The shapes move in all parts that share them.
    for (int user = 0; user < (model < 0 ? 1 : Qmi_GetParentPartsNum(model)); ++user) {
        const int owner = model < 0 ? part : Qmi_GetModelParentPartsIndex(model, user);
        note(m_owners, SceneObject::Part(owner));
        for (int i = 0; i < Qmi_GetChildPartsNum(owner); ++i)
            note(m_inner, SceneObject::Part(Qmi_GetChildPartsIndex(owner, i)));
        for (int i = 0; i < Qmi_GetSensorNum(owner); ++i)
            Qmi_GetSensor(owner, i, m_sensors[{owner, i}]);
        if (PartsLightInfo info; Qmi_GetExtendLightInfoEx(owner, info) == 0)
            m_descriptions[owner] = info;
        if (Vec3 place; Qmi_GetPartsLightLocation(owner, place) >= 0)
            m_lights[owner] = place;
    }
}

void PartContent::shift(const Vec3 &point, bool stay) const
{
    // Copies, so the recorded placements stay as they were for the next call.
    for (auto [object, placement] : m_inner) {
        placement.position -= point;
        object.setPlacement(placement);
    }
    for (const auto &[object, start] : m_owners) {
        // The point is in the owner's own coordinates, so it is scaled first and then turned into
        // those of the placement. With a scale of 2, no rotation and the point (100, 0, 0), the
        // content goes back by 100 inside, which is 200 outside, and the owner goes forward by
        // 200.
        Vec3 way = stay ? point * start.scale : Vec3(0);
        Qmi_GetRotatedVector(start.rotation, way);
        Placement placement = start;
        placement.position += way;
        object.setPlacement(placement);
    }
    for (const auto &[place, start] : m_sensors) {
        Sensor sensor = start;
        sensor.position -= point;
        Qmi_SetSensor(place.first, place.second, sensor);
    }
    for (auto [lamp, info] : m_descriptions) {
        info.light.location -= point;
        Qmi_SetExtendLightInfoEx(lamp, info);
    }
    for (const auto &[lamp, place] : m_lights)
        Qmi_SetPartsLightLocation(lamp, place - point);
}

std::vector<SceneObject> PartContent::owners() const
{
    const auto parts = m_owners | std::views::keys;
    return {parts.begin(), parts.end()};
}
