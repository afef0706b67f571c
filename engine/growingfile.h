#pragma once
// A model file that is written again and again while its design changes. Nearly all of a file are pictures and meshes,
// and these are immutable values: each is written once, into a second file that only grows, and what is written anew is
// a small part of the whole. Opened like any other model file, as long as both lie beside each other.

#include "engine/data/scenedata.h"
#include "engine/files/container.h"

class GrowingFile
{
public:
    explicit GrowingFile(const QString &path) : m_path(path) {}
    /// On any thread, one after the other. Answers with a `FileCode`; a failure leaves the file as it was.
    int write(const engine::SceneData &content, const QString &comment);
    /// Most of the second file belongs to what is gone: time for a new file.
    bool isWasteful() const;

    static bool rename(const QString &path, const QString &newPath);
    static void remove(const QString &path);

private:
    void writeNew(const engine::SceneData &content, const QString &comment);

    const QString m_path;
    std::map<const void *, engine::SectionEntry> m_beside; // by the value that a section holds
    engine::SceneData m_content;                           // the values stay, so that no other one gets their address
    quint64 m_end = 0;                                     // of the second file, as far as it is in use
};
