#pragma once
// How a camera was held, where Qt does not look it up: in PNG and WebP files.

#include <QImageIOHandler>

QImageIOHandler::Transformations cameraTurn(QIODevice &file);
/// As Qt turns the pictures of other formats.
QImage turned(QImage picture, QImageIOHandler::Transformations turn);
