#include "main/foundation/filekind.h"

#include "engine/materials.h"

RxFileKind RX_FileInfo::GetFileKind(const QString &path)
{
    const RxFileKind kind = fileKind(path);
    return kind == FileTexture && IsColor(path) ? FileColor : kind;
}
