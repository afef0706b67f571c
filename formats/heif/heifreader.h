#pragma once
// What is asked of the module that reads HEIC, HEIF and AVIF, as phones save them. It brings several video decoders
// along, so it is loaded for the first such file and not with the program.

#include <QImage>

extern "C" {
/// Whether the machine has a decoder: AV1 for AVIF, else HEVC.
bool hasHeifDecoder(bool av1);
/// The size is that of the upright picture; it stays empty when the bytes hold none. `picture` may be null. Where
/// `enough` pixels are asked for, the small copy does that phones keep in the file.
void readHeif(const QByteArray &file, QSize &size, QImage *picture, const QSize &enough);
}
