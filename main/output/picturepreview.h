#pragma once
// Windows that show a finished picture, at its own size where the screen allows.

class QImage;
class QWidget;

namespace ImagePreviewForm
{
enum Kind { Plain = 0, Anaglyph = 1, Stereogram = 2 };
enum Answer { Cancel = 0, Save = 1, Again = 2 };
Answer Execute(Kind kind, const QImage &picture, QWidget *owner);
} // namespace ImagePreviewForm

namespace ILPreviewDialog
{
/// An arranged picture, which the user may save and print as often as he likes.
void Execute(const QImage &picture, QWidget *owner);
} // namespace ILPreviewDialog
