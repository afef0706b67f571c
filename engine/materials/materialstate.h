#pragma once
// What an engine remembers about materials beside the scene: backups, originals, the open style.

#include "engine/data/scenedata.h"

#include <QDateTime>
#include <set>

class IniFile;

namespace engine
{

/// Shapes as they were, in the scene as it was then.
struct LooksBackup {
    std::shared_ptr<const SceneData> scene;             // null: no backup
    int part = -1;                                      // whose tree the shapes belong to; -1: a single shape
    std::vector<std::pair<int, Ref<ShapeData>>> shapes; // with their models
    std::set<int> textures;                             // that the shapes show
};

struct MaterialState {
    LooksBackup shapeBackup, partsBackup;
    std::map<QByteArray, int> imageIndices; // by the pictures' digests
    struct PictureFile {
        std::weak_ptr<const Picture> picture;
        qint64 size = -1;
        QDateTime changed;
    };
    std::map<QString, PictureFile> files; // that were read or written, by their paths

    std::shared_ptr<const SceneData> originals; // the materials before any style
    std::map<quint64, std::set<std::pair<int, int>>>
        styled;                           // by shape id: the colours and textures that styles gave it
    std::shared_ptr<const IniFile> style; // the open one
    QString styleFolder;

    bool needs(int texture) const
    {
        return shapeBackup.textures.contains(texture) || partsBackup.textures.contains(texture);
    }
};

} // namespace engine
