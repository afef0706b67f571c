#pragma once
// Settings of an engine that outlive its scenes.

#include "engine/options.h"

#include <QString>
#include <QStringList>
#include <functional>
#include <map>
#include <vector>

namespace engine
{

struct SessionState {
    QString workName;     // of the work folder, below the temporary one
    QStringList ownFiles; // of the engine in it
    int messages = 2;     // 0 silent
    std::function<void(const QString &)> messageHandler;
    std::map<int, int> items{{ItemWrittenGroups, int(AllDrawGroups)}, {ItemMidMotionDisplay, 1}, {ItemShasenPart, -1}};
    QString missingPicture;                // that made the last save fail
    std::vector<int> unloadedTextures;     // whose pictures were not found when files were read
    std::map<quint64, quint32> shapeMarks; // for the ray tracer, by the shapes' ids
    int fileVersion = 0;                   // of the scene file read last
    int unit = 0;
    QStringList searchPaths[2];
};

/// Tells the user about a fault, unless messages are switched off.
void showMessage(const QString &text);
/// The path of a file of the engine's own in its work folder, which exists after the call.
QString workFile(const QString &name);
/// The file that a scene means with a stored path: tried as it is first, then by its name alone, in the
/// document's folder and along the search paths. Empty when there is none.
QString findSceneFile(const QString &stored, const QString &documentFolder = {});

} // namespace engine
