#pragma once
// Files that are read into the present design. Each import is one step of undo; a failure leaves nothing behind and
// tells the user why.

#include <QString>

/// A part file or a DXF drawing as a new, selected part of the layer that receives new parts. Its index, or -1.
int Mai_ReadRxFile(const QString &path);

/// Adds the parts, lights and views of a scene script.
bool Mai_OpenScript(const QString &path);
