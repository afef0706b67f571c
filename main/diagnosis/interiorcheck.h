#pragma once
// The interior check: the user clicks a room and names a member of the family, and the floor-plan program judges
// whether the room's textures suit that person's taste.

#include <QImage>
#include <functional>
#include <optional>
#include <vector>

class QWidget;

struct PlacedTexture {
    QString file, place; // the name of the shape that carries it
    bool operator==(const PlacedTexture &) const = default;
};
struct InteriorQuestion {
    int roomId = -1;
    QString person;
    std::vector<PlacedTexture> textures;
};
struct InteriorVerdict {
    QString text;
    QImage picture; // may be null
};

/// The link sets this while there is a floor-plan program. Nothing: the user has been told why.
inline std::function<std::optional<InteriorVerdict>(const InteriorQuestion &)> g_CheckInterior;

/// In this mode a click on a room begins its check.
void SetInteriorDiagMode(bool on);

/// One for each textured face of the part, then of its children.
std::vector<PlacedTexture> texturesOf(int part);

namespace Diag_ICGuide
{
/// Tells what to click, unless the user has switched that off.
void Execute(QWidget *owner);
} // namespace Diag_ICGuide

namespace Diag_ICProfileSelect
{
/// The person's name; nothing when the user cancels.
std::optional<QString> Execute(QWidget *owner);
} // namespace Diag_ICProfileSelect

namespace Diag_ICResult
{
void Execute(QWidget *owner, const InteriorVerdict &verdict);
} // namespace Diag_ICResult
