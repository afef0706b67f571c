#pragma once
// The sums of all samples, and the picture that is made of them. Only the light on the surfaces is smoothed, along
// their normals, depths and colours; textures, sun shadows and outlines come from the samples as they are.

#include "qmrender/tracer/paths.h"

namespace qmrender
{

class Film
{
public:
    explicit Film(QSize size);

    QSize size() const { return m_size; }
    /// Different rows may be exposed at the same time. `light` is what the balance makes of the sample.
    void add(int x, int y, const Sample &sample, glm::vec3 light);
    /// Every pixel of the row has got one more sample.
    void finishRow(int y) { ++m_passes[y]; }
    int passesOf(int y) const { return m_passes[y]; }

    /// Paints the scene over the background, a picture of the film's size with 32 bits.
    void develop(QImage &background) const;

private:
    struct Pixel {
        glm::vec3 plain{0}, light{0}, colour{0}, normal{0};
        float depth = 0, through = 0;
        float squares = 0; // of the brightness of the light without the colour
    };
    class Strip;

    QSize m_size;
    std::vector<Pixel> m_pixels;
    std::vector<int> m_passes; // by row
};

} // namespace qmrender
