// Loads every generated file and holds it to what the palettes, the search and the parts list expect.

#include "HostUtil/partsinfo.h"
#include "HostUtil/scenerecords.h"
#include "engine/files.h"
#include "engine/session.h"
#include "library/assembly.h"
#include "platform/codepage.h"
#include "platform/inifile.h"
#include "platform/library.h"

#include <gmock/gmock.h>
#include <numeric>
#include <set>

using namespace Qt::StringLiterals;

namespace
{
QString inLibrary(const QString &path) { return generatedFolder() + u"/library/"_s + path; }

QStringList filesIn(const QString &folder, const QString &patterns)
{
    QStringList files;
    // The patterns are parted by spaces. The order of the files is not defined, and a folder that
    // does not exist gives an empty list, which the tests that expect a count will notice.
    for (QDirIterator all(folder, patterns.split(u' '), QDir::Files, QDirIterator::Subdirectories); all.hasNext();)
        files += all.next();
    return files;
}

bool isStyle(const QString &text)
{
    return u"キュート ナチュラル エレガント カジュアル 和 シック アジアン クラシック モダン ニュートラル"_s.split(u' ')
        .contains(text);
}

/// In the widths of a Japanese one; the thumbnails of the palette have room for so many.
double lettersOf(const QString &name)
{
    // Characters below 128 count half: "A4棚" is 0.5 + 0.5 + 1 = 2.
    return std::accumulate(name.begin(), name.end(), 0.0,
                           [](double sum, QChar sign) { return sum + (sign.unicode() < 128 ? 0.5 : 1); });
}

// Counts the part with all its descendants, so the limits below hold for the whole thing and not
// just for its topmost model.
int trianglesOf(int part)
{
    int count = 0;
    for (int model = Qmi_GetPartsModelIndex(part), shape = 0; shape < Qmi_GetShapeNum(model); ++shape) {
        PolygonMesh mesh;
        Qmi_GetPrimitivePolygon(model, shape, -1, mesh);
        // A polygon of n corners makes n - 2 triangles: a quadrangle counts as 2.
        for (const PolygonFace &face : mesh.faces)
            count += int(face.corners.size()) - 2;
    }
    for (int i = 0; i < Qmi_GetChildPartsNum(part); ++i)
        count += trianglesOf(Qmi_GetChildPartsIndex(part, i));
    return count;
}

/// The mean step between two columns.
double stepBetween(const QImage &picture, int a, int b)
{
    // Compares grey values row by row. The absolute difference keeps lighter and darker rows from
    // cancelling out.
    double sum = 0;
    for (int y = 0; y < picture.height(); ++y)
        sum += std::abs(qGray(picture.pixel(a, y)) - qGray(picture.pixel(b, y)));
    return sum / picture.height();
}

// GoogleTest builds this anew for each test, so every test begins with its own engine.
struct Library : testing::Test {
    Engine engine;
};
} // namespace

