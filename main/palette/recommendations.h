#pragma once
// The list beside the palette's row that narrows parts and textures to somebody's taste, and marks the packs that suit
// it. One choice serves all palettes; it is the setting "Others" / "SelectedFamily".

#include <QString>

/// The name by which the catalogue knows the chosen person or filter; "すべて" when there is none.
QString GetFamilyNameText();
/// Shows everything again, so that an item that was just added is seen.
void Pal_ResetFamilyFilter();

/// Whether an interior pack goes onto the whole house with a click ("家全体"), or is dropped into a room ("部屋ごと").
bool interiorPackChangesWholeHouse();
