#pragma once
// Which commands the main window has, and where in its menus they stand.

#include <span>

struct ActionRow {
    enum Kind {
        Cmd,   // runs a command
        Check, // on or off
        One,   // one of its array is on: SplitAMenu(0), SplitAMenu(1) …
        Sub,   // a submenu, up to its End
        End,
        Line, // separator
        List, // entries made at run time, numbered from the one named here
        Key,  // a command without an entry, reached by its key
        Tool, // a command that stands in toolbars only
        Mark, // the same, with a check mark
    };
    enum Start {
        Shown,
        Hidden, // not in this edition, or until its area shows it
        Free,   // shown, and its toolbar button works even while its menu is switched off
    };

    Kind kind;
    const char *name = "";
    const char *caption = "";
    const char *shortcut = nullptr;
    Start start = Shown;
};

std::span<const ActionRow> actionRows();
