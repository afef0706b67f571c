#pragma once
// A part file that turns.

#include "engine/basics.h"

#include <QElapsedTimer>
#include <QImage>
#include <QThread>
#include <QTimer>

namespace proppane
{

/// The share of the picture that a part of this extent takes: long ones get room to turn.
double previewFill(const Vec3 &extent);

/// Loads and draws on a thread and in an engine of its own, so the window's thread never waits. There is never more
/// than one job under way: of the parts that are asked for meanwhile, only the last is loaded.
class Preview : public QObject
{
    Q_OBJECT
public:
    struct Order {
        QString path;
        QString pictureFolder; ///< for pictures that the file only names
        QSize size;            ///< in pixels; empty: the part is only measured
    };

    Preview();
    ~Preview() override;

    void start(const Order &order);
    /// Frees the part; nothing runs afterwards.
    void stop();
    bool isIdle() const { return !m_busy && !m_frames.isActive(); }

signals:
    /// Neither comes for a part that was replaced or stopped, or that cannot be loaded.
    void measured(const Vec3 &extent);
    void drawn(const QImage &picture);

private:
    class Stage;
    void next();
    template <class Job, class Then> void run(Job job, Then then);

    QThread m_thread;
    Stage *m_stage; // lives on the thread
    Order m_order;
    int m_wanted = 0, m_loaded = 0; // count the orders
    bool m_busy = false;
    QTimer m_frames;
    QElapsedTimer m_clock;
};

} // namespace proppane
