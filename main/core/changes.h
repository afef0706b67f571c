#pragma once
// Whether the design has changed since it was opened or saved. Scenes are made of shared, immutable values, so two of
// them are compared by their pointers: no command has to report what it did.

#include "engine/recordaside.h"
#include "engine/session.h"

#include <optional>

/// Whether both hold the same work. The camera, the level that is shown, and draw options are none.
bool sameDesign(const SceneData &a, const SceneData &b);

/// Whether there is work that no file holds. It compares the design with the one that was opened or saved last, so a
/// command that forgets `g_SceneModified` loses nothing; where the camera stands is no work.
bool isDocumentModified();
/// A file holds the design as it is now.
void markDocumentSaved();

/// While it lives, the scene is the design as it is, for files and their pictures: without what only shows while a
/// dialog is open, a part hangs on the pointer or the sun runs. All that is the open step of undo.
class DesignAtRest
{
public:
    DesignAtRest();
    ~DesignAtRest();
    DesignAtRest(const DesignAtRest &) = delete;
    DesignAtRest &operator=(const DesignAtRest &) = delete;

private:
    std::optional<RecordAside> m_aside; // nothing within another one
};

/// While it lives and `hasBegun`, the changes of the open step are work already, which belongs into files: long
/// editing, or a copy made for a converter. `putAtRest` takes out what only shows, and puts in what doesn't show yet;
/// the scene is given back as it was.
class UnfinishedWork
{
public:
    explicit UnfinishedWork(
        std::function<bool()> hasBegun = [] { return true; }, std::function<void()> putAtRest = [] {});
    ~UnfinishedWork();
    UnfinishedWork(const UnfinishedWork &) = delete;
    UnfinishedWork &operator=(const UnfinishedWork &) = delete;
    bool hasBegun() const { return m_hasBegun(); }

private:
    friend class DesignAtRest;
    const std::function<bool()> m_hasBegun;
    const std::function<void()> m_putAtRest;
};
bool hasUnfinishedWork();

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
    const std::shared_ptr<const SceneData> m_before;
};
