#pragma once
// A thing as the designs of the tables describe it (docs/library.md), ready to become a part of a scene.

#include "engine/lights.h"
#include "engine/motion.h"
#include "engine/shapes.h"
#include "library/finishes.h"

namespace workshop
{
/// All bodies of one name and finish make one shape, so that a drop colours all legs of a chair.
struct Piece {
    QString name, finish;
    bool round = false;
    PolygonMesh mesh;
};
/// A wall of the engine's own kind, which takes openings.
struct WallPiece {
    QString finish;
    Placement placement;
};
/// A door or window of the library that sits in a wall of the thing.
struct Fitting {
    QString product;
    Placement placement;
};
struct MovingLeaf;

struct Assembly {
    std::vector<Piece> pieces, ceiling;
    std::vector<WallPiece> walls;
    std::vector<MovingLeaf> leaves;
    std::vector<Fitting> fittings; // built by the product, like the ceiling
    std::optional<LightRecord> light;
    std::optional<Sensor> sensor;

    /// Adds what a line describes: a body, or a design with its arguments.
    void add(const Line &line, const Scope &scope, const glm::dmat4 &placing = glm::dmat4(1));
    /// Feet that lean or are round end a hair above or below the floor. Stretches the whole by that, so that a table
    /// of 720 mm is as high as that.
    void standOnFloor();
    /// Gives the shapes to the part's model, which it makes if need be, and adds the leaves as its children.
    void build(int part, SceneFinishes &finishes) const;
    /// The finishes, the one that covers most first.
    QStringList mainFinishes() const;
};

struct MovingLeaf {
    QString name;
    Vec3 hinge;
    MotionKey open;
    Assembly body;
    bool alone = false; // what starts the whole leaves it shut
};

/// The lines of tables/styles.txt; their options are the variables from which designs take their finishes.
const QList<Line> &styles();
Scope scopeOfStyle(const QString &style, Dice &dice);

/// The part's model; a new one if it has none.
int modelFor(int part);
} // namespace workshop
