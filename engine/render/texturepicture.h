#pragma once
// A texture's picture ready for looking up points of it: in ever smaller copies, so that far surfaces don't flicker.

#include "engine/scenedata.h"

class TexturePicture
{
public:
    TexturePicture(const QImage &image, bool blackIsTransparent);

    /// Light of the picture around a place (0, 0 lower left, 1, 1 upper right, repeated) and how much of it covers.
    /// `blur` is the width of the area looked at, as a share of the picture.
    glm::vec4 at(glm::vec2 place, float blur) const;
    glm::vec2 size() const { return {float(m_levels[0].width), float(m_levels[0].height)}; }

private:
    struct Level {
        int width = 0, height = 0;
        std::vector<QRgb> pixels; // premultiplied with the cover
    };
    glm::vec4 at(const Level &level, glm::vec2 place) const;
    std::vector<Level> m_levels;
};

/// The same object for everyone who shows the picture; null when it cannot be decoded. Safe on any thread.
std::shared_ptr<const TexturePicture> texturePicture(const Ref<Picture> &picture, bool blackIsTransparent);
