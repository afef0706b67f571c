#pragma once
// Part files on their way into the scene, and what the user does with a whole part and a file of the palette.

#include <QString>

namespace Furnishing
{

/// A new part below `parent`, named after its file, in the file's size, whatever size the parts around it have;
/// negative when it cannot be read. Files that were read lately are kept, so all parts of one file share their meshes
/// and pictures.
int loadPart(int parent, const QString &file);

/// What stood or hung on a part goes into its file with it, as a copy takes it along.
void takeCompany(int part);
/// Where the part has been put, that is there by itself again.
void setCompanyFree(int part);

/// After it has come into the scene from this file, which the history has from now on.
void showAsSelected(int part, const QString &file);

/// Whether the selected part can be exchanged for that of the file.
bool canChangeParts(const QString &file);
/// The part of the file takes the place of the selected one, with its ids and opening, in one step. It has its own
/// size, and its back where the old one's was.
void Mai_ChangeParts(const QString &file);

} // namespace Furnishing
