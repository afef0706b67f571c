/*
 * Fills scenes with named copies of parts, colours and other entries, and turns a whole scene into
 * script bytes or back. Both ways go through scriptformat::scene, once with a ScriptWriter and
 * once with a ScriptReader. A ScriptFault thrown on the way is caught here and becomes an empty
 * result with a text for the caller.
 */
#include "engine/script/scenescript.h"

#include "engine/script/format.h"
#include "engine/script/scriptreader.h"
#include "engine/script/scriptwriter.h"
#include "platform/codepage.h"
#include "platform/files.h"

#include <QFile>

using namespace Qt::StringLiterals;

RXPull::RXPull()
{
    name = u"押し出し"_s;
    parameters = PullParameter{false, {}};
}

void RXPull::AddVertex(double x, double y, bool smooth)
{
    // The constructor put a PullParameter here; once parameters holds another alternative,
    // std::get throws.
    std::get<PullParameter>(parameters).section.push_back({{x, y}, smooth});
}

void RXPull::SetShapeLetter(bool closed) { std::get<PullParameter>(parameters).closed = closed; }

namespace
{
template <class T> int addNamed(std::vector<T> &list, T item, const QString &name)
{
    // The number counts the new entry too, so an unnamed light after two named ones becomes 新規光源3.
    // Whether another entry has that name already is not checked.
    if (item.name.isEmpty())
        item.name = name + QString::number(list.size() + 1);
    list.push_back(std::move(item));
    return int(list.size()) - 1;
}

RXFrame named(RXFrame frame)
{
    if (frame.name.isEmpty())
        frame.name = u"新規パーツ"_s;
    return frame;
}
} // namespace

void RXFrame::AddChild(const RXFrame &frame)
{
    // named makes its copy before children grows, so a frame that already lies in children can be
    // passed as well.
    if (&frame != this)
        children.push_back(named(frame));
}
void RXScene::SetRoot(RXFrame frame) { root = named(std::move(frame)); }
void RXScene::AddPart(RXFrame frame) { parts.push_back(named(std::move(frame))); }

int RXScene::AddColor(RXMaterial color) { return addNamed(colors, std::move(color), u"新規色"_s); }
int RXScene::AddLight(RXLight light) { return addNamed(lights, std::move(light), u"新規光源"_s); }
int RXScene::AddView(RXView view) { return addNamed(views, std::move(view), u"新規視点"_s); }
int RXScene::AddLead(RXLead lead) { return addNamed(leads, std::move(lead), u"新規導線"_s); }
int RXScene::AddSensor(RXSensorUnit sensor) { return addNamed(sensors, std::move(sensor), u"新規センサー"_s); }

int RXScene::AddTexture(RXTexture texture)
{
    textures.push_back(std::move(texture));
    return int(textures.size()) - 1;
}

int RXScene::AddBack(RXBack back)
{
    backs.push_back(std::move(back));
    return int(backs.size()) - 1;
}

std::optional<QByteArray> RXScene::Write(bool binary, QString *fault) const
{
    ScriptWriter out(binary);
    try {
        scriptformat::scene(out, *this);
        return out.bytes();
    } catch (const ScriptFault &found) {
        if (fault)
            *fault = found.text;
        return std::nullopt;
    }
}

bool RXScene::Save(const QString &path, bool binary) const
{
    const QString log = u"ScriptErr.log"_s;
    // An earlier log goes first, even with errorLog off, so that it cannot be taken for the result
    // of this save.
    QFile::remove(log);
    QString fault;
    // The script is complete in memory before path is touched; a fault in the scene therefore
    // cannot leave half a file.
    const std::optional<QByteArray> script = Write(binary, &fault);
    if (script) {
        const WriteResult result = replaceFile(path, *script);
        if (result == WriteResult::Done)
            return true;
        fault = result == WriteResult::DiskFull ? u"ディスクの空き容量が足りない"_s : u"ファイルオープンに失敗"_s;
    }
    if (errorLog)
        replaceFile(log, toStoredText(fault) + "\r\n");
    return false;
}

bool isScript(const QByteArray &bytes)
{
    // The binary form begins with 9 in four bytes, low byte first. The length is given because the
    // literal would otherwise end at its first zero.
    return bytes.startsWith("9\n") || bytes.startsWith("9\r\n") || bytes.startsWith(QByteArray("\x09\0\0\0", 4));
}

std::optional<RXScene> readScript(const QByteArray &bytes, QString *fault)
{
    ScriptReader in(bytes);
    try {
        RXScene scene;
        scriptformat::scene(in, scene);
        return scene;
    } catch (const ScriptFault &found) {
        if (fault)
            *fault = found.text;
        return std::nullopt;
    }
}