// Each part is loaded and checked by itself, while the sets and the map gather what can only be
// judged over all of them: that names and numbers are unique, that shapes vary and that each style
// is well supplied.
TEST_F(Library, EveryPartCarriesWhatItsReadersNeed)
{
    std::set<std::array<int, 4>> forms;
    std::set<QString> names, numbers;
    std::map<QString, int> livingRoom;
    for (const QString &file : filesIn(inLibrary(u"PARTS"_s), u"*.q3d"_s)) {
        SCOPED_TRACE(file.toStdString());
        // Runs before each file, so that a part is not judged together with those loaded before
        // it.
        Qmi_Initialize();
        LoadInfo info;
        const int part = Qmi_LoadFile(0, file, &info);
        ASSERT_GT(part, 0);
        const QString name = QFileInfo(file).completeBaseName();
        const QStringList texts = ReadExtendPartsInfo(part).value_or(ExtendPartsInfo()).strings;
        // Has to end the test on failure, since texts up to index 14 are read below.
        ASSERT_EQ(texts.size(), 15);
        QByteArray header;
        QString maker;
        AttributeText attribute;
        EXPECT_GE(Qmi_GetExtendBlockData(file, -1, 321, header), 0);
        EXPECT_TRUE(Qmi_GetFileAttribute(file, maker, attribute) && attribute.name == name);
        EXPECT_TRUE(texts[0] == name && isStyle(texts[9]) && !info.comment.isEmpty());
        // What customers read; the words for the search stand apart.
        EXPECT_TRUE(texts[7].endsWith(u'。') && !texts[7].contains(u'　') && texts[14].isEmpty());
        // Text 10 decides whether the part has a maker. If it does, texts 2, 8 and 12 must be
        // filled as well; if not, they must be empty.
        const bool made = !texts[10].isEmpty();
        EXPECT_FALSE(made && file.contains(u"人物"));
        for (const int ofTheMaker : {2, 8, 12})
            EXPECT_EQ(texts[ofTheMaker].isEmpty(), !made);
        // The number is entered only for parts with a maker. The others all have an empty one and
        // would otherwise count as duplicates.
        EXPECT_TRUE(names.insert(name).second && (!made || numbers.insert(texts[12]).second));
        EXPECT_TRUE(Qmi_GetUnloadedImages().empty());
        // Adds 0 or 1, so a style gets its entry even from a part of another palette. One that has
        // nothing for the living room is then found by the count at the end.
        livingRoom[texts[9]] += file.contains(u"ﾘﾋﾞﾝｸﾞ") || file.contains(u"ｶｰﾃﾝ･ﾗｸﾞ");

        Box3 box;
        Qmi_GetPartsDefBoundary(part, box);
        // Cut down to whole numbers: parts that differ by less may count as the same form.
        const glm::ivec3 size(box.max - box.min);
        // The lowest point is either at the floor or clearly away from it: 0.02 and 40 pass, 1
        // does not.
        EXPECT_FALSE(std::abs(box.min.z) > 0.05 && std::abs(box.min.z) < 2.5) << "stands beside the floor";
        const int triangles = trianglesOf(part);
        // Parts with equal size and an equal number of triangles count as one form, so copies
        // under other names do not help to reach the 200.
        forms.insert({size.x, size.y, size.z, triangles});
        const bool large = file.contains(u"/Exterior/") || file.contains(u"/98STYLE/") || name.contains(u"セット") ||
                           name.contains(u"壁面");
        EXPECT_LT(triangles, large ? 10000 : 5000);
        // These hang from their origin, so their top has to lie at height 0.
        if (file.contains(u"/Tenjo/") || file.contains(QRegularExpression(u"照明/0[1-4]"_s))) {
            EXPECT_NEAR(box.max.z, 0, 0.5);
        }
        PartsLightInfo lamp;
        // Holds in both directions: every part in this folder carries such a light, and no part
        // elsewhere does.
        EXPECT_EQ(Qmi_GetExtendLightInfoEx(part, lamp) == 0 && lamp.effectLayer == 1, file.contains(u"/Shomei/"));
        // Asks for the word in the name only of parts in the folder of stairs.
        EXPECT_TRUE(name.contains(u"階段") || !file.contains(u"/Stairs/"));
        if (file.contains(u"/17部屋/")) {
            int id = 0, flags = 0;
            EXPECT_GT(Qmi_GetChildPartsNum(part), 1);
            Qmi_GetWorkPartsID(Qmi_GetChildPartsIndex(part, 0), id, flags);
            // The first child must be a fitting with the id -1. The test of the houses passes over
            // fittings with this id.
            EXPECT_TRUE(id == -1 && flags == FittingFlag);
        }
        // Nine Japanese characters, or eighteen of half width.
        EXPECT_LE(lettersOf(name), 9);
        if (name.endsWith(u"吊元")) {
            // One of the two replacements changes nothing and finds the file itself; the other
            // finds its mirrored partner. So neither side can exist alone.
            EXPECT_TRUE(QFile::exists(QString(file).replace(u"右吊元"_s, u"左吊元"_s)) &&
                        QFile::exists(QString(file).replace(u"左吊元"_s, u"右吊元"_s)));
        }
        if (file.contains(u"/Door/") || file.contains(u"/Window/")) {
            EXPECT_LT(size.y, 200);
            // Doors and windows must have an action to play. The window with this name is the one
            // exception, as it is fixed.
            EXPECT_TRUE(Qmi_QueAction(part) >= 0 || name == u"はめ殺し窓");
            // The sound is stored as a path relative to the library, so it is looked up there.
            for (const int leaf : Qmi_GetActionRoute(part))
                EXPECT_TRUE(QFile::exists(inLibrary(Qmi_GetSound(Qmi_GetPartsModelIndex(leaf), 0))));
        }
    }
    // Judged after the loop, when all files have been seen. Ten is the number of styles that
    // `isStyle` knows.
    EXPECT_GE(forms.size(), 200u);
    EXPECT_EQ(livingRoom.size(), 10u);
    for (const auto &[style, count] : livingRoom)
        EXPECT_GE(count, 6) << style.toStdString();
}

