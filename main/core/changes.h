#pragma once
// Whether the design has changed since it was opened or saved. Scenes are made of shared, immutable values, so two of
// them are compared by their pointers: no command has to report what it did.

#include "engine/session.h"

/// Whether both hold the same work. The camera, the level that is shown, and draw options are none.
bool sameDesign(const SceneData &a, const SceneData &b);

/// Whether there is work that no file holds. It compares the design with the one that was opened or saved last, so a
/// command that forgets `g_SceneModified` loses nothing; where the camera stands is no work.
bool isDocumentModified();
/// A file holds the design as it is now.
void markDocumentSaved();

/// What happens to the scene while it lives is bookkeeping: no step of undo, and no reason to ask the user to save.
class NoChange
{
public:
    NoChange();
    ~NoChange();
    NoChange(const NoChange &) = delete;
    NoChange &operator=(const NoChange &) = delete;

private:
    const bool m_wasModified;
};
