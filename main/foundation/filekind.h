#pragma once
#include "formats/filekinds.h"

namespace RX_FileInfo
{
/// As `fileKind`, but looks whether a .qtm file holds a colour.
RxFileKind GetFileKind(const QString &path);
} // namespace RX_FileInfo
