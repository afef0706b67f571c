#pragma once
// What surrounds a design (tables/scenery.txt): skies, reflection pictures, light packs and light sets; and the sounds.

#include <QString>

namespace workshop
{
/// Needs nothing else of the library.
void writeScenery(const QString &library);
void writeSounds(const QString &library);

/// Gives the scene of the current engine the lights and the sky of a light pack; tells whether lamps are on with it.
bool lightScene(const QString &pack, const QString &library);
} // namespace workshop
