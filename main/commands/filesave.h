#pragma once
// What goes into a saved file beside the scene, for every kind of save.

#include "engine/loadsave.h"
#include "main/core/blocks.h"
#include "main/output/thumbnail.h"

#include <QThreadPool>

/// All that a file is to hold, as it was at one moment: it can be written on any thread while the user goes on.
struct PreparedSave {
    SceneData content;
    int part = 0;
    QString comment;
    DocumentPictures pictures;

    /// Answers with a `FileCode`.
    int write(const QString &path) const;
};

namespace CommandForm
{
/// Lets the areas put their data into the scene, and notes product, north direction and floor. Answers with a
/// `FileCode`; with `force` a texture whose picture is missing is no reason to fail.
int PrepareSave(PreparedSave &save, const QString &folder, bool force, LinkTarget saveApp = LinkDesigner);

/// The content for a copy that is written every few seconds: nothing is looked for, no area is disturbed, and the scene
/// stays as it is.
SceneData workAsItIs();

/// After `FileTextureMissing`.
QString GetTextureNotfoundMsg();
} // namespace CommandForm

/// Writes one file after the other beside the work. Its thread is there from the first call on: when memory runs out,
/// no new one can be had.
QThreadPool &writerOfCopies();
