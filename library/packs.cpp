/*
 * Turns each style into sets of finishes for a room and a house. The variables of a style are
 * drawn into a Scope; the same Scope gives the texture paths of a pack's .ini and builds the scene
 * photographed for its .bmp, so list and picture agree. Each photograph initialises the engine
 * anew and builds its own scene there. The filters of family.ini are collected along the way and
 * written last.
 */
#include "library/packs.h"

#include "engine/materialblock.h"
#include "engine/session.h"
#include "library/assembly.h"
#include "library/output.h"
#include "library/scenery.h"
#include "library/studio.h"
#include "platform/filecontent.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace workshop
{
namespace
{
QImage photograph(const QString &design, const View &view, const Scope &scope, const QString &library,
                  const QSize &size)
{
    Qmi_Initialize();
    lightScene(u"01昼"_s, library);
    Assembly scene;
    SceneFinishes finishes;
    scene.add(Line::fromText(design), scope);
    scene.build(0, finishes);
    return photographScene(view, size);
}

struct PackKind {
    QString folder, design; // the design is that of its picture
    View view;
    std::vector<std::pair<QString, QString>> shapes; // their names, and the variables that name their finishes
    QStringList varied;                              // the variables of which the second pack takes others
};
const PackKind inside{u"内装"_s,
                      u"showroom"_s,
                      viewFrom({1300, -3300, 1450}, {-250, 0, 850}, 62),
                      {{u"床"_s, u"floor"_s},
                       {u"壁"_s, u"wall"_s},
                       {u"天井"_s, u"ceiling"_s},
                       {u"幅木"_s, u"trim"_s},
                       {u"建具枠"_s, u"trim"_s},
                       {u"建具"_s, u"wood"_s}},
                      {u"wall"_s, u"floor"_s}};
const PackKind outside{u"外装"_s,
                       u"cottage siding=facade tiles=roofing"_s,
                       viewFrom({7200, -9200, 3500}, {1150, -1700, 2250}, 46),
                       {{u"外壁"_s, u"facade"_s},
                        {u"外壁上部"_s, u"facade"_s},
                        {u"外壁バルコニー"_s, u"facade"_s},
                        {u"屋根"_s, u"roofing"_s},
                        {u"屋根面"_s, u"roofing"_s}},
                       {u"facade"_s, u"roofing"_s}};

/// Two of them, with the list that pairs them with their pictures.
void writePacksOfStyle(const PackKind &kind, const Line &style, const QString &library)
{
    // The & belongs to `name` alone; `folder` is a string of its own. It lies three levels below
    // the library, which is why the paths in the .ini begin with ../../../.
    const QString &name = style.word(0), folder = u"%1/Changer/%2/%3/"_s.arg(library, kind.folder, style.word(1));
    Dice dice(1);
    Scope scope = scopeOfStyle(name, dice);
    QStringList pairs;
    for (const QString &pack : {name + u'A', name + u'B'}) {
        QString text = u"[*]\r\n"_s;
        for (const auto &[shape, variable] : kind.shapes)
            text += u"%1=../../../%2\r\n"_s.arg(shape, finishNamed(scope.value(variable)).path);
        writeFile(folder + pack + u".ini"_s, text.toUtf8());
        writeFile(folder + pack + u".bmp"_s,
                  encoded(photograph(kind.design, kind.view, scope, library, {204, 128}), "bmp"));
        pairs += u"%1.bmp, %1.ini"_s.arg(pack);
        // Comes after the pack is written, so that A keeps the first values. For rooms B then has
        // `wall2` as its wall and `floor2` as its floor, while trim and wood stay the same.
        for (const QString &variable : kind.varied)
            scope.set(variable, scope.value(variable + u'2'));
    }
    writeText(folder + u"stylewith.qwm"_s, pairs);
}

void addPhoto(const QString &path, const QImage &photo)
{
    const QByteArray bytes = contentOf(path);
    // A bitmap holds its own length in four little-endian bytes from offset 2, and the material
    // block starts where the picture ends. With 6 bytes or fewer the offset is 0 and the whole
    // content is read as a block.
    const qsizetype picture = bytes.size() > 6 ? qFromLittleEndian<quint32>(bytes.constData() + 2) : 0;
    std::optional<MaterialBlock> block = MaterialBlock::read(bytes.mid(picture));
    if (!block)
        throw LibraryFault(path + u" is no texture"_s);
    block->addPhoto(encoded(photo, "jpg"));
    writeFile(path, bytes.left(picture) + block->bytes());
}
} // namespace

void writePacks(const QString &library)
{
    QStringList family{u"[Settings]"_s, u"Version=1"_s, u"ChoiceNum=0"_s, u"SelectChoiceNum=0"_s};
    char letter = 'a';
    for (const Line &style : styles()) {
        const QString &name = style.word(0);
        writePacksOfStyle(inside, style, library);
        writePacksOfStyle(outside, style, library);
        // The same seed as in writePacksOfStyle(), so this Scope equals that of pack A, and the
        // photo goes into the floor texture which that pack names.
        if (Dice dice(1); style.has(u"photo")) {
            const Scope scope = scopeOfStyle(name, dice);
            addPhoto(library + u'/' + finishNamed(scope.value(u"floor"_s)).path,
                     photograph(inside.design, inside.view, scope, library, {480, 320}));
        }
        // Compares addresses, so a line that merely equals the last one still gets its filter. The
        // first style becomes Family.a, the second Family.b.
        if (&style != &styles().back()) // which passes every filter
            family +=
                {u"[Family.%1]"_s.arg(QLatin1Char(letter++)), u"StyleNum=1"_s, u"Name="_s + name, u"Style="_s + name};
    }
    writeText(library + u"/family.ini"_s, family);
}
} // namespace workshop
