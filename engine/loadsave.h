#pragma once
// `Qmi_LoadFile` and `Qmi_SaveFile` in two halves each: a slow one that needs no engine and may run on any thread,
// and a quick one that works on the engine's scene. All answer with a `FileCode`.

#include "engine/files.h"
#include "engine/files/scenecode.h"

using engine::SceneFile;

int readModelFile(const QString &path, SceneFile &file);
/// Parent and result as with `Qmi_LoadFile`. Pictures that the file only names are looked for in the folder, too.
int Qmi_TakeFile(int parent, SceneFile file, const QString &folder);

/// A snapshot with all pictures that can be found.
int Qmi_PrepareSave(int part, const QString &folder, bool force, SceneData &content);
/// `cutOut`, a picture with a transparent background, goes behind the content as a PNG trailer.
int writeModelFile(const SceneData &content, int part, const QString &path, const SaveOptions &options,
                   const QImage &cutOut = {});
