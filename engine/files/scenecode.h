#pragma once
// A scene, or one part with its tree, as the sections of a model file, and back. Pure functions of values.

#include "engine/files/container.h"
#include "engine/files/contents.h"

namespace engine
{

/// What a file tells about itself.
struct FileHead {
    QString name; // of the top part
    QString comment;
    int saveOption = 0;
    AttributeData attribute; // of the top part's model
};

struct SceneFile {
    FileHead head;
    quint32 version = 0;
    bool whole = false; // a whole scene: with lights, views, paths, background and document
    SceneData scene;    // part 0 is the file's top part; objects have their places in the file as indices
};

/// Sections whose source `isKnown` stay empty. Throws a FileFault.
std::vector<FileSection> packScene(
    const SceneData &scene, const SceneContents &contents, const QString &comment, int saveOption,
    const std::function<bool(const void *source)> &isKnown = [](const void *) { return false; });

/// Reads the container that begins at the place. Throws a FileFault.
SceneFile unpackScene(QIODevice &file, qint64 start);

FileHead unpackHead(const QByteArray &section);
Blocks unpackBlocks(const QByteArray &section);
const QList<QByteArray> &knownSections();

} // namespace engine
