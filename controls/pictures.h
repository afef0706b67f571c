#pragma once
// The pictures of buttons and menus, found by a relative name such as "toolbar/htop".

#include <QIcon>
#include <QStringList>

/// Looks for an own drawing of that name (data/pictures/NAME.svg), then in the table data/pictures/names.txt,
/// which leads to another drawing or to an icon of the Breeze theme, whatever theme the desktop has. A name that is
/// in neither may be that of a Breeze icon itself.
/// All take the colours of the palette in use and are sharp at any size. Letter case doesn't matter.
namespace Pictures
{

/// Where there is no picture, the text is drawn small in its place, so that no button is ever blank.
QIcon icon(const QString &name, const QString &text = {});

/// Whether there is a real picture of that name.
bool exists(const QString &name);

/// All names that lead to a picture.
QStringList names();

} // namespace Pictures
