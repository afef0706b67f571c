// The few sounds of the library, as sums of fading tones and of noise.

#include "engine/packed.h"
#include "library/output.h"
#include "library/scenery.h"
#include "library/table.h"

#include <glm/gtc/constants.hpp>

using namespace Qt::StringLiterals;

namespace workshop
{
namespace
{
constexpr int Rate = 22050;

// Rise is the time of a linear swell to full level, fade the time in which a tone drops to about
// 37 %. Both are divisors, so neither may be zero.
struct Tone {
    double start, hertz, level, rise, fade; // seconds; 0 Hz is a dull noise
};

QByteArray waveOf(double seconds, std::initializer_list<Tone> tones)
{
    // The fixed seed gives the same noise, and so the same file, on each run.
    Dice dice(1);
    QByteArray samples;
    double noise = 0;
    for (int i = 0; i < int(seconds * Rate); ++i) {
        // Moves only 12 % of the way to each new random number, which takes the high hiss out of
        // the noise. All tones of 0 Hz share this one noise.
        noise += 0.12 * (dice.between(-3, 3) - noise);
        double sum = 0;
        for (const Tone &tone : tones)
            if (const double t = double(i) / Rate - tone.start; t > 0)
                sum += tone.level * std::min(t / tone.rise, 1.0) * std::exp(-t / tone.fade) *
                       (tone.hertz > 0 ? std::sin(glm::two_pi<double>() * tone.hertz * t) : noise);
        // The last factor fades the final tenth of a second to silence so that the end does not
        // click: a sound of 0.35 s starts to sink at 0.25 s.
        const int sample = int(32767 * std::clamp(sum, -1.0, 1.0) * std::min(10 * (seconds - double(i) / Rate), 1.0));
        // WAV wants the low byte first.
        samples.append(char(sample)).append(char(sample >> 8));
    }
    PackedWriter format; // one channel of 16 bits
    // Two fields of 16 bits share a number, the earlier one in the low half: 0x100002 is 2 bytes
    // per sample and 16 bits.
    for (const int field : {16, 0x10001, Rate, 2 * Rate, 0x100002})
        format.int32(field);
    const auto chunk = [](const char *name, const QByteArray &content) {
        PackedWriter out{name};
        out.int32(int(content.size()));
        return QByteArray(out.bytes + content);
    };
    // The outer size counts all that follows it: 1.6 s are 35280 samples or 70560 bytes, which
    // makes 70596.
    return chunk("RIFF", "WAVEfmt " + format.bytes + chunk("data", samples));
}
} // namespace

void writeSounds(const QString &library)
{
    const std::pair<QString, QByteArray> sounds[] = {
        {u"RenderingComplete"_s,
         waveOf(1.6, {{0, 659.3, 0.2, 0.005, 0.3}, {0.14, 830.6, 0.2, 0.005, 0.3}, {0.28, 987.8, 0.2, 0.005, 0.4}})},
        {u"door_open"_s,
         waveOf(0.35, {{0, 1900, 0.1, 0.001, 0.012}, {0, 0, 0.2, 0.001, 0.02}, {0.09, 1250, 0.12, 0.001, 0.02}})},
        {u"door_close"_s,
         waveOf(0.4, {{0, 95, 0.4, 0.003, 0.06}, {0, 0, 0.25, 0.002, 0.035}, {0.04, 1500, 0.08, 0.001, 0.012}})},
        {u"slide"_s, waveOf(1.2, {{0, 0, 0.14, 0.3, 0.7}, {0, 70, 0.05, 0.3, 0.6}})},
        // The program's end, on even and on odd days.
        {u"close1"_s, waveOf(0.9, {{0, 659.3, 0.1, 0.01, 0.2}, {0.13, 440, 0.1, 0.01, 0.3}})},
        {u"close2"_s, waveOf(0.9, {{0, 587.3, 0.1, 0.01, 0.2}, {0.13, 392, 0.1, 0.01, 0.3}})}};
    for (const auto &[name, wave] : sounds)
        writeFile(u"%1/sounds/%2.wav"_s.arg(library, name), wave);
}
} // namespace workshop
