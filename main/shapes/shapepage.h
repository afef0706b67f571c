#pragma once
// The lower half of a shape's dialog: the fields that only its kind has. Each kind is one function that binds them.

#include "controls/fieldset.h"
#include "main/shapes/shapevalues.h"

class QHBoxLayout;
class QVBoxLayout;

struct ShapePage {
    QWidget *dialog;
    FieldSet &fields;
    ShapeValues &values;
    const EditedShape &shape;
    QVBoxLayout *layout;
    /// Writes the values to the scene.
    std::function<void()> preview;

    // A kind may stop preview and OK with a message of its own, before and after the numbers are taken.
    std::function<bool(bool closing)> acceptsTexts = {};
    std::function<bool()> acceptsValues = {};

    /// A row of frames below those that are there.
    QHBoxLayout *addBand();
    /// A frame of the whole width, with a large picture beside its fields.
    void addPicture(const QString &title, QGridLayout *grid, QWidget *picture);
};

inline void addFields(ShapePage &, BoxParameter &) {}
void addFields(ShapePage &page, PolyhedronParameter &polyhedron);
void addFields(ShapePage &page, SphereParameter &sphere);
void addFields(ShapePage &page, CylinderParameter &cylinder);
void addFields(ShapePage &page, PoleParameter &pole);
void addFields(ShapePage &page, RingParameter &ring);
void addFields(ShapePage &page, RevolveParameter &revolve);
void addFields(ShapePage &page, PullParameter &pull);
void addFields(ShapePage &page, SweepParameter &sweep);
void addFields(ShapePage &page, WallParameter &wall);
void addFields(ShapePage &page, RoofParameter &roof);

/// Whole degrees, less than a turn from 0 and at most a turn apart; equal angles become the full turn.
void NormalizeHorizontalAngles(double &start, double &end);
/// From the higher latitude to the lower one, between the poles.
void NormalizeVerticalAngles(double &start, double &end);
