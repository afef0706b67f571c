#pragma once
// What the editors of lights have buttons for. Each asks what it needs, tells what went wrong, and makes one step of
// undo unless a dialog has one open.

#include <QString>
#include <span>

class QWidget;

namespace LIT_MAIN
{
/// The new light, or -1.
int addLight(QWidget *owner);
/// Only lights of the scene that are not protected.
bool canRemove(int light);
void renameLight(QWidget *owner, int light);
void deleteLight(QWidget *owner, int light);
void switchLights(std::span<const int> lights, bool on);

bool hasLightFiles();
void loadLights(QWidget *owner);
void saveLights(QWidget *owner);
} // namespace LIT_MAIN
