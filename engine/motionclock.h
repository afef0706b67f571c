#pragma once

/// Whether a motion runs that follows the clock: whoever shows the scene has to go on calling `Qmi_SetCurrentTime`.
bool clockMovesParts();

/// While it lives, motions start and end without their sounds: what happened before is only caught up with.
class SilentMotions
{
public:
    explicit SilentMotions(bool silent = true);
    ~SilentMotions();
    SilentMotions(const SilentMotions &) = delete;
    SilentMotions &operator=(const SilentMotions &) = delete;

private:
    const bool m_former;
};
