/*
 * Makes the picture of pane 3 for each eye: the scene is traced, the background is laid behind it,
 * and grid, outlines and the simulated eyesight follow. drawSharp() does so at full size.
 * QuickDrawing traces fewer pixels, as many as its measured times allow, and first surveys the
 * scene on a much coarser grid that also guides the tracing. compose() then enlarges the eyes'
 * pictures into their areas of the pane.
 */
#include "engine/render/perspective.h"

#include "engine/render/lines.h"
#include "engine/render/parallel.h"
#include "engine/render/quicktracer.h"
#include "engine/render/resampling.h"
#include "engine/render/tones.h"

#include <QElapsedTimer>

namespace engine
{

namespace
{
constexpr double QuickTime = 0.032;     // seconds; the rest of a thirtieth is for enlarging and for the screen
constexpr double FirstGuess = 400e-9;   // seconds that one thread takes for a pixel
constexpr double SurveyPixels = 14'400; // as far as that is every third to sixth pixel across
constexpr double FewestPixels = 40'000; // however slow the machine is

TraceOrder traceOrder(const PictureOrder &order, const PictureOrder::Eye &eye, double coarseness)
{
    TraceOrder trace = order.trace;
    trace.projection = eye.projection;
    // 1920 x 1080 at a coarseness of 1.5 is traced as 1280 x 720. A tiny area still gets one
    // pixel.
    trace.size = (eye.area.size() / coarseness).expandedTo({1, 1});
    return trace;
}

/// How wide the sky is for a picture of the width 1: two eyes together see a little more of it.
double skyWidth(const PictureOrder &order) { return 1 + std::abs(order.eyes.empty() ? 0 : order.eyes[0].aside); }

/// Where the background picture lies in the pane, in real pixels.
QRect backPictureArea(const PictureOrder &order)
{
    const QRect pane({0, 0}, order.format.size);
    // A fitted picture is stretched to the pane, and is wider by what the two eyes see beyond it:
    // with 0.04 aside, 1040 pixels for a pane of 1000. Otherwise it keeps its own size, and may be
    // larger or smaller than the pane.
    QRect area({0, 0}, order.backPictureFitted
                           ? QSize(int(std::ceil(pane.width() * skyWidth(order))), pane.height())
                           : (order.backPicture->size() * order.format.pixelRatio).expandedTo({1, 1}));
    area.moveCenter(pane.center());
    return area;
}

/// Null when there is none.
QImage scaledBackPicture(const Ref<Picture> &picture, QSize size)
{
    const QImage image = picture ? picture->image() : QImage();
    if (image.isNull())
        return {};
    return image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
        .convertToFormat(QImage::Format_ARGB32_Premultiplied);
}

/// `back` is the background picture in any size, or null.
void addBackground(QImage &image, const PictureOrder &order, const PictureOrder::Eye &eye, const TraceOrder &trace,
                   const LitScene &scene, const QImage &back)
{
    // A transparent picture keeps its alpha, for whatever it is laid over later.
    if (order.format.transparent)
        return;
    const QRect area = back.isNull() ? QRect() : backPictureArea(order);
    // The eye sees this piece of the sky, in shares of the pane.
    const double across = 1 / eye.enlarged, from = (1 - across - eye.aside) / 2, wide = skyWidth(order);
    const QSize pane = order.format.size;
    // For each traced column or row, the one of the background picture that lies behind its
    // centre, or -1 beside the picture. With 4 pixels across 8 real ones, and a picture of 2
    // pixels that covers the real ones from 2 to 6, the places are -1, 0, 1, -1.
    const auto placesIn = [](int count, double real, double start, int length, int pixels) {
        std::vector<int> places(count, -1);
        for (int i = 0; i < count; ++i)
            if (const double place = (i + 0.5) * real / count - start; place >= 0 && place < length)
                places[i] = int(place * pixels / length);
        return places;
    };
    const auto columns =
        placesIn(image.width(), pane.width() * across, area.x() - pane.width() * from, area.width(), back.width());
    const auto rows = placesIn(image.height(), pane.height(), area.y(), area.height(), back.height());
    const auto over = [](QRgb front, QRgb behind) {
        const int cover = qAlpha(front);
        return cover == 0     ? behind
               : cover == 255 ? front
                              : mixed(behind, qUnpremultiply(front) | 0xff000000, cover + cover / 128);
    };
    // Lace lets the sky through as it does the garden: by amounts of light.
    const auto lit = [](QRgb front, QRgb behind) {
        const int cover = qAlpha(front);
        return cover == 0 ? behind
                          : colourOf(glm::mix(lightOf(behind), lightOf(qUnpremultiply(front)), float(cover) / 255));
    };
    const PixelRays rays(trace.projection, image.size());
    std::optional<Landscape> land;
    // The land reckons in shares of the whole sky, not of the pane, hence the shift by half of the
    // surplus width and the division by `wide`.
    if (order.land && !back.isNull())
        land.emplace(*order.land, scene.shadowOn(*order.land), back, rays, image.size(), (from + (wide - 1) / 2) / wide,
                     across / wide);
    // The land goes behind the traced pixels first. What is still not opaque then gets the
    // background picture, and where that is missing or translucent, the plain colour.
    forEachRow(image, [&](int y, std::span<QRgb> row) {
        for (size_t x = 0; land && x < row.size(); ++x)
            if (qAlpha(row[x]) < 255)
                row[x] = lit(row[x], land->at(int(x), y));
        const auto *picture = rows[y] < 0 ? nullptr : reinterpret_cast<const QRgb *>(back.constScanLine(rows[y]));
        for (size_t x = 0; x < row.size(); ++x)
            if (qAlpha(row[x]) < 255)
                row[x] = lit(row[x], over(picture && columns[x] >= 0 ? picture[columns[x]] : 0, order.background));
    });
    image.reinterpretAsFormat(QImage::Format_RGB32);
}

void drawOutlines(TracedPicture &picture, const PictureOrder &order, const TraceOrder &trace, const RayScene &rays,
                  double pixelRatio)
{
    const auto isWire = [](const RayPart &part) { return part.drawType == DrawnAsWire; };
    const bool edges = order.outlines || std::ranges::any_of(rays.parts, isWire);
    // Cut solids are open, and a floor that is seen exactly from the side would not show at all.
    const bool section = trace.far < Infinite;
    // No memory for the cover leaves the picture without lines, but otherwise whole.
    QImage cover = edges || section ? QImage(trace.size, QImage::Format_Alpha8) : QImage();
    if (cover.isNull())
        return;
    cover.fill(0);
    LineOrder lines;
    lines.projection = trace.projection;
    lines.near = trace.near;
    lines.far = trace.far;
    // Lines shrink with the traced picture, but not below one pixel: a width of 2 at a coarseness
    // of 4 would be 0.5 and is drawn as 1.
    lines.width = float(std::max(order.format.lineWidth * pixelRatio / order.format.pixelRatio, 1.0));
    lines.scale = float(pixelRatio);
    lines.strength = float(std::min(1.0, std::sqrt(pixelRatio))); // enlarged lines are wider
    lines.faintHidden = order.surfaces.translucentHidden;
    // The cuts take their copy of the order before the depth is set below, so they are drawn
    // without the picture's depth.
    if (section) {
        LineOrder cuts = lines;
        cuts.mask = trace.seen | asWires(trace.seen);
        cuts.cuts = true;
        drawEdges(rays, cuts, cover, cover.rect());
    }
    // Parts drawn as wires are always included. The others need outlines to be switched on;
    // without them only their group bits stay in the mask.
    lines.mask = asWires(trace.seen) | (trace.seen & (order.outlines ? ~0u : AnyGroup));
    lines.depth = picture.depth;
    drawEdges(rays, lines, cover, cover.rect());
    // Both passes went into one cover, so a line that is in both gets its colour only once.
    paintCover(picture.image, cover, order.lineColour, lines.width);
}

/// All that comes after the background.
void finish(TracedPicture &picture, const PictureOrder &order, const TraceOrder &trace, const RayScene &rays,
            double coarseness)
{
    const double pixelRatio = order.format.pixelRatio / coarseness;
    if (order.grid.shown)
        drawGroundGrid(picture.image, trace, picture.depth, order.grid, float(pixelRatio));
    drawOutlines(picture, order, trace, rays, pixelRatio);
    // Comes last, so that grid and outlines are seen with the same eyes as the scene.
    simulate(picture.image, order.vision);
}

double pixelsOf(QSize size) { return double(size.width()) * size.height(); }
double secondsOf(const QElapsedTimer &clock) { return double(clock.nsecsElapsed()) * 1e-9; }
/// Half of the old value stays, so that the sharpness does not flutter.
void learn(double &value, double measured) { value = value > 0 ? (value + measured) / 2 : measured; }
} // namespace

bool drawSharp(const PictureOrder &order, const LitScene &scene, EyePictures &eyes, const Progress &progress)
{
    eyes.resize(order.eyes.size());
    const QImage back =
        order.backPicture ? scaledBackPicture(order.backPicture, backPictureArea(order).size()) : QImage();
    for (size_t i = 0; i < eyes.size(); ++i) {
        const TraceOrder one = traceOrder(order, order.eyes[i], 1);
        // Each eye has an equal share of the progress: the second of two, half done, reports 0.75.
        const auto tell = [&](double done) { progress.reached((double(i) + done) / double(eyes.size())); };
        // The pictures are then incomplete: some eyes may be finished, others not even begun.
        if (!trace(scene, one, eyes[i], {progress.stop, tell}))
            return false;
        addBackground(eyes[i].image, order, order.eyes[i], one, scene, back);
        finish(eyes[i], order, one, *scene.rays, 1);
    }
    // Background and outlines do not look at the stop flag, so a stop during them is noticed here.
    return !progress.isStopped();
}

void compose(const PictureOrder &order, const EyePictures &eyes, QImage &picture)
{
    const auto format = order.format.transparent ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32;
    // One missing eye spoils the whole: the caller gets a null picture, not half of one.
    if (std::ranges::any_of(eyes, &QImage::isNull, &TracedPicture::image) ||
        !reuse(picture, order.format.size, format)) {
        picture = {};
        return;
    }
    // Filling is needless only when a single eye covers the whole pane. With no eyes at all, the
    // plain background is the picture.
    if (eyes.size() != 1 || order.eyes[0].area != picture.rect())
        picture.fill(order.background);
    for (size_t i = 0; i < eyes.size(); ++i)
        enlarge(eyes[i].image, picture, order.eyes[i].area);
}

double QuickDrawing::coarsenessFor(QSize size, double secondsPerPixel) const
{
    static constexpr double steps[] = {1, 1.25, 1.5, 1.75, 2, 2.25, 2.5, 3, 3.5, 4, 4.5, 5, 6, 7, 8, 10, 12, 16};
    // Takes the finest step that fits the time. At 50 ns a pixel, 1920 x 1080 needs 34 ms with
    // 1.75 and 26 ms with 2, so 2 is chosen. Steps finer than the present one must fit into 97 %
    // of the time, and no step is passed over once it leaves 40,000 pixels or fewer.
    for (const double coarseness : steps) {
        const double pixels = pixelsOf(size) / (coarseness * coarseness);
        const double time = coarseness < m_coarseness ? 0.97 * QuickTime : QuickTime; // no going back and forth
        if (pixels <= FewestPixels || pixels * secondsPerPixel <= time)
            return coarseness;
    }
    return std::end(steps)[-1];
}

void QuickDrawing::keepBackPicture(const Ref<Picture> &picture)
{
    // Scaled only when another picture comes. Width and height are bounded separately, so its
    // shape may change; addBackground() stretches it to the right area anyway.
    if (std::exchange(m_backPicture, picture) != picture)
        m_smallBackPicture = picture ? scaledBackPicture(picture, picture->size().boundedTo({1280, 960})) : QImage();
}

void QuickDrawing::draw(const PictureOrder &order, const LitScene &scene, EyePictures &eyes)
{
    eyes.resize(order.eyes.size());
    m_surveys.resize(eyes.size());
    keepBackPicture(order.backPicture);
    if (eyes.empty())
        return;
    if (m_secondsPerPixel == 0)
        m_secondsPerPixel = FirstGuess / tbb::this_task_arena::max_concurrency();
    QElapsedTimer clock;
    clock.start();

    const double planned = coarsenessFor(order.format.size, m_secondsPerPixel);
    // 1920 x 1080 is 144 times the survey's pixels, so 12 real pixels lie between samples; with a
    // planned coarseness of 2 that makes a step of 6.
    const double step = std::clamp(std::sqrt(pixelsOf(order.format.size) / SurveyPixels) / planned, 3.0, 6.0);
    double surveyed = 0;
    for (size_t i = 0; i < eyes.size(); ++i) {
        survey(scene, traceOrder(order, order.eyes[i], planned * step), m_surveys[i]);
        surveyed += pixelsOf(m_surveys[i].size);
    }
    // The survey warns of a scene that has suddenly become slow: lamps switched on, a roof made translucent.
    const double surveyTime = secondsOf(clock), perSurveyed = surveyTime / surveyed;
    // The cost of a pixel rises by the same factor before the coarseness is chosen, so this very
    // picture is already coarser. The survey's own time is replaced, not averaged: half of the old
    // value would let part of the same jump count again.
    if (m_secondsPerSurveyed > 0 && perSurveyed > 1.8 * m_secondsPerSurveyed) {
        m_secondsPerPixel *= perSurveyed / m_secondsPerSurveyed;
        m_secondsPerSurveyed = perSurveyed;
    }
    learn(m_secondsPerSurveyed, perSurveyed);
    // Chosen anew after the survey's warning; it can differ from what was planned.
    m_coarseness = coarsenessFor(order.format.size, m_secondsPerPixel);

    double traced = 0;
    for (size_t i = 0; i < eyes.size(); ++i) {
        TraceOrder one = traceOrder(order, order.eyes[i], m_coarseness);
        one.quick = true;
        traceQuickly(scene, one, m_surveys[i], eyes[i]);
        // Nothing is learnt from a picture that failed, since its time would be far too short.
        if (eyes[i].image.isNull())
            return;
        addBackground(eyes[i].image, order, order.eyes[i], one, scene, m_smallBackPicture);
        // The traced picture moves to m_rough and the smoothed one is written into the memory it
        // gave up. If that memory cannot be had, the stairs stay. Outlines follow later and are
        // not smoothed.
        if (reuse(m_rough, one.size, eyes[i].image.format())) {
            m_rough.swap(eyes[i].image);
            smoothStairs(m_rough, eyes[i].image);
        }
        finish(eyes[i], order, one, *scene.rays, m_coarseness);
        traced += pixelsOf(one.size);
    }
    // The survey's time is spread over the pixels it serves: with a step of 6 there are 36 for
    // each sample, so 360 ns a sample add 10 ns a pixel.
    learn(m_secondsPerPixel, (secondsOf(clock) - surveyTime) / traced + perSurveyed / (step * step));
}

} // namespace engine
