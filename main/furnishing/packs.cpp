// Packs change much at once: the inside of the house or of one room, its outside, or the time of day. A pack is a
// picture, and the file that the list "stylewith.qwm" beside it pairs with that.

#include "HostUtil/shellservices.h"
#include "engine/materials.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "engine/views.h"
#include "main/core/fittingstyle.h"
#include "main/core/floorplanprogram.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/core/undoinfo.h"
#include "main/foundation/appstate.h"
#include "main/foundation/events.h"
#include "main/furnishing/cargo.h"
#include "main/furnishing/laying.h"
#include "main/furnishing/sides.h"
#include "main/lights/presets.h"
#include "main/mainwindow/mainwindow.h"
#include "main/palette/libraryfolders.h"
#include "main/palette/palettebrowser.h"
#include "main/palette/recommendations.h"
#include "main/parts/picking.h"
#include "main/uistate/layers.h"
#include "main/uistate/uictl.h"
#include "main/views/shasen.h"
#include "platform/files.h"
#include "platform/inifile.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace Furnishing
{
namespace
{
// Passed in place of a room number. In an optional it is still a value, unlike the empty one that
// means no room was hit.
constexpr int WholeHouse = -1;

// The picture's folder and name select the materials, while the style file drives the fittings. If
// the materials fail, neither the fittings nor the remembered style change.
bool changeInterior(const QString &picture, const QString &style, int room)
{
    const QFileInfo file(picture);
    // Has to exist before the materials change; keep() is reached only once they have.
    const LooksAroundCorners corners;
    if ((room == WholeHouse ? Qmi_SetInterMaterial(file.path(), file.fileName())
                            : Qmi_SetInterMaterialEx(file.path(), file.fileName(), room)) < 0)
        return false;
    corners.keep();
    CommandForm::ChangeFittingsByStyle(style, room);
    g_AppState.SetInteriorStyle(style);
    return true;
}

// Walks every part from 0 on and gives each shape with that name, so one name can stand for many
// walls. Parts that are no building elements drop out in the condition of the inner loop.
std::vector<DropInfo> shapesOfHouseNamed(const QString &name)
{
    std::vector<DropInfo> shapes;
    for (int part = 0; part >= 0; part = Qmi_GetNextPartsIndex(part))
        for (int model = Qmi_GetPartsModelIndex(part), shape = 0;
             isBuildingElement(part) && shape < Qmi_GetShapeNum(model); ++shape)
            if (Qmi_GetShapeName(model, shape) == name)
                shapes.push_back({part, shape});
    return shapes;
}

/// The style names a material for each name of shapes, as that of an interior pack does. Gives the materials that were
/// missing, or nothing when the style or all of them could not be read.
std::optional<QStringList> dressOutside(const QString &path)
{
    QFile file(path);
    // A file that cannot be opened reads as empty text. It then has no names, and the comparison
    // at the end gives nothing.
    const IniFile style = IniFile::fromText(file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString());
    const QStringList names = style.keys(u"*"_s);
    QStringList missing;
    for (const QString &name : names) {
        // Materials are named relative to the folder of the style file.
        const QString wanted = style.text(u"*"_s, name), material = findFile(QFileInfo(path).path() + u'/' + wanted);
        const std::vector<DropInfo> shapes = shapesOfHouseNamed(name);
        if (!(paletteOfFile(material) == PaletteKind::Color ? Mai_ApplyDroppedColor(shapes, {material})
                                                            : exchangeTexture(shapes, QDir::cleanPath(material))))
            missing += QFileInfo(wanted).completeBaseName();
    }
    // Must be counted before the duplicates go. If three names all want the same missing file, 3 <
    // 3 is false and the pack has failed; counted afterwards, 1 < 3 would pass for a success.
    const bool changed = missing.size() < names.size();
    missing.removeDuplicates();
    return changed ? std::optional(missing) : std::nullopt;
}

// A running floor-plan program takes over the whole change and reports no single materials, so its
// success is an empty list.
std::optional<QStringList> changeExterior(const QString &style)
{
    g_AppState.SetExteriorStyle(style);
    FloorPlanProgram *plan = FloorPlanProgram::running;
    return !plan ? dressOutside(style) : plan->changeExterior(style) ? std::optional(QStringList()) : std::nullopt;
}

// All packs pass through here, and each failure is told to the user, so callers get no result. The
// room matters for interior packs alone.
void apply(PaletteKind kind, const QString &picture, int room)
{
    const bool light = kind == PaletteKind::LightPack, inside = kind == PaletteKind::InteriorPack;
    if (!mayFurnish())
        return;
    // A light pack needs no building; the others have nothing to change without one.
    if (!light && RX_MAIN::FindChildByWorkId(0) < 0)
        return RX_UICTL::ShowStatusMessage(u"間取りから作成した建物が必要です。"_s);
    const QString style = GetStyleFileName(QFileInfo(picture).path(), QFileInfo(picture).fileName());
    UndoRecord record(light ? QME_UNDO_LIGHT_AND_BACK : QME_UNDO_EXCHANGE, light    ? u"昼夕夜設定"_s
                                                                           : inside ? u"内装一括変更"_s
                                                                                    : u"外装一括変更"_s);
    // Nothing means failure, an empty list full success, and names a change that went through
    // except for those materials. Only the first leaves the undo record without keep().
    std::optional<QStringList> missing;
    if (style.isEmpty())
        return tellUnreadable();
    if (!light && !inside)
        missing = changeExterior(style);
    else if (light ? LIT_MAIN::applyLightPack(style) : changeInterior(picture, style, room))
        missing.emplace();
    if (!missing)
        return tellUnreadable();
    record.keep();
    emit events().sceneChanged();
    RX_UICTL::ChangeMode(g_MainMode);
    RX_MAIN::RedrawAllPanes();
    RX_UICTL::ShowStatusMessage(
        u"「%1」に変更しました"_s.arg(ObjForm::GetTabName(QFileInfo(picture).completeBaseName())) +
        (missing->isEmpty() ? QString() : u"（見つからない素材: %1）"_s.arg(missing->join(u'、'))));
}

// Asks the setting anew at each call, so a pack picked up for one room changes the whole house if
// the setting has changed by the time of the drop.
bool goesIntoRoom(PaletteKind kind) { return kind == PaletteKind::InteriorPack && !interiorPackChangesWholeHouse(); }

class PackCargo : public Cargo
{
public:
    PackCargo(PaletteKind kind, const QString &picture) : m_kind(kind), m_picture(picture), m_asking(goesIntoRoom(kind))
    {
        if (m_asking)
            RX_UICTL::ShowStatusHint(u"内装を変える部屋を選んでください"_s);
    }
    // Clears the hint only while it is still up, as after a drag that ended without a drop.
    ~PackCargo() override
    {
        if (m_asking)
            RX_UICTL::ShowStatusMessage({});
    }
    void drop(const PaneSpot &spot) override
    {
        // Comes first, so that the destructor does not wipe the message that the drop leaves in
        // the status bar.
        m_asking = false;
        // Tests whether there is a value and not the number, so room 0 and WholeHouse both pass.
        if (const auto room = goesIntoRoom(m_kind) ? roomAt(spot.pane, spot.position) : WholeHouse)
            apply(m_kind, m_picture, *room);
        else
            RX_UICTL::ShowStatusMessage(u"そこには部屋がありません"_s);
    }

private:
    const PaletteKind m_kind;
    const QString m_picture;
    bool m_asking; // the status bar asks for a room
};

/// The palette marks the pack that the house wears.
void followUndo()
{
    // After an undo, the step that could be redone is the one just taken back. Interior and
    // exterior packs share one type of step, so undoing either clears the mark in both palettes.
    const UndoType undone = g_UndoInfo.RedoType();
    if ((paletteType() == PaletteKind::LightPack && undone == QME_UNDO_LIGHT_AND_BACK) ||
        ((paletteType() == PaletteKind::ExteriorPack || paletteType() == PaletteKind::InteriorPack) &&
         undone == QME_UNDO_EXCHANGE))
        paletteBrowser().deselect();
}

const AreaCommands commands([](Actions &, MainWindow &window) {
    // With the window as context, the connection ends when the window is destroyed.
    QObject::connect(&events(), &ProgramEvents::historyChanged, &window, followUndo);
});
} // namespace

std::unique_ptr<Cargo> packCargo(PaletteKind kind, const QString &file)
{
    return std::make_unique<PackCargo>(kind, file);
}

// False means that nothing was done because the pack needs a room, which packCargo finds through a
// drop. True means only that the pack was handled, even if it could not be read.
bool applyPack(PaletteKind kind, const QString &file)
{
    if (!goesIntoRoom(kind))
        apply(kind, file, WholeHouse);
    return !goesIntoRoom(kind);
}

} // namespace Furnishing
