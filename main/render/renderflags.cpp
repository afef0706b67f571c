/*
 * Prepares the tree of parts for the ray tracer's scene file. Two recursive walks write on the
 * shapes of each part's model, one an element code with marks, the other the shadow switches. Both
 * carry what the parents decided in their arguments, so a walk begun lower down with the defaults
 * loses what the parents would have handed on. The third function descends through fixed levels of
 * the house, told apart by their names, and has the rooms divided or made whole.
 */
#include "main/render/renderflags.h"

#include "engine/lights.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/partqueries.h"
#include "platform/usersettings.h"

#include <map>

namespace
{
// The first match wins, so a fitting stays one whatever its id says. What matches nothing, such as
// an unlisted kind in category 1, keeps its parent's code.
ElementCode codeOfWorkPart(int part, int id, int flags, ElementCode inherited)
{
    static const std::map<int, ElementCode> byKind{
        {1, InteriorElement}, {3, RoomElement},  {4, RoofElement},  {5, HouseElement}, {6, BelowHouseElement},
        {7, ElementOfKind7},  {9, HouseElement}, {10, RoofElement}, {11, RoofElement}, {12, RoofElement},
        {13, RoofElement},    {14, RoofElement}, {26, RoofElement}};
    // Bits 28 and 29 are the category, and in category 1 the low 16 bits are the kind: 0x10000004
    // is kind 4, a roof.
    const int category = id >> 28 & 3;
    if (flags & FittingFlag)
        return FittingElement;
    if (category == 1 && byKind.contains(id & 0xFFFF))
        return byKind.at(id & 0xFFFF);
    if (category == 2 && Qmi_GetPartsName(part).contains(u"天井"))
        return CeilingElement;
    return category == 0 && quint32(flags) >> 16 ? InteriorElement : inherited;
}
} // namespace

void SetCeilingRenderFlags(int part, ElementCode inherited, bool parentShown)
{
    int display = 0, id = -1, flags = 0;
    // One hidden part hides all below it, whatever their own display value; a failed query counts
    // as hidden too.
    const bool shown = parentShown && Qmi_GetPartsDisp(part, display) == 0 && display == 1;
    const bool workPart = Qmi_GetWorkPartsID(part, id, flags) >= 0 && id != -1;
    // Of the codes above it, a part that is no work part takes over only FittingElement. Otherwise
    // it has NoElement and hands that down, so a room's code ends here.
    const ElementCode code = workPart                      ? codeOfWorkPart(part, id, flags, inherited)
                             : inherited == FittingElement ? FittingElement
                                                           : NoElement;
    // The marks are bits above all the codes and can be read apart: a hidden roof gets 0x20000066,
    // which is 102 with NotShownMark.
    const quint32 mark = code | (shown ? 0 : NotShownMark) | (workPart || code == FittingElement ? 0 : NoWorkPartMark);
    const int model = Qmi_GetPartsModelIndex(part);
    for (int shape = 0, count = Qmi_GetShapeNum(model); shape < count; ++shape)
        Qmi_SetShapeAttribute(model, shape, mark);
    for (const int child : childrenOf(part))
        SetCeilingRenderFlags(child, code, shown);
}

void SetNoLightShield(int part, PartsRenderInfo inherited)
{
    // A part's own info replaces the inherited one as a whole; the two switches aren't merged.
    if (PartsRenderInfo own; Qmi_GetExtendRenderInfoEx(part, own) == 0)
        inherited = own;
    for (const int child : childrenOf(part))
        SetNoLightShield(child, inherited);
    const int model = Qmi_GetPartsModelIndex(part);
    for (int shape = 0, count = Qmi_GetShapeNum(model); shape < count; ++shape) {
        Qmi_SetShapeNoLightShield(model, shape, inherited.noShadowOnOthers);
        Qmi_SetShapeNoDiffuse(model, shape, inherited.noShadowOnSelf);
    }
}

void RX_MAIN::FindHouseStructureParts(bool divide)
{
    // Only the first child of part 0 can be the house; under another name nothing is divided.
    const int house = Qmi_GetChildPartsIndex(0, 0);
    if (house < 0 || Qmi_GetPartsName(house) != u"家")
        return;
    const int length = divide ? settingNumber("Environment", "DivideLenMax", 1000) : -1;
    for (const int walls : childrenOf(house))
        for (const int interior : childrenOf(walls)) {
            const QString storey = Qmi_GetPartsName(walls);
            if (!storey.endsWith(u"階外壁") || !Qmi_GetPartsName(interior).endsWith(u"階インテリア"))
                continue;
            // The first two characters of the walls' name must occur in the room's: under 2階外壁
            // that is 2階. Porches and stairs are left out.
            for (const int room : childrenOf(interior))
                if (const QString name = Qmi_GetPartsName(room);
                    name.contains(storey.left(2)) && !name.endsWith(u"ポーチ") && !name.endsWith(u"階段"))
                    Qmi_DivideParts(room, length);
        }
}
