#pragma once
// What the controls of walking listen to. Moves of the camera are told by `events().viewChanged`, as everywhere.

#include <QObject>

class WalkEvents : public QObject
{
    Q_OBJECT
signals:
    /// The method or one of its values, the state of recording, playing or drawing, or the rotation has changed.
    void changed();
    /// Paths came, went or were renamed, or another one is the current one.
    void pathsChanged();
};

inline WalkEvents &walkEvents()
{
    static WalkEvents one;
    return one;
}
