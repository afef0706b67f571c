/*
 * A mutex guards the percentage and the texts, which are read as one copy; the cancel flag is
 * atomic and needs no lock.
 */
#pragma once
#include <QMutex>
#include <QString>
#include <atomic>

/// Between long work on one thread and its window on another.
class Progress
{
public:
    struct State {
        int percent = 0;
        QString text, detail;
    };

    void step(int percent, const QString &text)
    {
        const QMutexLocker lock(&m_mutex);
        // An empty detail goes in as well, so that of the step before disappears.
        m_state = {percent, text, {}};
    }
    void setDetail(const QString &detail)
    {
        const QMutexLocker lock(&m_mutex);
        m_state.detail = detail;
    }
    State state() const
    {
        const QMutexLocker lock(&m_mutex);
        return m_state;
    }

    std::atomic<bool> cancelled = false;

private:
    mutable QMutex m_mutex;
    State m_state;
};
