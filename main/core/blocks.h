#pragma once
// The small extension blocks that the programs of the suite keep in a design.

#include "engine/scene.h"
#include "exchange/identity.h"

#include <QtEndian>
#include <optional>

enum ExtendBlockId {
    BlockSaveProduct = 4,      // header
    BlockSaveApp = 300,        // header
    BlockNorthDirection = 301, // header
    BlockNetworkId = 302,
    BlockCopySource = 304, // header
    BlockFloorId = 310,
};

constexpr int ProductCode = 10591;

template <class T> QByteArray blockOf(T number)
{
    QByteArray bytes(sizeof(T), '\0');
    qToLittleEndian(number, bytes.data());
    return bytes;
}

/// A block of another length counts as absent.
template <class T> std::optional<T> numberIn(const QByteArray &block)
{
    return block.size() == sizeof(T) ? std::optional(qFromLittleEndian<T>(block.data())) : std::nullopt;
}

inline QByteArray partBlock(int part, int id)
{
    QByteArray data;
    Qmi_GetPartsExtendBlockDataEx(part, id, data);
    return data;
}

inline QByteArray headerBlock(int part, int id)
{
    QByteArray data;
    Qmi_GetExtendBlockDataEx(part, id, data);
    return data;
}

namespace CommandForm
{
inline int GetSaveProduct() { return numberIn<qint32>(headerBlock(0, BlockSaveProduct)).value_or(-1); }
inline int GetSaveApp() { return numberIn<qint32>(headerBlock(0, BlockSaveApp)).value_or(LinkDesigner); }
inline double GetSaveDirection()
{
    const double degrees = numberIn<double>(headerBlock(0, BlockNorthDirection)).value_or(0);
    return std::isfinite(degrees) ? degrees : 0;
}
/// The network id of the floor that was being furnished when the part was saved; -1 none.
inline int GetSaveFloorNWID(int part) { return numberIn<qint32>(partBlock(part, BlockFloorId)).value_or(-1); }

inline void SetSaveProduct(int part, qint32 code) { Qmi_SetExtendBlockDataEx(part, BlockSaveProduct, blockOf(code)); }
inline void SetSaveApp(int part, qint32 target) { Qmi_SetExtendBlockDataEx(part, BlockSaveApp, blockOf(target)); }
inline void SetSaveDirection(int part, double degrees)
{
    Qmi_SetExtendBlockDataEx(part, BlockNorthDirection, blockOf(degrees));
}
inline void SetSaveFloorNWID(qint32 id, int part) { Qmi_SetPartsExtendBlockDataEx(part, BlockFloorId, blockOf(id)); }
} // namespace CommandForm
