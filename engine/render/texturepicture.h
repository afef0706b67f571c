#pragma once
// A texture's picture ready for looking up points of it: in ever smaller copies, so that far surfaces don't flicker.

#include "engine/data/scenedata.h"

namespace engine
{

class TexturePicture
{
public:
    TexturePicture(const QImage &image, bool blackIsTransparent, int largestSide);

    /// Light of the picture around a place (0, 0 lower left, 1, 1 upper right, repeated) and how much of it covers.
    /// `blur` is the width of the area looked at, as a share of the picture.
    glm::vec4 at(glm::vec2 place, float blur) const;
    /// Whether some of what is beneath may show through.
    bool hasClearParts() const { return m_levels[0].image.hasAlphaChannel(); }

private:
    struct Level {
        QImage image; // premultiplied with the cover
        const QRgb *pixels;
        int width, height;
        QRgb at(glm::vec2 place) const;
    };
    std::vector<Level> m_levels;
    float m_side = 1;
};

/// Bytes that the decoded textures of all scenes together keep, beside those of a picture that is being drawn.
constexpr qint64 TextureBudget = 256 << 20;

/// How many pixels across and down pictures of these sizes may keep, so that all of them fit into the budget. The
/// largest ones give way first.
int largestTextureSide(std::span<const QSize> sizes);

/// The same object for everyone who shows the picture; null for none. A picture that cannot be decoded is replaced
/// by a sign of its absence. Those that were not asked for longest are forgotten. Safe on any thread.
std::shared_ptr<const TexturePicture> texturePicture(const Ref<Picture> &picture, bool blackIsTransparent,
                                                     int largestSide);

} // namespace engine
