#pragma once
// Plug-ins and wizards make parts that can be edited again by them. Each kind registers itself in its own file:
//
//     static const PartMaker plugins(isPluginPart, editPluginPart);

class PartMaker
{
public:
    /// `edit` joins the undo record that is open, and is false when nothing has changed.
    PartMaker(bool (*hasMade)(int part), bool (*edit)(int part));
    /// The one that has made the part and can run here, else null.
    static const PartMaker *of(int part);

    bool (*const hasMade)(int part);
    bool (*const edit)(int part);
};
