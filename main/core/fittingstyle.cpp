#include "main/core/fittingstyle.h"

#include "engine/materials.h"
#include "main/core/blocks.h"
#include "main/core/house.h"
#include "main/core/networkids.h"

static int workFlags(int part)
{
    int id = -1, flags = 0;
    Qmi_GetWorkPartsID(part, id, flags);
    return flags;
}

/// Seen from the street, too: front doors and the windows of the façade.
static bool leadsOutside(int part)
{
    constexpr double Beside = 400;
    const std::array<Vec3, 8> corners = SceneObject::Part(part).corners();
    const Vec3 middle = (corners[0] + corners[7]) / 2.0, through = corners[2] - corners[0];
    const Vec3 way = through / 2.0 + glm::normalize(through) * Beside;
    return isIndoors(middle + way) != isIndoors(middle - way);
}

void CommandForm::ChangeFittingsByStyle(const QString &styleFile, int room)
{
    if (styleFile.isEmpty() || Qmi_beginChangeMaterial(styleFile) != 0)
        return;
    const std::vector<IdOfPart> table = CollectWizardIdTable(0);
    for (const IdOfPart &row : table) {
        const std::optional<qint32> roomId = numberIn<qint32>(ReadPartsExtendBlock(row.part, RoomOfFittingBlock));
        if (!roomId || !(workFlags(row.part) & FittingFlag))
            continue;
        const auto its = std::ranges::find(table, *roomId, &IdOfPart::id);
        if (its == table.end() || (room >= 0 && its->part != room))
            continue;
        if (room < 0 && Qmi_GetPartsName(its->part).contains(u"浴室")) // which the engine leaves alone, too
            continue;
        if (!leadsOutside(row.part))
            Qmi_ChangeMaterial(row.part, workFlags(its->part));
    }
    Qmi_endChangeMaterial();
}
