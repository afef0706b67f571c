#pragma once
// The small extension blocks that the programs of the suite keep in a design.

#include "engine/packed.h"
#include "engine/scene.h"
#include "exchange/identity.h"

constexpr int ProductCode = 10591;

namespace CommandForm
{
inline int GetSaveProduct() { return numberIn<qint32>(ReadHeaderExtendBlock(0, SaveProductBlock)).value_or(-1); }
inline int GetSaveApp() { return numberIn<qint32>(ReadHeaderExtendBlock(0, SaveAppBlock)).value_or(LinkDesigner); }
inline double GetSaveDirection() { return numberIn<double>(ReadHeaderExtendBlock(0, NorthDirectionBlock)).value_or(0); }

inline void SetSaveProduct(int part, qint32 code) { Qmi_SetExtendBlockDataEx(part, SaveProductBlock, blockOf(code)); }
inline void SetSaveApp(int part, qint32 target) { Qmi_SetExtendBlockDataEx(part, SaveAppBlock, blockOf(target)); }
inline void SetSaveDirection(int part, double degrees)
{
    Qmi_SetExtendBlockDataEx(part, NorthDirectionBlock, blockOf(degrees));
}
/// The network id of the floor that was being furnished when the part was saved; -1 none.
inline void SetSaveFloorNWID(qint32 id, int part) { Qmi_SetPartsExtendBlockDataEx(part, FloorIdBlock, blockOf(id)); }
} // namespace CommandForm