TEST_F(Library, TexturesTileAndHaveRealSizesAndColoursTheirNames)
{
    const QStringList textures = filesIn(inLibrary(u"TEXTURE"_s), u"*.qtb *.qtm"_s);
    EXPECT_GE(textures.size(), 100);
    for (const QString &file : textures) {
        SCOPED_TRACE(file.toStdString());
        Vec2 tile;
        QString style;
        ASSERT_EQ(ReadTexture(Qmi_CreateTexture(file), tile), 0);
        Qmi_QTBGetAttributeData(*OpenQTB(file), u"スタイル"_s, style);
        EXPECT_TRUE(tile.x >= 100 && isStyle(style) && QFileInfo(file).dir().exists(u"tabname.txt"_s));
        EXPECT_LE(lettersOf(QFileInfo(file).completeBaseName()), 7);
        // The format is named because Qt does not know these file endings.
        const QImage upright(file, "bmp");
        // The turned picture has its rows as columns, so the same steps check the seam between top
        // and bottom and the height too.
        for (const QImage &picture : {upright, upright.transformed(QTransform().rotate(90))}) {
            // Tells whether the width is a power of two. A picture that could not be read has the
            // width 0, which fails as well and ends the test before any pixel is read.
            ASSERT_TRUE(std::has_single_bit(unsigned(picture.width())));
            // In a tiled picture the last column lies beside the first. The step between them may
            // be little greater than the largest one inside: if that is 10, up to 14 is accepted.
            // The added 1 leaves some room to pictures of almost one colour.
            double largest = 0;
            for (int x = 1; x < picture.width(); ++x)
                largest = std::max(largest, stepBetween(picture, x - 1, x));
            EXPECT_LE(stepBetween(picture, 0, picture.width() - 1), 1.3 * largest + 1);
        }
    }
    const QStringList colours = filesIn(inLibrary(u"COLOR"_s), u"*.rxc *.qtm"_s);
    EXPECT_GE(colours.size(), 80);
    // The name stored in a colour must equal that of its file.
    for (const QString &file : colours) {
        ColorRecord record;
        QString name;
        EXPECT_TRUE(Qmi_LoadColorFile(file, record, name) == 0 && name == QFileInfo(file).completeBaseName());
    }
}

TEST_F(Library, PacksArePairedWithTheirPicturesAndNameFilesThatExist)
{
    const QStringList packs =
        filesIn(inLibrary(u"Changer"_s), u"*.ini"_s) + filesIn(inLibrary(u"LightAndBack"_s), u"*.ini"_s);
    EXPECT_EQ(packs.size(), 43);
    for (const QString &file : packs) {
        SCOPED_TRACE(file.toStdString());
        const QFileInfo pack(file);
        QFile pairs(pack.path() + u"/stylewith.qwm"_s);
        // Cutting off three letters leaves the dot, so "x.ini" leads to "x.bmp", which must be a
        // readable picture.
        ASSERT_TRUE(pairs.open(QIODevice::ReadOnly) && !QImage(file.chopped(3) + u"bmp"_s).isNull());
        // The list of pairs is in code page 932, unlike the packs of styles, which are decoded as
        // UTF-8 below. Both places of %1 are filled with the same name.
        EXPECT_TRUE(fromCp932(pairs.readAll()).contains(u"%1.bmp, %1.ini"_s.arg(pack.baseName())));
        // A background marks a pack of light and sky. It is complete once both can be loaded, and
        // the checks for styles do not apply to it.
        if (const QString sky = IniFile(file).text(u"Background"_s, u"Filename"_s); !sky.isEmpty()) {
            EXPECT_TRUE(Qmi_LoadLightFile(file) == 0 && Qmi_SetBackImage(inLibrary(sky)) == 0);
            continue;
        }
        QFile text(file);
        ASSERT_TRUE(text.open(QIODevice::ReadOnly));
        const IniFile style = IniFile::fromText(QString::fromUtf8(text.readAll()));
        // Packs for the outside must at least cover the outer wall, all others the floor.
        EXPECT_TRUE(style.contains(u"*"_s, file.contains(u"/外装/") ? u"外壁"_s : u"床"_s));
        // Each entry names a file, sought from the pack's own folder.
        for (const QString &shape : style.keys(u"*"_s))
            EXPECT_TRUE(pack.dir().exists(style.text(u"*"_s, shape)));
    }
    for (const QString &file : filesIn(inLibrary(u"Light"_s), u"*.qlt"_s))
        EXPECT_EQ(Qmi_LoadLightFile(file), 0);
}

