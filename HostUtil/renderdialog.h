#pragma once
// The settings for an outside renderer: view, method, roof and size, or several views into files. They go into the
// settings below `keyPath` and into the ini file, whose views the caller has written; an empty path leaves it out.
// Only other programs of the suite call this: nothing here does.

#include <QSize>
#include <QString>

class QWidget;

struct RenderDialogCall {
    bool online = false; // for the maker's rendering service, which is logged in to first
    QSize perspective{1, 1};
    QString keyPath, iniPath;
    QString login = {}; // the service's own text; a start leaves the one to keep here
};

/// True after a start; only then is anything written. False at once when the login fails.
/// `roofDisplay`: a `HiddenLevelsMode`.
bool RenderDialogDoModal(QWidget *parent, RenderDialogCall &call, int &roofDisplay);
/// With a sound for the end. `projection`: 0 or 1 perspective, 2 with upright lines.
bool RenderDialogDoModalEx(QWidget *parent, RenderDialogCall &call, int &roofDisplay, bool &playSound,
                           QString &soundPath, int projection);
