#pragma once
// The encoder settings of a WMV video, which `Qmi_BeginWMVRecording` reads from a file.

#include <QSize>
#include <QString>

class QWidget;

/// Writes the settings for one recording into the profile. Negative when that fails or the machine has no encoder.
int QmWMProf_GetProfile(const QString &profile, QSize size, int framesPerSecond, int bitRate, QWidget *owner);
