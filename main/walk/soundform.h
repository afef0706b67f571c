#pragma once
// The four sounds of a part's motion: at the start and the end of its way there and of its way back.

class QWidget;

namespace SoundForm
{
/// Modal. A motion of one key has only the first sound. True when the sounds were written.
bool SoundSet(QWidget *owner, int model, int keys);
} // namespace SoundForm