TEST_F(Library, HousesHaveRoomsWithViewsAndAWalkThatMeetsNoWall)
{
    const QStringList houses = filesIn(samplesFolder(), u"*.q3d"_s);
    EXPECT_EQ(houses.size(), 3);
    for (const QString &file : houses) {
        SCOPED_TRACE(file.toStdString());
        // Success is 0 here, whereas a part loaded under part 0 returned its own index, which is
        // above 0.
        ASSERT_EQ(Qmi_LoadFile(-1, file), 0);
        EXPECT_EQ(Qmi_GetWizardPartsNumEx(2), 1);
        QStringList rooms;
        // Visits the parts from 0 on until the next index is negative. The views that parts carry
        // give the names of the rooms.
        for (int part = 0; part >= 0; part = Qmi_GetNextPartsIndex(part))
            if (const std::optional<View> view = GetPartsView(part))
                rooms += view->name;
        for (const QString &room : u"玄関 廊下 リビング 浴室 トイレ"_s.split(u' '))
            EXPECT_TRUE(rooms.contains(room)) << room.toStdString();

        for (const ViewName &registered : Qmi_GetViewNames(1))
            EXPECT_FALSE(rooms.contains(registered.name)) << "listed twice: " << registered.name.toStdString();

        for (int part = 0; part >= 0; part = Qmi_GetNextPartsIndex(part))
            if (int id = 0, flags = 0; Qmi_GetWorkPartsID(part, id, flags) >= 0 && id != -1 && flags & FittingFlag) {
                constexpr double Reach = 400; // from one side of every wall to the other
                Box3 box;
                Qmi_GetPartsDefBoundary(part, box);
                // A line through the middle of the fitting along its own Y, 400 to each side. The
                // far end has to be computed before the near one is moved, as it starts from the
                // same centre.
                Vec3 ends[] = {(box.min + box.max) / 2.0, {0, 0, 0}};
                ends[1] = ends[0] + Vec3(0, Reach, 0);
                ends[0].y -= Reach;
                Qmi_TransferPoints(ends, part, 0);
                // Hits on other shapes, and walls beyond the end of the line, do not matter. A
                // wall within it means that the door or window has no opening behind it.
                for (const PickHit &hit : Qmi_Select(0, {ends[0], ends[1] - ends[0]}))
                    EXPECT_TRUE(Qmi_GetShapeType(hit.model, hit.shape) != int(ShapeKind::Wall) ||
                                hit.distance > glm::distance(ends[0], ends[1]))
                        << "a wall behind " << Qmi_GetPartsName(part).toStdString();
            }

        constexpr int Path = 2;
        double total = 0;
        ASSERT_GE(Qmi_GetPathTime(Path, total), 0);
        View before, now;
        // Gives the first step its starting point; afterwards the loop hands each view on to the
        // next step.
        Qmi_GetViewByTime(Path, 0, before);
        Qmi_SetupPathAction(Path);
        for (double time = 0.25; time < total; time += 0.25, before = now) {
            // The scene is brought to this moment before the ray is cast, so that whatever the
            // path moves stands where the walker would meet it.
            Qmi_SetDisplayTime(time);
            Qmi_DealWithPathAction(Path, time);
            Qmi_GetViewByTime(Path, time, now);
            // The ray runs from the last eye to the present one. If that is 300 long, a hit at 250
            // is an obstacle, while one at 320 lies ahead and is left to a later step.
            for (const PickHit &hit : Qmi_Select(0, {before.eye, now.eye - before.eye}))
                EXPECT_GT(hit.distance, glm::distance(before.eye, now.eye))
                    << Qmi_GetPartsName(hit.part).toStdString() << " at " << time << " s";
        }
    }
}

// The lines have a size of two numbers, an unknown colour, an unknown variable and an unknown
// first word. Faults thrown by a scope name no line themselves, so this also checks that the place
// is put in front on their way out.
TEST_F(Library, AFaultInATableNamesItsLine)
{
    workshop::Dice dice(1);
    for (const char *text :
         {"box a 白 0,0,0 1,2", "box a 無い色 0,0,0 1,2,3", "box a 白 0,0,unknown 1,2,3", "nothing"}) {
        const auto line = workshop::Line::fromText(QString::fromUtf8(text), u"table:7"_s);
        EXPECT_THAT([&] { workshop::Assembly().add(line, workshop::Scope(dice)); },
                    testing::ThrowsMessage<workshop::LibraryFault>(testing::StartsWith("table:7: ")));
    }
}
