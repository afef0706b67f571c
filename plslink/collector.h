#pragma once
// Fills records from the parts of the current engine's scene.

#include "plslink/records.h"

#include <optional>

namespace CPLSPartsInfoCollector
{
/// -1 when no part has that network id.
int FindPartsByNWID(int nwid);

/// The part is named by its index (with id 0) or by its network id (with index -1); both together give an empty layout.
CPLSPartsLayout CollectPartsLayout(int part, int nwid);
CPLSPartsDefine CollectPartsDefine(int part);
CPLSParts3DData CollectParts3DData(int part);
/// `mode` is a `PlsSymbolMode`. Nothing when the part is named by a network id that none has.
std::optional<CPLSPartsSymbol> CollectPartsSymbol(int part, int nwid, int mode);
} // namespace CPLSPartsInfoCollector
