#include "HostUtil/scenerecords.h"

#include "HostUtil/extendblocks.h"
#include "engine/files.h"
#include "engine/packed.h"
#include "platform/files.h"

#include <QFile>
#include <QFileInfo>

using namespace Qt::StringLiterals;

std::optional<View> GetPartsView(int part)
{
    PackedReader block(ReadPartsExtendBlock(part, PartsViewBlock), 4);
    View view;
    view.eye = block.vector<float>();
    view.direction = block.vector<float>();
    view.fieldOfView = block.number<float>();
    view.bank = block.number<float>();
    view.distance = block.number<float>();
    view.name = block.text(block.number<quint16>());
    return block.ok() ? std::optional(view) : std::nullopt;
}

void SetPartsView(int part, const View &view)
{
    const QByteArray name = toCp932(view.name);
    PackedWriter block;
    block.int32(1);
    for (const Vec3 &numbers : {view.eye, view.direction, Vec3(view.fieldOfView, view.bank, view.distance)})
        block.float32(numbers);
    Qmi_SetPartsExtendBlockDataEx(part, PartsViewBlock, block.number<quint16>(quint16(name.size())).bytes + name);
}

bool LoadExtendShasenScript(int source, int target)
{
    const QByteArray script = ReadPartsExtendBlock(source, ShasenScriptBlock);
    return !script.isEmpty() && (target < 0 || Qmi_LoadScriptFromMemory(target, script) >= 0);
}

std::optional<SunnyInfo> GetExtendSunnyInfo()
{
    PackedReader block(ReadPartsExtendBlock(0, SunnyInfoBlock), 8);
    const SunnyInfo info{block.number(), block.number(), block.number()};
    return block.ok() ? std::optional(info) : std::nullopt;
}

bool SetExtendSunnyInfo(const SunnyInfo &info)
{
    const QByteArray block = PackedWriter().number(info.location).number(info.season).number(info.seconds).block();
    return Qmi_SetPartsExtendBlockDataEx(0, SunnyInfoBlock, block) >= 0;
}

bool SetExtendBackImage(const QString &path)
{
    const QFileInfo info(path);
    QFile file(path);
    if (!info.isFile() || info.size() >= 1 << 30 || !file.open(QIODevice::ReadOnly))
        return false;
    const QByteArray picture = file.readAll();
    if (picture.size() != info.size())
        return false;
    const QByteArray block = PackedWriter().countedText(info.fileName()).counted(picture).block();
    return Qmi_SetPartsExtendBlockDataEx(0, BackImageBlock, block) >= 0;
}

QString GetExtendBackImage(const QString &folder)
{
    PackedReader block(ReadPartsExtendBlock(0, BackImageBlock), 8);
    const QString name = block.countedText().replace(u'\\', u'/').section(u'/', -1);
    const QByteArray picture = block.bytes(block.number());
    if (!block.ok() || name.isEmpty() || name == u"."_s || name == u".."_s)
        return {};
    const QString path = folder + u'/' + name;
    return replaceFile(path, picture) == WriteResult::Done ? path : QString();
}

void ClearExtendBackImage(int part) { Qmi_DeletePartsExtendBlockEx(part, BackImageBlock); }
