/*
 * Turns one part of the design into a file among the favourites, and gives one part file the light
 * of another. The menu command asks for a name, lets pathFor settle the path and calls
 * saveAsPartFile, which works in two passes: it writes the part to a scratch file from the
 * design's engine, then loads that into a Workbench to move, describe, photograph and save it.
 * Part numbers belong to the engine that is current, so everything needed from the design is
 * measured before the Workbench opens.
 */
#include "main/furnishing/ownparts.h"

#include "HostUtil/extendblocks.h"
#include "HostUtil/partsattributes.h"
#include "engine/engineaside.h"
#include "engine/loadsave.h"
#include "engine/materials.h"
#include "engine/pictures.h"
#include "engine/session.h"
#include "engine/views.h"
#include "main/core/partqueries.h"
#include "main/core/sceneobject.h"
#include "main/foundation/product.h"
#include "main/foundation/state.h"
#include "main/foundation/workfolder.h"
#include "main/furnishing/mount.h"
#include "main/furnishing/outside.h"
#include "main/furnishing/partfile.h"
#include "main/mainwindow/mainwindow.h"
#include "main/output/thumbnail.h"
#include "main/palette/libraryfolders.h"
#include "main/palette/srch_main.h"
#include "main/parts/partcontent.h"
#include "main/uistate/uictl.h"
#include "platform/files.h"
#include "platform/newfile.h"

