#include "companions/videoprofile.h"

#include "engine/video.h"
#include "platform/inifile.h"

using namespace Qt::StringLiterals;

int QmWMProf_GetProfile(const QString &profile, QSize size, int framesPerSecond, int bitRate, QWidget *)
{
    const QString section = u"Video"_s;
    IniFile settings(profile);
    QString encoder = settings.text(section, u"Encoder"_s);
    if (!canEncodeVideo(encoder))
        encoder = WmvEncoder;
    if (!canEncodeVideo(encoder))
        return -1;
    settings.set(section, u"Width"_s, QString::number(size.width()));
    settings.set(section, u"Height"_s, QString::number(size.height()));
    settings.set(section, u"FramesPerSecond"_s, QString::number(framesPerSecond));
    settings.set(section, u"BitRate"_s, QString::number(bitRate));
    settings.set(section, u"Encoder"_s, encoder);
    return settings.save(profile) == WriteResult::Done ? 0 : -1;
}
