#pragma once
// Files that are read into the present design. Each import is one step of undo; a failure leaves nothing behind and
// tells the user why.

#include <QString>

/// A part file or a DXF drawing as a new, selected part of the layer that receives new parts. Its index, or -1.
int Mai_ReadRxFile(const QString &path);

/// Adds the parts, lights and views of a scene script.
bool Mai_OpenScript(const QString &path);

// Only the reading, within the caller's step. Both give the new part, or a `FileCode`.

namespace engine
{
struct SceneFile;
}
/// The part keeps what the catalogue says about it in the head of its file.
int takePartFile(int parent, engine::SceneFile file, const QString &path);
/// A DXF drawing, with the options of the settings.
int readDrawing(int parent, const QString &path);
/// What the last one lacks of its drawing, as "3Dソリッド 12個、文字 8個"; empty for other files.
QString leftOutOfDrawing(const QString &path);
/// Tells in a window why one of them gave this `FileCode`.
void tellImportFault(const QString &path, int code);
