#pragma once
// The commands and hooks of the program that need a partner. Without one they are grey or empty.

class Link;

void connectLinkMenus(Link &link);
/// `partners` is the sum of the `LinkTarget`s that run.
void showPartners(Link &link, int partners);
void forgetPartners();
