#pragma once
// A walk is recorded as a path: five views in a second, and the motions that the walker starts by clicks.

namespace Walk
{

/// The path that is being recorded; -1 none.
inline int g_RecordLead = -1;

void startRecording();
/// Asks for the name; without one the path is dropped. Harmless when nothing is recorded.
void stopRecording();

/// The part's motion starts, or stops, at this moment of the path.
void recordMotion(int part);
void recordStop(int part);
/// For the frame timer.
void Ply_RecordView();

} // namespace Walk
