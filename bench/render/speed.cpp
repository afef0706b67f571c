// Times the ray tracer on a scene (make-house room.rxb), and tells how far its picture is from that of a longer run.

#include "qmrender/tracer/rendering.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <sys/resource.h>

using namespace qmrender;

namespace
{
/// Root of the mean square, in levels of 255.
double difference(const QImage &a, const QImage &b)
{
    double sum = 0;
    for (int y = 0; y < a.height(); ++y)
        for (int x = 0; x < a.width(); ++x)
            for (const int shift : {0, 8, 16})
                sum += std::pow(quint8(a.pixel(x, y) >> shift) - quint8(b.pixel(x, y) >> shift), 2);
    return std::sqrt(sum / 3 / a.width() / a.height());
}
} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    QElapsedTimer clock;
    clock.start();
    const auto scene = readScene(arguments.value(1));
    Order order{{arguments.value(2).toInt(), arguments.value(3).toInt()}, {}, INT_MAX, arguments.value(4).toDouble()};
    if (!scene || order.size.isEmpty() || order.seconds <= 0) {
        fputs("usage: render-bench SCENE WIDTH HEIGHT SECONDS [TIMES-AS-LONG [MOST-PASSES]]\n", stderr);
        return 2;
    }
    if (arguments.size() > 6) // on a busy machine, passes compare better than seconds
        order.passes = std::max(arguments[6].toInt(), 1);
    qint64 first = 0;
    int passes = 1;
    const QImage picture =
        render(*scene, order, false,
               {[&](double) { ++passes; }, [&](const QImage &) { first = first ? first : clock.elapsed(); }});
    rusage used{};
    getrusage(RUSAGE_SELF, &used);
    printf("first picture after %lld ms; %d passes in %lld ms, %.1f s of processor time; %ld MiB\n", first, passes,
           clock.elapsed(), double(std::clock()) / CLOCKS_PER_SEC, used.ru_maxrss / 1024);
    if (const int times = arguments.value(5).toInt(); times > 1) {
        const double levels = difference(picture, render(*scene, {order.size, {}, passes * times, 0}));
        printf("against %d passes: %.2f levels of 255, %.1f dB\n", passes * times, levels,
               20 * std::log10(255 / levels));
    }
}
