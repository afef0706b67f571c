/*
 * Reads the colour and texture tables into one map of finishes and passes these on in two forms:
 * palette files on disk, and colours and textures in the scene of the engine. The map is filled on
 * first use; finishNamed looks names up in it and adds plain "#rrggbb" colours as they are asked
 * for. blockOf makes the material data for both forms, so a texture in a scene carries the same
 * data as its file. SceneFinishes remembers the engine's indices by the name asked for, so one
 * object must serve one scene.
 */
#include "library/finishes.h"

#include "engine/materialblock.h"
#include "library/output.h"
#include "library/patterns.h"

#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace workshop
{
namespace
{
constexpr int MaterialData = 300, Lit = 1, BlackIsTransparent = 2;

Color3 colorOf(const QString &digits, double factor = 1)
{
    const QColor color(u'#' + digits);
    if (!color.isValid())
        throw LibraryFault(u"no colour: "_s + digits);
    return {color.redF() * factor, color.greenF() * factor, color.blueF() * factor};
}

/// A line's own option, else that of its tab.
QString setting(const Finish &finish, QStringView key, const QString &missing = {})
{
    return finish.line.option(key, finish.tab.option(key, missing));
}

ColorRecord recordOf(const Finish &finish, const QString &digits)
{
    const auto number = [&](QStringView key, double missing) {
        return setting(finish, key, QString::number(missing)).toDouble();
    };
    // One gloss value drives both specular and highlight: the default of 0.15 gives 0.17 and 0.22,
    // a gloss of 1 gives 0.68 and 0.9.
    const double gloss = number(u"gloss", 0.15), shine = 0.08 + 0.6 * gloss;
    ColorRecord record;
    record.base = record.dark = colorOf(digits);
    record.specular = {shine, shine, shine};
    record.highlight = 0.1 + 0.8 * gloss;
    record.emission = colorOf(digits, number(u"glow", 0));
    record.opacity = number(u"opacity", 1);
    record.refraction = number(u"refraction", 1);
    record.mirror = number(u"mirror", 0);
    record.mirrorFlag = record.mirror > 0;
    return record;
}

std::map<QString, Finish> &allFinishes()
{
    static std::map<QString, Finish> finishes = [] {
        std::map<QString, Finish> all;
        for (const bool textures : {false, true}) {
            // Starts empty for each kind, so that texture lines ahead of their first tab don't
            // inherit the last colour tab. A finish without a tab gets no path, and writeFinishes
            // passes it over.
            Line tab;
            for (const Line &line : readTables(textures ? u"textures"_s : u"colours"_s)) {
                if (line.word(0) == u"tab") {
                    tab = line;
                    continue;
                }
                Finish finish{line.word(0), {}, {}, {}, 0, false, line, tab};
                if (!tab.words.isEmpty())
                    finish.path = u"%1/%2/%3.%4"_s.arg(textures ? u"TEXTURE"_s : u"COLOR"_s, tab.word(1), finish.name,
                                                       line.option(u"ending", textures ? u"qtb"_s : u"rxc"_s));
                finish.substance = setting(finish, u"of");
                // A colour has its digits in word 1, a texture its mean in word 3, where more may
                // follow after the first six digits.
                finish.color = recordOf(finish, line.word(textures ? 3 : 1).left(6));
                finish.tile = textures ? line.word(2).toDouble() : 0;
                finish.grain = textures && line.word(1) == u"wood";
                // Colours and textures share one set of names, so a texture can't be called like a
                // colour.
                if (!all.emplace(finish.name, finish).second)
                    line.fail(u"the name is taken"_s);
            }
        }
        return all;
    }();
    return finishes;
}

const QImage &pictureOf(const Finish &finish)
{
    // Painted once per name. The returned reference stays good while other pictures are added,
    // since a map doesn't move its entries.
    static std::map<QString, QImage> pictures;
    QImage &picture = pictures[finish.name];
    if (picture.isNull())
        picture = paintTexture(finish.line);
    return picture;
}

MaterialBlock blockOf(const Finish &finish)
{
    MaterialBlock block = MaterialBlock::standard();
    const ColorRecord &color = finish.color;
    if (finish.tile > 0) {
        block.setMapping({.method = 3,
                          .realSize = true,
                          .width = finish.tile,
                          .height = finish.tile,
                          .flags = Lit | (finish.line.has(u"cutOut") ? BlackIsTransparent : 0)});
        block.setSurface({color.mirror > 0 ? 2 : 1, color.opacity, color.refraction, color.mirror});
        block.setHighlight(color.specular, color.emission, color.highlight);
    } else {
        block.setColor(color, finish.name);
    }
    if (setting(finish, u"price").isEmpty())
        return block;
    const QString kind = finish.tab.word(1).mid(2), size = finish.tile > 0 ? QString::number(finish.tile) : QString();
    const std::pair<QString, QString> texts[] = {
        {u"コメント"_s, u"%1　%2（%3）"_s.arg(kind, finish.name, finish.substance)},
        {u"名称"_s, finish.name},
        {u"品名"_s, finish.name},
        {u"型番"_s, productNumber(u"DM"_s, finish.name)},
        {u"メーカー名"_s, u"ドミバ建材"_s},
        {u"シリーズ"_s, u"ドミバ"_s + kind},
        {u"色"_s, colourWord(color.base)},
        {u"価格単位"_s, u"円/㎡"_s},
        {u"サイズW"_s, size},
        {u"サイズT"_s, size},
        {u"サイズD"_s, setting(finish, u"thick")},
        {u"特徴"_s, setting(finish, u"about")},
        {u"材質"_s, finish.substance},
        {u"スタイル"_s, finish.tile > 0 ? finish.line.word(4) : u"ニュートラル"_s}};
    for (const auto &[name, text] : texts)
        block.setText(name, text);
    // Two commas or more, thus at least three entries, mean borders. A tile of 1820 gives 455; a
    // fraction is dropped.
    if (finish.line.word(1) == u"tatami" && finish.line.word(3).count(u',') > 1) // with borders
        block.setInteger(HalfMat, int(finish.tile / 4));
    block.setInteger(u"金額"_s, setting(finish, u"price").toInt());
    return block;
}

/// Parts and houses hold their pictures themselves, so those are packed.
QString packedPicture(const Finish &finish)
{
    static const QTemporaryDir folder;
    // JPEG is lossy and could shift the black that counts as transparent, so textures with holes
    // go as PNG.
    const char *format = finish.line.has(u"cutOut") ? "png" : "jpg";
    const QString path = folder.filePath(finish.name + u'.' + QLatin1StringView(format));
    if (!QFile::exists(path))
        writeFile(path, encoded(pictureOf(finish), format));
    return path;
}
} // namespace

const Finish &finishNamed(const QString &name)
{
    std::map<QString, Finish> &all = allFinishes();
    // The key is the "#" form while the finish itself is named with a colour word, so two shades
    // with the same word remain apart. The path stays empty, which keeps these colours out of the
    // palettes.
    if (name.startsWith(u'#') && !all.contains(name)) {
        Finish finish;
        finish.color = recordOf(finish, name.mid(1));
        finish.name = colourWord(finish.color.base);
        all.emplace(name, finish);
    }
    auto found = all.find(name);
    // Current names were tried first, so a former name that another finish bears today leads to
    // that one.
    if (found == all.end())
        found =
            std::ranges::find_if(all, [&](const auto &one) { return one.second.line.formerNames().contains(name); });
    if (found == all.end())
        throw LibraryFault(u"unknown colour or texture: "_s + name);
    return found->second;
}

void writeFinishes(const QString &library)
{
    std::map<QString, QStringList> formerNames;
    for (const auto &[name, finish] : allFinishes()) {
        if (finish.path.isEmpty())
            continue;
        const QString path = library + u'/' + finish.path;
        const QImage picture =
            finish.tile > 0 ? pictureOf(finish) : Qmi_DrawColorSample(finish.color, {64, 64}, QColor(226, 228, 232));
        // The material data follows directly after the bytes of the picture, in the same file.
        writeFile(path, encoded(picture, "bmp") + blockOf(finish).bytes());
        writeText(QFileInfo(path).path() + u"/tabname.txt"_s, {finish.tab.word(1).mid(2)});
        formerNames[finish.path] = finish.line.formerNames();
    }
    writeFormerNames(library, formerNames);
}

SceneFinishes::Look SceneFinishes::look(const QString &name)
{
    if (const auto known = m_looks.find(name); known != m_looks.end())
        return known->second;
    const Finish &finish = finishNamed(name);
    Look look{Qmi_CreateColor(), -1};
    // A copy, because the opacity may change below. The block is made from the finish, so the
    // texture itself keeps its own opacity.
    ColorRecord color = finish.color;
    if (finish.line.has(u"cutOut"))
        color.opacity = 0; // what shows through the holes
    Qmi_SetColor(look.color, color, finish.name);
    if (finish.tile > 0) {
        const MaterialBlock block = blockOf(finish);
        look.texture = Qmi_CreateTexture(packedPicture(finish));
        Qmi_SetTextureInfo(look.texture,
                           {.method = 7, .a = finish.tile, .b = finish.tile, .flags = block.mapping()->flags});
        Qmi_SetTextureTransRefInfo(look.texture, *block.surface());
        Qmi_SetTextureSpecularEmission(look.texture, color.specular, color.emission, color.highlight);
        Qmi_SetTextureExtendBlockData(look.texture, MaterialData, block.bytes());
    }
    return m_looks[name] = look;
}

void SceneFinishes::apply(const QString &name, int model, int shape)
{
    const Look own = look(name);
    Qmi_SetShapeColor(model, shape, own.color);
    // A plain colour has -1 here and leaves a texture that the shape already has in place.
    if (own.texture >= 0)
        Qmi_SetShapeTexture(model, shape, own.texture);
}
} // namespace workshop
