// Small exports: pictures as JPEG, the tree of parts as a level file.

#include "engine/core/state.h"
#include "engine/files/modelfile.h"
#include "engine/pictures.h"
#include "engine/scene/tree.h"
#include "platform/codepage.h"

#include <QBuffer>

using namespace engine;
using namespace Qt::StringLiterals;

int Qmi_ConvertToJpegEx(const QString &source, const QString &target, int quality)
{
    const QImage picture = readPicture(source);
    if (picture.isNull())
        return FileUnreadable;
    QBuffer file;
    return picture.save(&file, "JPEG", std::clamp(quality, 1, 100)) ? writeFile(target, file.data()) : int(FileFailed);
}

int Qmi_PartsDirInfFileOut(int part, const QString &path)
{
    const SceneData &now = scene();
    if (!now.parts.get(part))
        return FileFailed;
    QString text;
    const auto line = [&](int parent, QChar kind, int index, QString name, size_t below) {
        name.replace(u'|', u'｜').replace(u"\r\n"_s, u" "_s).replace(u'\r', u' ').replace(u'\n', u' ');
        text += u"P%1|%2%3|"_s.arg(parent).arg(kind).arg(index) + name + u"|%1\r\n"_s.arg(below);
    };
    for (const int index : subtree(now, part)) {
        const PartData &value = *now.parts.get(index);
        const ModelData *model = now.models.get(value.model);
        line(value.parent, u'P', index, value.name, value.children.size() + (model ? 1 : 0));
        if (model)
            line(index, u'M', value.model, model->name, model->shapes.size());
    }
    return writeFile(path, toStoredText(text));
}
