#pragma once
// What the program keeps beside the scene and what undoes with it. The background needs no place here: the engine
// has it in its own undo steps.

#include <QString>

class AppState
{
public:
    /// For each new scene: everything is empty, and the engine's steps carry it from now on.
    void Initialize();

    /// The style files that were last given to the outside and to the rooms of the house.
    QString ExteriorStyle() const { return m_exteriorStyle; }
    QString InteriorStyle() const { return m_interiorStyle; }
    void SetExteriorStyle(const QString &path) { m_exteriorStyle = path; }
    void SetInteriorStyle(const QString &path) { m_interiorStyle = path; }

private:
    QString m_exteriorStyle, m_interiorStyle;
};

extern AppState g_AppState;
