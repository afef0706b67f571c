#pragma once
// The page of the settings dialog for a game controller: the ranges of its axes and the numbers of its buttons.

class MainWindow;
class SettingsPage;

void joystickPage(SettingsPage &page, MainWindow &window);
