/*
 * Answers questions about parts from what the engine stores: their work ID and flags, names,
 * shapes and place in the tree. The work ID tells what belongs to a floor plan, -1 meaning that it
 * doesn't, and flag bits mark fittings and building elements. Names are a fallback for fittings
 * without a mark, and isBuildingElement builds on isFitting to leave the fittings of a floor plan
 * out.
 */
#include "main/core/partqueries.h"

#include "engine/elementflag.h"
#include "engine/pickoptions.h"
#include "engine/session.h"
#include "engine/shapes.h"
#include "main/core/house.h"
#include "main/foundation/state.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

std::vector<int> childrenOf(int part)
{
    // A negative count would become a huge size, so it is taken as no children.
    std::vector<int> children(std::max(Qmi_GetChildPartsNum(part), 0));
    for (int i = 0; int &child : children)
        child = Qmi_GetChildPartsIndex(part, i++);
    return children;
}

bool isHiddenLevel(int part)
{
    // Starts as shown, so a part for which the call writes nothing doesn't count as hidden.
    int display = 1;
    Qmi_GetPartsDisp(part, display);
    return display == 0;
}

std::vector<PickHit> pickEverywhere(const Ray &ray, int pane, std::optional<int> hiddenLevels)
{
    return Qmi_Select(EditSelection.CurrentParts, ray, {.pane = pane, .hiddenLevels = hiddenLevels, .allLayers = true});
}

/// What the last word says: a cupboard with glass doors is none, nor is the gate of a garden.
static bool isNamedAsFitting(QString name)
{
    static const QRegularExpression variant(u"([LR_()（） 　\\d-]|[左右]吊元)+$"_s); // "ドアL", "ドア右吊元 (2)"
    name.remove(variant);
    return std::ranges::any_of(std::array{u"ドア", u"扉", u"引き戸", u"引戸", u"違い戸", u"違戸", u"開き戸", u"折れ戸",
                                          u"折戸", u"障子", u"襖", u"窓", u"サッシ"},
                               [&name](QStringView word) { return name.endsWith(word); }) &&
           !name.endsWith(u"門扉");
}

bool hasWallsOfItsOwn(int part)
{
    // Only the shapes of the part's own model count, not those of its children.
    const int model = Qmi_GetPartsModelIndex(part);
    for (int shape = 0, count = Qmi_GetShapeNum(model); shape < count; ++shape)
        if (isWallShape(model, shape))
            return true;
    return false;
}

bool isFitting(int part)
{
    int id = -1, flags = 0;
    if (Qmi_GetWorkPartsID(part, id, flags) < 0)
        return false;
    // -1 has every bit set and would otherwise pass for marked.
    const bool marked = flags != -1 && flags & FittingFlag;
    // The name counts only without a work ID and with the layer switch at 0, and only if the part
    // isn't a top one or its parent has walls. Either name will do: a part called "A" whose model
    // is "ドアL" passes that test, since the L is cut off first.
    return marked || (id == -1 && !Qmi_GetPartsLayerDispSW(part) &&
                      (isNamedAsFitting(Qmi_GetPartsName(part)) ||
                       isNamedAsFitting(Qmi_GetModelName(Qmi_GetPartsModelIndex(part)))) &&
                      (Qmi_IsTopParts(part) == 0 || hasWallsOfItsOwn(Qmi_GetParentPartsIndex(part))));
}

void markAsFitting(int part)
{
    int id = -1, flags = 0;
    Qmi_GetWorkPartsID(part, id, flags);
    Qmi_SetWorkPartsID(part, id, flags | FittingFlag);
}

bool isOfFloorPlan(int part)
{
    int id = -1, flags = 0;
    Qmi_GetWorkPartsID(part, id, flags);
    return id != -1;
}

void releaseFromFloorPlan(int part)
{
    // From 1 on, the ID is that of a wizard that can still edit the part, so its ties stay.
    if (Qmi_GetWizardID(part) >= 1)
        return;
    Qmi_ClearWizardPartsID(part);
    Qmi_ClearWizard(part);
}

bool isBuildingElement(int part)
{
    int id = -1, flags = 0;
    Qmi_GetWorkPartsID(part, id, flags);
    // With a work ID, everything but a fitting is an element; without one, only the flag decides,
    // and -1 again counts as no flags.
    return id != -1 ? !isFitting(part) : flags != -1 && flags & ElementFlag;
}
