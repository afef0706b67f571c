#pragma once
// Draws smooth lines over a picture, many of them at once.

#include "engine/basics.h"

#include <QImage>
#include <QRgb>
#include <span>
#include <vector>

class LinePainter
{
public:
    /// `depth` as in TracedPicture: lines that lie behind it are not seen. Empty: all are.
    LinePainter(QImage &image, std::span<const float> depth = {}) : m_image(image), m_depth(depth) {}

    /// From the scene to the picture: to clip coordinates, as a Projection gives them.
    void setMatrix(const glm::dmat4 &toPicture) { m_matrix = toPicture; }

    /// Lines between points of the scene; two numbers of points for each.
    void add(const glm::dmat4 &place, std::span<const float> points, int stride, std::span<const quint32> ends, QRgb colour, float width = 1);
    void add(const Vec3 &from, const Vec3 &to, QRgb colour, float width = 1);
    /// A line in pixels of the picture, from its top left corner; never hidden.
    void addFlat(glm::vec2 from, glm::vec2 to, QRgb colour, float width = 1);

    /// Draws what was added, in the order of adding.
    void paint();

private:
    struct Line {
        glm::vec3 from, to; // pixels, and the inverse of the depth; 0 never hidden
        QRgb colour;
        float width;
    };
    bool clip(const glm::vec4 &from, const glm::vec4 &to, Line &line) const;
    void paint(const Line &line, int top, int bottom);

    QImage &m_image;
    std::span<const float> m_depth;
    glm::dmat4 m_matrix{1.0};
    std::vector<Line> m_lines;
};
