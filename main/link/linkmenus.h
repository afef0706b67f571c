#pragma once
// What needs a partner: the commands, which are grey without one, and the `FloorPlanProgram` for the areas below.

class Link;

void connectLinkMenus(Link &link);
/// `partners` is the sum of the `LinkTarget`s that run.
void showPartners(Link &link, int partners);
void forgetPartners();
