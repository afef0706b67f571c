#include "main/walk/sounds.h"

#include "engine/motion.h"
#include "main/foundation/settings.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/system.h"

#include <QDataStream>
#include <QDir>
#include <numbers>

using namespace Qt::StringLiterals;

namespace Walk
{
namespace
{

constexpr int Rate = 22050;

/// A soft tone that slides from one pitch to another and dies away.
struct Tone {
    QString file;
    double from, to; // Hz
    double seconds, loudness;
};
const Tone Tones[] = {
    {u"se_bridge_4.wav"_s, 660, 440, 0.6, 0.12},
    {u"se_walk_up.wav"_s, 190, 240, 0.1, 0.25},
    {u"se_walk_down.wav"_s, 170, 120, 0.1, 0.25},
    {u"se_walk_crush.wav"_s, 110, 60, 0.2, 0.4},
};

QByteArray waveFile(const Tone &tone)
{
    const int count = int(tone.seconds * Rate);
    QByteArray file;
    QDataStream out(&file, QIODevice::WriteOnly);
    out.setByteOrder(QDataStream::LittleEndian);
    out.writeRawData("RIFF", 4);
    out << qint32(36 + 2 * count);
    out.writeRawData("WAVEfmt ", 8);
    out << qint32(16) << qint16(1) << qint16(1) << qint32(Rate) << qint32(2 * Rate) << qint16(2) << qint16(16);
    out.writeRawData("data", 4);
    out << qint32(2 * count);
    double phase = 0;
    for (int i = 0; i < count; ++i) {
        const double share = double(i) / count;
        phase += 2 * std::numbers::pi * std::lerp(tone.from, tone.to, share) / Rate;
        const double envelope = std::min(share * 25, 1.0) * std::pow(1 - share, 3);
        out << qint16(INT16_MAX * tone.loudness * envelope * (std::sin(phase) + 0.3 * std::sin(2 * phase)));
    }
    return file;
}

QString fileOf(const Tone &tone)
{
    if (const QString installed = findFile(dataFolder() + u"/sound/"_s + tone.file); !installed.isEmpty())
        return installed;
    const QDir folder(userDataFolder() + u"/sound"_s);
    if (!folder.exists(tone.file) && folder.mkpath(u"."_s))
        replaceFile(folder.filePath(tone.file), waveFile(tone));
    return folder.filePath(tone.file);
}

} // namespace

void playSound(Sound sound)
{
    constexpr double Rest = 0.2; // a ramp lifts the walker at every tick
    static double last = -HUGE_VAL;
    const double now = Qmi_GetCurrentTime();
    if (std::abs(now - last) < Rest || Settings::WalkSound.value() == 0)
        return;
    last = now;
    Qmi_PlaySound(fileOf(Tones[int(sound)]), 0);
}

} // namespace Walk
