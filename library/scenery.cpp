#include "library/scenery.h"

#include "engine/session.h"
#include "library/assembly.h"
#include "library/output.h"
#include "library/patterns.h"
#include "library/studio.h"
#include "platform/inifile.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace workshop
{
namespace
{
const QString PackFolder = u"/LightAndBack/標準/"_s;

/// Each of the three lights is given as "red,green,blue,ambient,elevation,azimuth".
void setLights(const Line &line)
{
    const QString names[] = {u"デフォルト光源"_s, u"補助光源"_s, u"補助光源2"_s};
    Dice dice(0);
    for (int i = 0, light = 0; i < 3; ++i, light = Qmi_GetNextLightIndex(light)) {
        std::vector<double> n = Scope(dice).numbers(line.word(2 + i));
        n.resize(6);
        LightRecord record;
        record.diffuse = {n[0], n[1], n[2]};
        record.ambientRatio = n[3];
        const double share = n[3] / std::max({n[0], n[1], n[2]});
        record.ambient = {n[0] * share, n[1] * share, n[2] * share};
        record.elevation = n[4];
        record.azimuth = n[5];
        light = light < 0 ? Qmi_CreateLight() : light;
        Qmi_SetLight(light, record, names[i]);
        Qmi_SetLightSwitch(light, true);
        Qmi_SetShadeModeForRayTrace(light, i == 0 ? 0 : 3);
    }
}

QString skyOf(const Line &pack) { return u"back/%1.jpg"_s.arg(pack.option(u"sky")); }

void writeLights(const Line &line, const QString &path)
{
    Qmi_Initialize();
    setLights(line);
    QDir().mkpath(QFileInfo(path).path());
    if (Qmi_SaveLightFile(path) < 0)
        line.fail(u"cannot be written"_s);
}

void writePack(const Line &line, const QString &library)
{
    const QString stem = library + PackFolder + line.word(1);
    writeLights(line, stem + u".ini"_s);
    const bool lamps = lightScene(line.word(1), library);
    const QColor colour = Qmi_GetBackColor(3);
    IniFile file(stem + u".ini"_s);
    file.set(u"QLT"_s, u"Name"_s, line.word(1).mid(2));
    file.set(u"QLT"_s, u"Partslight"_s, lamps ? u"3"_s : u"1"_s);
    file.set(u"QLT"_s, u"Background"_s, u"1"_s);
    file.set(u"Background"_s, u"Color"_s, u"%1,%2,%3"_s.arg(colour.redF()).arg(colour.greenF()).arg(colour.blueF()));
    file.set(u"Background"_s, u"Filename"_s, skyOf(line));
    file.set(u"Background"_s, u"DisplayMode"_s, u"0"_s); // the sky fills the pane
    if (file.save(stem + u".ini"_s) != WriteResult::Done)
        line.fail(u"cannot be written"_s);

    Dice dice(1);
    Assembly cottage;
    SceneFinishes finishes;
    cottage.add(Line::fromText(u"cottage lit=%1"_s.arg(lamps)), scopeOfStyle(u"ナチュラル"_s, dice));
    cottage.build(0, finishes);
    writeFile(stem + u".bmp"_s,
              encoded(photographScene(viewFrom({7500, -14000, 1500}, {0, 0, 2700}, 52), {140, 90}), "bmp"));
}
} // namespace

bool lightScene(const QString &pack, const QString &library)
{
    for (const Line &line : readTables(u"scenery"_s))
        if (line.word(0) == u"pack" && line.word(1) == pack) {
            setLights(line);
            Qmi_SetBackColor(3, QColor(u'#' + line.option(u"colour")));
            Qmi_SetBackImage(library + u'/' + skyOf(line));
            Qmi_SetBackInfo({BackInfo::Picture, BackInfo::PictureToPane, skyOf(line)});
            return line.has(u"lamps");
        }
    throw LibraryFault(u"unknown light pack: "_s + pack);
}

void writeScenery(const QString &library)
{
    QStringList pairs;
    for (const Line &line : readTables(u"scenery"_s)) {
        const QString &kind = line.word(0), &name = line.word(1);
        if (kind == u"sky") {
            writeFile(u"%1/back/%2.jpg"_s.arg(library, name), encoded(paintSky(line, {1600, 1000}), "jpg"));
        } else if (kind == u"reflection") {
            const QString folder = line.has(u"installed") ? QFileInfo(library).path() : library;
            writeFile(u"%1/Environment/%2.bmp"_s.arg(folder, name), encoded(paintReflection(line), "bmp"));
        } else if (kind == u"lights") {
            writeLights(line, u"%1/Light/%2.qlt"_s.arg(library, name));
        } else {
            writePack(line, library);
            pairs += u"%1.bmp, %1.ini"_s.arg(name);
        }
    }
    writeText(library + PackFolder + u"stylewith.qwm"_s, pairs);
}
} // namespace workshop
