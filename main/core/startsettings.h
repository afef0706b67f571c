#pragma once
// The stored settings on their way into the engine.

/// Gives the stored settings to the engine and the program; missing ones are written with their defaults.
void Mai_LoadSettings();
/// The part of it that the settings dialog can change; the way of walking stays as the user has it.
void applyChosenSettings();
/// The part of it that tells how spot lights fall off.
void Mai_InitializeSpotLightSetting();

namespace RX_MAIN
{
/// Gives the engine the folders in which the user has it look for textures and parts.
void LoadSearchPaths();
} // namespace RX_MAIN

/// The size of new shapes in millimetres, as the settings have it.
double baseSize();
