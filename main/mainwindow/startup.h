#pragma once
// The start of the program, and the empty scene with which every document begins.

#include <QStringList>
#include <memory>

class MainWindow;

struct StartOptions {
    QString file;           // opened once the window is there
    bool developer = false; // /dev
    bool hidden = false;    // /coop: the suite shows the window later
};
/// From the arguments of the command line, without the program's name.
StartOptions startOptions(const QStringList &arguments);

/// The main window with an empty document, as the user left it. An engine must be current.
std::unique_ptr<MainWindow> startProgram(const StartOptions &options);

/// Once the window can be seen: offers what the last run left unsaved, then opens the file, if there is one.
void openStartDocument(MainWindow &window, const QString &file);

/// An empty scene without name, history or selection, with all settings in force. Whoever makes a document of it
/// tells `documentReplaced` when that is complete.
void Mai_Initialize();

/// Gives the stored settings to the engine and the program; missing ones are written with their defaults.
void Mai_LoadSettings();
/// The part of it that tells how spot lights fall off.
void Mai_InitializeSpotLightSetting();

namespace RX_MAIN
{
/// Gives the engine the folders in which the user has it look for textures and parts.
void LoadSearchPaths();
} // namespace RX_MAIN

/// The size of new shapes in millimetres, as the settings have it.
double baseSize();