#include <QDir>
#include <QInputDialog>
#include <QMessageBox>
#include <QPushButton>
#include <QRegularExpression>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace Furnishing
{
namespace
{
// While one exists, engine calls work on its own scene. The scope refers to the engine, so
// m_engine has to be declared first: it is then built before the scope and destroyed after it.
class Workbench
{
public:
    // Runs after both members are built, so it prepares the new engine and not that of the design.
    Workbench() { Qmi_Initialize(); }

private:
    Engine m_engine;
    EngineScope m_scope{m_engine};
};

// The list grows while it is walked, hence an index, as iterators would not survive push_back. The
// order is level by level with the top first: 4 with children 7 and 9, and 8 below 7, gives 4, 7,
// 9, 8.
std::vector<int> treeOf(int top)
{
    std::vector<int> parts{top};
    for (size_t i = 0; i < parts.size(); ++i)
        for (int child = 0; child < Qmi_GetChildPartsNum(parts[i]); ++child)
            parts.push_back(Qmi_GetChildPartsIndex(parts[i], child));
    return parts;
}

/// The point of the part that becomes the origin of its file, and how high that is above the floor then.
struct BasePoint {
    Vec3 point{};
    double height = 0;
};
/// One that the user has set within the part stays. Else it is the middle of the foot, as in the library, or of the top
/// of what hangs from a ceiling; on a wall it is as high as it was.
BasePoint basePointOf(const SceneObject &part)
{
    constexpr double Play = 1;
    const Box3 box = part.ownBox();
    const Hold::Kind hold = holdOf(part).kind;
    // isSet holds when the box encloses or touches the origin on all three axes, give or take
    // Play. A box from 0 to 600 passes; one from 200 to 800 in x does not, and takes its middle,
    // 500.
    const bool isHeld = hold == Hold::Standing || hold == Hold::OnWall,
               hangs = !isHeld && box.max.z < Play && box.min.z < -Play,
               isSet = glm::all(glm::lessThan(box.min, Vec3(Play))) && glm::all(glm::greaterThan(box.max, Vec3(-Play)));
    const double above = heightOnWall(part);
    const Vec3 middle = (box.min + box.max) / 2.0, point = isSet ? Vec3(0)
                                                                 : Vec3(middle.x, middle.y,
                                                                        hangs       ? box.max.z
                                                                        : above > 0 ? 0
                                                                                    : box.min.z);
    // Raises the origin by as much as the foot lies below it. With box.min.z -300, point.z 0,
    // scale 2 and above 0, the height is 600, and the foot rests on the floor.
    return {point, hangs ? 0 : above - (box.min.z - point.z) * part.realPlacement().scale.z};
}

// Sets the size, view and background of the perspective pane and does not put them back, so it
// belongs inside a Workbench.
QImage photograph()
{
    const QSize size = ThumbnailSize * 2;
    Qmi_SetScreenSize(PanePerspective, size.width(), size.height());
    Qmi_SetView2(CurrentView, 0, {.elevation = 20, .direction = -62, .fieldOfView = 25, .name = {}});
    Qmi_ViewWholePerspective(WholeScene);
    Qmi_SetBackColor(PanePerspective, QColor(222, 219, 213));
    return Qmi_RenderThumbnail(size);
}

/// A part that is there already may give its place to the new one. Nothing after Cancel.
std::optional<QString> pathFor(MainWindow &window, const QString &folder, const QString &name)
{
    const QString wanted = folder + u'/' + name + u".q3d"_s, there = findFile(wanted);
    if (there.isEmpty())
        return wanted;
    QMessageBox box(QMessageBox::Question, u"お気に入りのパーツに登録"_s,
                    u"「%1」はすでに登録されています。\n新しいパーツに置き換えますか？"_s.arg(name), {}, &window);
    box.setTextFormat(Qt::PlainText);
    const QAbstractButton *replacing = box.addButton(u"置き換える(&R)"_s, QMessageBox::AcceptRole);
    QPushButton *adding = box.addButton(u"別に登録(&A)"_s, QMessageBox::AcceptRole);
    box.setEscapeButton(box.addButton(u"キャンセル"_s, QMessageBox::RejectRole));
    // Enter then takes the choice that leaves the existing file alone.
    box.setDefaultButton(adding);
    box.exec();
    // An empty path from freeFileName is passed on as a value, which the caller treats as a
    // failure and not as Cancel.
    return box.clickedButton() == replacing ? std::optional(there)
           : box.clickedButton() == adding  ? std::optional(freeFileName(wanted))
                                            : std::nullopt;
}

/// What the user has made of a product of the library is no longer that of its maker, and has its own size.
void describeAsOwn(int part, const QString &name, const Vec3 &size)
{
    constexpr int Sizes[] = {5, 6, 7};
    AttributeText text;
    bool counted = false;
    if (const int attribute = Qmi_GetAttributeIndex(Qmi_GetPartsModelIndex(part));
        !name.isEmpty() && Qmi_GetAttribute(attribute, text, counted) >= 0) {
        text.name = name;
        Qmi_SetAttribute(attribute, text, counted);
    }
    // A local copy: the changes to it take effect only with UpdatePartsAttributeBlock at the end.
    // A part with an empty block gets no product data, though its model may have been renamed
    // above.
    PartsAttributeBlock block = *GetPartsAttributeBlock(part);
    if (block.strings.isEmpty())
        return;
    for (int axis = 0; axis < 3; ++axis)
        SetPartsAttribute(block, Sizes[axis], QString::number(qRound(size[axis])));
    if (!name.isEmpty())
        SetPartsAttribute(block, ItemName, name);
    SetPartsAttribute(block, ItemMaker, {});
    SetPartsAttribute(block, ItemSecondName, {}); // the maker's series
    UpdatePartsAttributeBlock(block, PartsInfoBlock);
}

void copyToUserParts(MainWindow &window)
{
    const int part = EditSelection.SelectedParts;
    bool accepted = false;
    QString name = QInputDialog::getText(&window, u"お気に入りのパーツに登録"_s, u"名前(&N)："_s, QLineEdit::Normal,
                                         Qmi_GetPartsName(part), &accepted);
    if (!accepted)
        return;
    // The name also becomes a file name, so a leading dot and characters that Windows forbids turn
    // into underscores: "a/b" becomes "a_b".
    name = name.trimmed().replace(QRegularExpression(uR"(^\.|[\\/:*?"<>|\x00-\x1f])"_s), u"_"_s);
    const QString folder = GetSpecialFolder(PaletteKind::Parts, SpecialFolderType::Favourites);
    const std::optional<QString> chosen = pathFor(window, folder, name.isEmpty() ? u"パーツ"_s : name);
    if (!chosen)
        return;
    const QString &path = *chosen;
    // An unchanged name is passed as empty, which leaves the product's own name alone. The
    // comparison uses the cleaned name, so a part called "A/B" that is accepted as it stands still
    // counts as renamed, to "A_B".
    if (path.isEmpty() || !QDir().mkpath(folder) ||
        !saveAsPartFile(part, path, name == Qmi_GetPartsName(part) ? QString() : name)) {
        QMessageBox::warning(&window, ProductTitle, u"お気に入りに登録できませんでした。"_s);
        return;
    }
    SRCH_MAIN::AddPartsToDB({path});
    showFavourite(path);
    RX_UICTL::ShowStatusMessage(u"「%1」をお気に入りに登録しました"_s.arg(QFileInfo(path).completeBaseName()));
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    actions.on("CopyToUserPartsMenu", [&window] { copyToUserParts(window); });
    actions.explain(
        "CopyToUserPartsMenu",
        u"パーツを1つ選ぶと登録できます。\n"
        "描いた形は、［パーツ階層］の［下層パーツの作成］で作った階層の中に描くと、1つのパーツになります。\n"
        "フロア切替モードでは、パーツ階層図でその階層を右クリックし、"
        "［このパーツ階層をフロアタブに表示］をオフにすると選べます。"_s);
});
} // namespace

