#pragma once
#include <QDBusPendingReply>

/// While it lives, the screen stays on and the machine doesn't fall asleep: for playback and long recordings.
class StayAwake
{
public:
    /// `reason` is shown by the desktop's power settings.
    explicit StayAwake(const QString &reason);
    ~StayAwake();
    StayAwake(const StayAwake &) = delete;
    StayAwake &operator=(const StayAwake &) = delete;

private:
    QDBusPendingReply<uint> m_inhibition;
};
