/*
 * Turns a part file into a series of pictures of it going round. start() counts the order and
 * calls next(), which loads when the counts differ and otherwise draws a frame; run() sends that
 * job to the stage's thread and brings the result back to the owner's. m_busy spans both halves.
 * The counters, the order and the timer are touched on the owner's thread alone, the stage and its
 * engine on the other.
 */
#include "proppane/preview.h"

#include "engine/files.h"
#include "engine/session.h"
#include "engine/views.h"

namespace proppane
{
namespace
{
constexpr int PerspectivePane = 3, FrameMilliseconds = 33;
constexpr double DegreesPerSecond = 50;
} // namespace

// The three side ratios choose the branch. For (2, 1, 1), xy and xz are 2, so the last branch
// divides by 1.5 * 2 and gives 1 - 1/3 = 0.6667.
double previewFill(const Vec3 &extent)
{
    const auto ratio = [](double a, double b) { return b == 0 ? 10 : a / b; };
    const auto even = [](double r) { return r > 0.9 && r < 1.2; };
    const double xy = ratio(extent.x, extent.y), xz = ratio(extent.x, extent.z), yz = ratio(extent.y, extent.z);
    double fill = 1 - (yz - 1) / (1.5 * yz);
    if (even(xy))
        fill = even(xz) ? 1 : yz < 1 ? 1 - (1 - yz) / 3 : yz > 2.8 ? 0.9 : fill;
    else if (xy < 1)
        fill = yz < 1.2 ? 1 - (1 - yz) / 2.5 : fill;
    else if (even(xz))
        fill = 0.9;
    else if (xz < 1)
        fill = 1 - (1 - xz) / 2.5;
    else
        fill = 1 - (xz - 1) / (xz > 100 ? 2 * xz : xz > 5 ? 1.7 * xz : xz > 1.8 ? 1.5 * xz : 2.5);
    // A NaN fails both comparisons, so it gives 1 as well.
    return fill >= 0 && fill <= 1 ? fill : 1;
}

class Preview::Stage : public QObject
{
public:
    /// The part's extent; nothing when there is no part.
    std::optional<Vec3> load(const Order &order)
    {
        // Goes before the new engine is made; assigning over the old one would have both alive for
        // a moment.
        m_engine.reset();
        if (order.path.isEmpty())
            return {};
        m_engine = std::make_unique<Engine>(); // the only one of this thread, so it is current
        Qmi_SetMessageSwitch(0);
        Qmi_EnableUndo(false);
        Qmi_SetSearchPath(0, 0, order.pictureFolder);
        const int part = Qmi_LoadFile(-1, order.path);
        Box3 box;
        if (part < 0 || Qmi_GetPartsDefBoundary(part, box) < 0)
            return {};
        m_size = order.size;
        if (!m_size.isEmpty())
            FitPreviewView(box.max - box.min);
        return box.max - box.min;
    }

    QImage draw(double turn)
    {
        look(turn);
        return Qmi_RenderPicture(PerspectivePane, m_size, {.transparent = true});
    }

private:
    void look(double turn) const
    {
        ViewAngles view = m_start;
        view.direction = std::remainder(view.direction + turn, 360);
        Qmi_SetView2(0, 0, view);
    }

    /// Far enough that no corner leaves the picture on its way round.
    void FitPreviewView(const Vec3 &extent)
    {
        Qmi_SetScreenSize(PerspectivePane, m_size.width(), m_size.height());
        Qmi_ViewInitialize();
        Qmi_ViewWholePerspective(0, previewFill(extent));
        Qmi_GetView2(0, 0, m_start);
        for (int turn = 0; turn < 180; turn += 10) {
            look(turn);
            Qmi_ViewWholePerspective(0, 0.98);
            ViewAngles fitted;
            Qmi_GetView2(0, 0, fitted);
            // Keeps the farthest distance of the 18 angles, so the distance need not change during
            // the turn.
            m_start.distance = std::max(m_start.distance, fitted.distance);
        }
    }

    std::unique_ptr<Engine> m_engine;
    ViewAngles m_start;
    QSize m_size;
};

Preview::Preview() : m_stage(new Stage)
{
    m_stage->moveToThread(&m_thread);
    // Deleted by its own thread as that ends, so the engine is freed where it was made.
    connect(&m_thread, &QThread::finished, m_stage, &QObject::deleteLater);
    m_thread.start();
    m_frames.setInterval(FrameMilliseconds);
    m_frames.setTimerType(Qt::PreciseTimer);
    m_frames.callOnTimeout(this, &Preview::next);
}

Preview::~Preview()
{
    m_thread.quit();
    m_thread.wait();
}

void Preview::start(const Order &order)
{
    m_order = order;
    ++m_wanted;
    m_frames.stop();
    next();
}

void Preview::stop()
{
    // The empty order goes the usual way: load() drops the engine and returns before making
    // another.
    if (!m_order.path.isEmpty())
        start({});
}

/// Does the job on the thread, and then here what follows from its result, unless another order has come.
template <class Job, class Then> void Preview::run(Job job, Then then)
{
    m_busy = true;
    QMetaObject::invokeMethod(m_stage, [this, job, then] {
        // Stays empty after an exception, which `then` takes for a failed load or a null picture.
        decltype(job()) result;
        try {
            result = job();
        } catch (const std::exception &fault) {
            qWarning("No preview: %s", fault.what());
        }
        QMetaObject::invokeMethod(this, [this, then, result] {
            m_busy = false;
            if (m_loaded == m_wanted)
                then(result);
            else
                next();
        });
    });
}

void Preview::next()
{
    if (m_busy)
        return;
    if (m_loaded == m_wanted) {
        // The angle comes from the clock, not from a frame count, so skipped ticks cost smoothness
        // but not speed: 720 ms give 36 degrees.
        const double turn = m_clock.elapsed() * DegreesPerSecond / 1000;
        run([this, turn] { return m_stage->draw(turn); },
            [this](const QImage &picture) {
                if (picture.isNull())
                    m_frames.stop();
                else
                    emit drawn(picture);
            });
        return;
    }
    // Set before the job runs, so that a later start() makes the counts differ and run() drops
    // this result.
    m_loaded = m_wanted;
    run([this, order = m_order] { return m_stage->load(order); },
        [this](const std::optional<Vec3> &extent) {
            if (!extent)
                return;
            if (!m_order.size.isEmpty()) {
                m_clock.start();
                m_frames.start();
                next();
            }
            emit measured(*extent);
        });
}

} // namespace proppane