bool saveAsPartFile(int part, const QString &path, const QString &name)
{
    // Removes itself with the scratch file on every way out of the function.
    const QTemporaryDir scratch(workFolder() + u"/part"_s);
    const QString plain = scratch.filePath(u"part.q3d"_s);
    const SceneObject source = SceneObject::Part(part);
    const Vec3 size = source.realPlacement().scale;
    const Box3 box = source.ownBox();
    const BasePoint base =
        Qmi_CheckAction(Qmi_GetPartsModelIndex(part)) ? BasePoint() : basePointOf(source); // it turns about that
    SceneData content;
    {
        // The inner block ends this before the Workbench opens, on failure too. The conditions
        // below depend on their order: the folder must be valid before anything is prepared in it,
        // and content is filled before it is written.
        const EngineAside aside;
        takeCompany(part);
        if (!scratch.isValid() || Qmi_PrepareSave(part, scratch.path(), true, content) < 0 ||
            writeModelFile(content, part, plain, {}) < 0)
            return false;
    }
    // From here on, part and source no longer name anything in the current engine; only copy and
    // object do.
    const Workbench bench;
    const int copy = Qmi_LoadFile(0, plain);
    if (copy < 0)
        return false;
    const SceneObject object = SceneObject::Part(copy);
    // The shift and the height in the placement belong together, as basePointOf worked out one for
    // the other. The placement names no rotation, so how the part was turned in the design does
    // not go into the file.
    PartContent(copy).shift(base.point, false);
    object.setPlacement({.position = {0, 0, base.height}, .scale = size});
    object.setLocked(false);
    Qmi_SetWorkPartsID(copy, -1, isFitting(copy) ? FittingFlag : 0);
    Qmi_SetPartsLayerDispSW(copy, false);
    // A mirrored part has a negative scale, yet its size must be positive: 600 wide at scale -2 is
    // entered as 1200.
    describeAsOwn(copy, name, (box.max - box.min) * glm::abs(size));
    // Has to follow describeAsOwn, which changes one of these blocks.
    for (const int block : {PhotoBlock, PartsInfoBlock, PartsFixedBlock, PartsMoreInfoBlock})
        copyExPartsInfoToHeadEx(copy, block);
    // The picture is taken as an argument, thus before the save and after every change to the
    // copy.
    return Qmi_SaveFile(copy, path,
                        {.comment = QFileInfo(path).completeBaseName(), .thumbnail = photograph(), .force = true}) >= 0;
}

bool Qmb_SetPartsLighting(const QString &source, const QString &target)
{
    const Workbench bench;
    LoadInfo info;
    const int from = Qmi_LoadFile(0, source), to = Qmi_LoadFile(0, target, &info);
    if (from < 0 || to < 0)
        return false;
    // The old light is removed from the whole tree of the target, since it may sit on any part.
    // Then the first part of the source that has such a block gives it to the top of the target. A
    // source without one leaves the target without one.
    for (const int block : {PartLightBlock, PartShadowBlock}) {
        for (const int part : treeOf(to))
            Qmi_DeletePartsExtendBlockEx(part, block);
        for (const int part : treeOf(from))
            if (copyPartsExtendBlockDataEx(block, part, to) > 0)
                break;
    }
    // The target is written only here, so a failed load leaves it untouched. Its comment, picture
    // and save option are carried over, the picture being read before the file is overwritten.
    return Qmi_SaveFile(to, target, {info.comment, readPicture(target), info.saveOption, true}) >= 0;
}

} // namespace Furnishing
