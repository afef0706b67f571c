#pragma once
#include <QImage>

/// Reads a PNG file line by line into a smaller size, so that its pixels never fill the memory. Null for damaged files,
/// and for those that show a rough picture first, whose lines don't come in order.
QImage readSmallerPng(QIODevice &file, const QSize &size);
