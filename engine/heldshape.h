#pragma once
// The shapes of a model are numbered without gaps, so a number means another shape as soon as one before it has gone.
// Whoever remembers a shape while the design may change holds it by this, and asks for the number when he needs it.

#include <QtGlobal>

class HeldShape
{
public:
    HeldShape() = default; // none
    HeldShape(int model, int shape);

    /// Its number now; -1 for none, and once it has gone. A piece of a wall (engine/walls.h) that has become part of
    /// another one is that.
    operator int() const;
    /// Whether it never was one.
    bool isNone() const { return m_id == 0; }
    /// Whether both are one shape now, or were when it went.
    bool operator==(const HeldShape &other) const;

private:
    int m_model = -1;
    quint64 m_id = 0;
    mutable int m_number = -1; // where it was last
};
