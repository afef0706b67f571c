#pragma once
// Makes a picture of few pixels presentable, in less time than QImage would take. All pictures have 32 bits.

#include <QImage>

namespace engine
{

/// Gives the picture this size and format. It keeps its memory when it can, because getting that anew takes longer
/// than filling it. False when there is not enough.
bool reuse(QImage &picture, QSize size, QImage::Format format);

/// Evens out the stairs along edges. Both pictures have the same size.
void smoothStairs(const QImage &from, QImage &to);

/// Fills an area of `to` with the whole picture, which is not larger.
void enlarge(const QImage &from, QImage &to, const QRect &area);

} // namespace engine
