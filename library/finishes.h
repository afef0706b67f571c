#pragma once
// The colours and textures of the library: as files for the palettes, and on the shapes of its parts and houses.

#include "engine/materials.h"
#include "library/table.h"

#include <map>

namespace workshop
{
struct Finish {
    QString name, path; // of its file in the library; empty for a colour given as "#rrggbb"
    QString substance;  // "天然木"
    ColorRecord color;  // of a texture its mean
    double tile = 0;    // mm; 0 for a colour
    bool grain = false; // runs along a piece, whichever way that lies
    Line line, tab;
};
/// By the name that it has in the tables, or "#rrggbb".
const Finish &finishNamed(const QString &name);

void writeFinishes(const QString &library);

/// Brings finishes into the scene of the current engine, each once.
class SceneFinishes
{
public:
    struct Look {
        int color = -1, texture = -1;
    };
    Look look(const QString &name);
    void apply(const QString &name, int model, int shape);

private:
    std::map<QString, Look> m_looks;
};
} // namespace workshop
