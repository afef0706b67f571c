#pragma once
// The random numbers of one path. Over the passes of a pixel each pair covers its square evenly (Sobol's sequence with
// Owen's scrambling by hashes), and the same scene always gives the same picture.

#include <QtGlobal>
#include <glm/glm.hpp>
#include <glm/gtc/constants.hpp>

namespace qmrender
{

inline quint32 hashed(quint32 x)
{
    x = (x ^ x >> 16) * 0x7feb352du;
    x = (x ^ x >> 15) * 0x846ca68bu;
    return x ^ x >> 16;
}
/// From 0 to below 1.
inline float fraction(quint32 bits) { return float(bits >> 8) * 0x1p-24f; }

class Sampler
{
public:
    Sampler(quint32 pixel, quint32 pass) : m_seed(hashed(pixel + 1)), m_pass(reversed(pass)) {}

    glm::vec2 pair()
    {
        const quint32 x = nextIndex();
        quint32 y = x ^ (x & 0xaaaaaaaa) >> 1;
        y ^= (y & 0xcccccccc) >> 2;
        y ^= (y & 0xf0f0f0f0) >> 4;
        y ^= (y & 0xff00ff00) >> 8;
        y ^= y >> 16;
        return {scrambled(x, m_seed * 0x9e3779b9u), scrambled(y, m_seed * 0x85ebca6bu)};
    }
    float one()
    {
        const quint32 x = nextIndex();
        return scrambled(x, m_seed * 0x9e3779b9u);
    }
    /// Plain chance; takes no pair.
    quint32 bits() { return m_chance = hashed(m_chance + (m_seed ^ m_pass)); }

private:
    static quint32 reversed(quint32 x)
    {
        x = (x & 0x55555555) << 1 | (x >> 1 & 0x55555555);
        x = (x & 0x33333333) << 2 | (x >> 2 & 0x33333333);
        return __builtin_bswap32((x & 0x0f0f0f0f) << 4 | (x >> 4 & 0x0f0f0f0f));
    }
    /// Each bit is turned over or not by those below it.
    static quint32 permuted(quint32 x, quint32 seed)
    {
        x += seed;
        for (const quint32 factor : {0x6c50b47cu, 0xb82f1e52u, 0xc7afe638u, 0x8d22f6e6u})
            x ^= x * factor;
        return x;
    }
    static float scrambled(quint32 x, quint32 seed) { return fraction(reversed(permuted(x, seed))); }
    quint32 nextIndex() { return reversed(permuted(m_pass, m_seed = hashed(m_seed + 1))); }

    quint32 m_seed, m_pass, m_chance = 1;
};

/// A point of the unit disc.
inline glm::vec2 onDisc(glm::vec2 random)
{
    const float angle = glm::two_pi<float>() * random.y;
    return std::sqrt(random.x) * glm::vec2(std::cos(angle), std::sin(angle));
}

/// The vector whose z runs along the unit axis.
inline glm::vec3 around(const glm::vec3 &axis, glm::vec2 across, float along)
{
    const float sign = std::copysign(1.0f, axis.z), a = -1 / (sign + axis.z), b = axis.x * axis.y * a;
    return across.x * glm::vec3(1 + sign * axis.x * axis.x * a, sign * b, -sign * axis.x) +
           across.y * glm::vec3(b, sign + axis.y * axis.y * a, -axis.y) + along * axis;
}

inline float brightness(const glm::vec3 &light) { return glm::dot(light, glm::vec3(0.25f, 0.6f, 0.15f)); }

} // namespace qmrender
