#pragma once
// What the first bytes of a bitmap tell about the bytes that follow. Qt shows a bitmap that is cut short, with
// leftovers of memory in the place of what is missing.

#include <QIODevice>

#include <optional>

struct BitmapHead {
    static constexpr int Length = 34;

    qint64 width = 0, height = 0;
    int bits = 0;
    qint64 start = 0, line = 0; // bytes before the pixels, and of a line of them

    /// Whether a file of so many bytes holds all pixels.
    bool fits(qint64 bytes) const
    {
        const bool sound = width > 0 && height > 0 && bits > 0 && bits <= 32;
        return sound && start <= bytes && line <= (bytes - start) / height;
    }
};
/// Nothing for compressed and very old bitmaps, and for other files.
std::optional<BitmapHead> bitmapHead(QByteArrayView start);

/// Whether the device begins with a bitmap and ends within it.
bool isCutShort(QIODevice &device);
