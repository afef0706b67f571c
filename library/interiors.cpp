/*
 * Writes two variants of an interior for each style, and a list of filters over the styles. A
 * style is turned into a scope of finishes, from which come both the text that assigns textures to
 * surfaces and the room that is built and photographed. The second variant changes that same
 * scope, so the first must be finished before it.
 */
#include "library/interiors.h"

#include "engine/materialblock.h"
#include "engine/session.h"
#include "library/assembly.h"
#include "library/output.h"
#include "library/scenery.h"
#include "library/studio.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace workshop
{
namespace
{
QImage roomPicture(const Scope &scope, const QString &library, const QSize &size)
{
    Qmi_Initialize();
    lightScene(u"01昼"_s, library);
    Assembly room;
    SceneFinishes finishes;
    room.add(Line::fromText(u"showroom"_s), scope);
    room.build(0, finishes);
    return photographScene(viewFrom({1300, -3300, 1450}, {-250, 0, 850}, 62), size);
}

// Puts a photo into the material block that follows the picture in a texture file. The file is
// read whole and written anew, and a missing block throws before anything is written.
void addPhoto(const QString &path, const QImage &photo)
{
    QFile file(path);
    const QByteArray bytes = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    // The size field of the bitmap header tells where the block starts: with 12344 there, the
    // block begins at byte 12344. A file too short for the field is read as a block from its
    // start.
    const qsizetype picture = bytes.size() > 6 ? qFromLittleEndian<quint32>(bytes.constData() + 2) : 0;
    std::optional<MaterialBlock> block = MaterialBlock::read(bytes.mid(picture));
    if (!block)
        throw LibraryFault(path + u" is no texture"_s);
    block->addPhoto(encoded(photo, "jpg"));
    writeFile(path, bytes.left(picture) + block->bytes());
}
} // namespace

void writeInteriors(const QString &library)
{
    QStringList family{u"[Settings]"_s, u"Version=1"_s, u"ChoiceNum=0"_s, u"SelectChoiceNum=0"_s};
    char letter = 'a';
    for (const Line &style : styles()) {
        const QString &name = style.word(0), folder = u"%1/Changer/内装/%2/"_s.arg(library, style.word(1));
        // Fresh dice with the same seed for each style, so adding or moving a style doesn't change
        // what the others draw.
        Dice dice(1);
        Scope scope = scopeOfStyle(name, dice);
        QStringList pairs;
        for (const bool second : {false, true}) {
            // Wall and floor take their second finish; ceiling, trim and wood stay as they were.
            if (second)
                for (const QString &surface : {u"wall"_s, u"floor"_s})
                    scope.set(surface, scope.value(surface + u'2'));
            const QString pack = name + (second ? u'B' : u'A');
            // The three steps up in the paths below lead from the folder of the style back to the
            // library.
            QString text = u"[*]\r\n"_s;
            for (const auto &[shape, variable] : {std::pair{u"床"_s, u"floor"_s},
                                                  {u"壁"_s, u"wall"_s},
                                                  {u"天井"_s, u"ceiling"_s},
                                                  {u"幅木"_s, u"trim"_s},
                                                  {u"建具枠"_s, u"trim"_s},
                                                  {u"建具"_s, u"wood"_s}})
                text += u"%1=../../../%2\r\n"_s.arg(shape, finishNamed(scope.value(variable)).path);
            writeFile(folder + pack + u".ini"_s, text.toUtf8());
            writeFile(folder + pack + u".bmp"_s, encoded(roomPicture(scope, library, {102, 64}), "bmp"));
            pairs += u"%1.bmp, %1.ini"_s.arg(pack);
            // Taken in the first pass, while the scope still holds the first floor, so the photo
            // and the texture belong together.
            if (!second && style.has(u"photo"))
                addPhoto(library + u'/' + finishNamed(scope.value(u"floor"_s)).path,
                         roomPicture(scope, library, {480, 320}));
        }
        writeText(folder + u"stylewith.qwm"_s, pairs);
        // Compares addresses, not contents: the last style gets its packs but no filter.
        if (&style != &styles().back()) // which passes every filter
            family +=
                {u"[Family.%1]"_s.arg(QLatin1Char(letter++)), u"StyleNum=1"_s, u"Name="_s + name, u"Style="_s + name};
    }
    writeText(library + u"/family.ini"_s, family);
}
} // namespace workshop
