#pragma once
// One run of a plug-in, with its three exchange files in the work folder. They exist as long as this object does.

#include "main/shapes/pluginlist.h"

class PluginRun
{
public:
    PluginRun();
    ~PluginRun();
    Q_DISABLE_COPY_MOVE(PluginRun)

    /// Starts the program and waits. Meanwhile the design's windows are painted but take no input, except for a
    /// button that ends the plug-in. True when both files are there and the script is sound and has shapes.
    /// Otherwise the user has cancelled, or has been told what went wrong.
    bool run(const WizardInfo &plugin) const;
    /// For a result that the engine does not take after all.
    static void tellBadResult(const WizardInfo &plugin);

    const QString script, parameters; // to edit again, the stored parameters are written before `run`

private:
    void removeFiles() const;
    bool hasSoundResult() const;

    const QString m_third;
};
