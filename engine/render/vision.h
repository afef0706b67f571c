#pragma once
// How people with other eyes see a picture.

#include <QImage>

namespace engine
{

struct Vision {
    int colourType = 0; // 1 P type, 2 D type
    float cataract = 0; // 0 to 1
    bool operator==(const Vision &) const = default;
};

/// The picture is premultiplied or opaque.
void simulate(QImage &picture, const Vision &vision);

} // namespace engine
