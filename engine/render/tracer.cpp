#include "engine/render/tracer.h"

#include "engine/render/parallel.h"
#include "engine/render/tones.h"


namespace
{
constexpr float Infinite = std::numeric_limits<float>::infinity();
constexpr int Block = 4;             // pixels across that share what their rays find
constexpr float CornerReach = 1200;  // mm
constexpr float SunSpread = 0.07f;   // largest radius of the sun at distance 1
constexpr int Reflections = 3, Layers = 24;

/// The lines of sight: linear in the pixel, and as long as one mm of depth.
struct PixelRays {
    glm::vec3 origin, originX, originY, direction, directionX, directionY, forward;
    float pixelWidth = 0, pixelSpread = 0; // mm that a pixel covers: width + spread * depth

    PixelRays(const Projection &projection, QSize size)
    {
        const Vec3 ahead = glm::transpose(glm::dmat3(projection.view)) * Vec3(0, 0, -1);
        const auto at = [&](double x, double y) {
            Ray ray = projection.ray({2 * x / size.width() - 1, 1 - 2 * y / size.height()});
            ray.direction /= glm::dot(ray.direction, ahead);
            return ray;
        };
        const Ray first = at(0, 0), right = at(1, 0), below = at(0, 1);
        forward = ahead;
        origin = first.origin;
        originX = right.origin - first.origin;
        originY = below.origin - first.origin;
        direction = first.direction;
        directionX = right.direction - first.direction;
        directionY = below.direction - first.direction;
        pixelWidth = glm::length(originX);
        pixelSpread = glm::length(directionX);
    }
    glm::vec3 originAt(float x, float y) const { return origin + originX * x + originY * y; }
    glm::vec3 directionAt(float x, float y) const { return direction + directionX * x + directionY * y; }
    float pixelAt(float depth) const { return pixelWidth + pixelSpread * depth; }
};

/// What is known of a pixel before its neighbours are asked.
struct Pixel {
    glm::vec3 light{0, 0, 0};             // all but the following two
    glm::vec3 ambient{0, 0, 0}, sun{0, 0, 0}; // light of the main surface if nothing keeps it off
    float open = 1, sunny = 1;            // how much of both arrives, by the one ray that was sent
    float through = 0;                    // share of the background
    glm::vec3 normal{0, 0, 0};
    float depth = Infinite;
    quint32 surface = 0;                  // part and shape, 0 none

    bool sameSurface(const Pixel &other) const
    {
        return surface == other.surface && glm::dot(normal, other.normal) > 0.9f &&
               std::abs(depth - other.depth) < 0.05f * depth;
    }
};

struct ShadowContext {
    RTCIntersectContext rtc; // first: Embree gives back its address
    const SurfaceLooks *looks;
};

RayHit hitOf(unsigned part, unsigned shape, unsigned triangle, float u, float v, const glm::vec3 &normal)
{
    return {int(part), int(shape), int(triangle), u, v, normal};
}

/// Lets light pass through glass and the gaps of leaves.
void passThrough(const RTCFilterFunctionNArguments *args)
{
    const SurfaceLooks &looks = *reinterpret_cast<const ShadowContext *>(args->context)->looks;
    for (unsigned i = 0; i < args->N; ++i) {
        if (args->valid[i] != -1)
            continue;
        const RayHit hit = hitOf(RTCHitN_instID(args->hit, args->N, i, 0), RTCHitN_geomID(args->hit, args->N, i),
                                 RTCHitN_primID(args->hit, args->N, i), RTCHitN_u(args->hit, args->N, i),
                                 RTCHitN_v(args->hit, args->N, i), glm::vec3(0));
        if (looks.shade(hit) < 0.5f)
            args->valid[i] = 0;
    }
}

glm::vec3 anyAcross(const glm::vec3 &n) { return glm::normalize(glm::cross(std::abs(n.z) > 0.9f ? glm::vec3(1, 0, 0) : glm::vec3(0, 0, 1), n)); }

class Tracer
{
public:
    Tracer(const RayScene &scene, const SurfaceLooks &looks, const Lighting &lighting, const TraceOrder &order)
        : m_scene(scene), m_looks(looks), m_lighting(lighting), m_order(order), m_rays(order.projection, order.size),
          m_width(order.size.width()), m_height(order.size.height()), m_pixels(size_t(m_width) * m_height),
          m_colours(m_pixels.size()), m_blocksAcross((m_width + Block - 1) / Block),
          m_even(size_t(m_blocksAcross) * ((m_height + Block - 1) / Block))
    {
        rtcInitIntersectContext(&m_scattered);
        rtcInitIntersectContext(&m_coherent);
        m_coherent.flags = RTC_INTERSECT_CONTEXT_FLAG_COHERENT;
        m_background = lightOf(order.background);
        m_sunTaken = std::min(2 * order.shadowDarkness, 1.0f);
        m_skyTaken = std::max(2 * order.shadowDarkness - 1, 0.0f);
        m_toSun = lighting.toSun();
        m_sunX = anyAcross(m_toSun);
        m_sunY = glm::cross(m_toSun, m_sunX);
        m_shadows = order.lit && order.effects && lighting.hasSun() && order.shadowDarkness > 0;
        m_corners = order.lit && order.corners;
        for (int i = 0; i < Block * Block; ++i) {
            // Neighbours get places that lie far apart: 16 points spread evenly over disc and hemisphere.
            static const int order4x4[] = {0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5};
            const float share = (order4x4[i] + 0.5f) / (Block * Block), angle = order4x4[i] * 2.39996323f;
            const float radius = std::sqrt(share);
            m_disc[i] = {radius * std::cos(angle), radius * std::sin(angle)};
            m_reach[i] = CornerReach * (((order4x4[i] * 7) % 16) + 0.5f) / (Block * Block);
        }
    }

    TracedPicture draw()
    {
        forBlocks([this](int x, int y) { traceBlock(x, y); });
        forRows([this](int y) {
            for (int x = 0; x < m_width; ++x)
                m_colours[index(x, y)] = shared(x, y);
        });
        TracedPicture result{QImage(m_order.size, QImage::Format_RGB32), std::vector<float>(m_pixels.size())};
        uchar *bits = result.image.bits();
        const qsizetype stride = result.image.bytesPerLine();
        forRows([&](int y) {
            auto *line = reinterpret_cast<QRgb *>(bits + y * stride);
            for (int x = 0; x < m_width; ++x) {
                line[x] = colourOf(m_order.smoothEdges && isEdge(x, y) ? smoothed(x, y) : m_colours[index(x, y)]);
                result.depth[index(x, y)] = m_pixels[index(x, y)].depth;
            }
        });
        return result;
    }

private:
    size_t index(int x, int y) const { return size_t(y) * m_width + x; }
    template <class F> void forBlocks(F &&work)
    {
        tbb::parallel_for(tbb::blocked_range2d<int>(0, (m_height + Block - 1) / Block, 4, 0, m_blocksAcross, 8), [&](const auto &range) {
            const FastFloats fast;
            for (int y = range.rows().begin(); y < range.rows().end(); ++y)
                for (int x = range.cols().begin(); x < range.cols().end(); ++x)
                    work(x * Block, y * Block);
        });
    }
    template <class F> void forRows(F &&work)
    {
        tbb::parallel_for(tbb::blocked_range<int>(0, m_height, 8), [&](const auto &range) {
            const FastFloats fast;
            for (int y = range.begin(); y < range.end(); ++y)
                work(y);
        });
    }
    float firstDepth() const { return float(m_order.near); }
    float lastDepth() const { return m_order.far > m_order.near ? float(m_order.far) : Infinite; }

    RTCRayHit rayAt(const glm::vec3 &from, const glm::vec3 &direction, float start, float end) const
    {
        RTCRayHit r;
        r.ray = {from.x, from.y, from.z, start, direction.x, direction.y, direction.z, 0, end, m_order.seen, 0, 0};
        r.hit.geomID = r.hit.instID[0] = RTC_INVALID_GEOMETRY_ID;
        return r;
    }
    bool meet(RTCRayHit &ray) const
    {
        RTCIntersectContext context;
        rtcInitIntersectContext(&context);
        rtcIntersect1(m_scene.tree.get(), &context, &ray);
        return ray.hit.geomID != RTC_INVALID_GEOMETRY_ID;
    }
    bool isSunny(const glm::vec3 &point) const
    {
        ShadowContext context;
        rtcInitIntersectContext(&context.rtc);
        context.rtc.filter = passThrough;
        context.looks = &m_looks;
        RTCRay r{point.x, point.y, point.z, 0, m_toSun.x, m_toSun.y, m_toSun.z, 0, Infinite, m_order.shading, 0, 0};
        rtcOccluded1(m_scene.tree.get(), &context.rtc, &r);
        return r.tfar >= 0;
    }
    glm::vec3 backgroundAt(int x, int y) const
    {
        if (m_order.backPicture.isNull())
            return m_background;
        return lightOf(reinterpret_cast<const QRgb *>(m_order.backPicture.constScanLine(y))[x]);
    }

    /// The light that a surface sends to the eye, in the three shares of a pixel.
    struct Shares {
        glm::vec3 light, ambient, sun;
    };
    Shares sharesOf(const Surface3D &surface, int part, const glm::vec3 &point, const glm::vec3 &toEye) const
    {
        if (!m_order.lit || !surface.lit)
            return {unexposed(surface.colour) + surface.emission, glm::vec3(0), glm::vec3(0)};
        const Illumination i = m_lighting.at(part, point, surface.normal, toEye, surface.gloss);
        // Light from all around comes a little more from above.
        const float sky = 0.9f + 0.1f * surface.normal.z;
        return {surface.emission + surface.colour * i.diffuse + surface.specular * i.highlight,
                surface.darkColour * i.ambient * sky, surface.colour * i.sun + surface.specular * i.sunHighlight};
    }

    /// What is seen along a ray beyond the first surface: in a mirror, or on a fine edge.
    glm::vec3 lightAlong(glm::vec3 from, const glm::vec3 &direction, float start, float end, float width, float spread, int reflections) const
    {
        glm::vec3 sum(0);
        float through = 1;
        const glm::vec3 unit = glm::normalize(direction);
        for (int layer = 0; layer < Layers && through > 0.01f; ++layer) {
            RTCRayHit ray = rayAt(from, direction, start, end);
            if (!meet(ray))
                break;
            start = std::nextafter(ray.ray.tfar * 1.000001f, Infinite);
            Surface3D surface;
            const RayHit hit = hitOf(ray.hit.instID[0], ray.hit.geomID, ray.hit.primID, ray.hit.u, ray.hit.v, {ray.hit.Ng_x, ray.hit.Ng_y, ray.hit.Ng_z});
            if (!m_looks.at(hit, unit, width + spread * ray.ray.tfar, surface))
                continue;
            const glm::vec3 point = from + direction * ray.ray.tfar;
            sum += through * lightOfSurface(surface, hit.part, point, unit, ray.ray.tfar, reflections);
            through *= 1 - surface.opacity;
        }
        return sum + through * unexposed(m_background);
    }
    glm::vec3 lightOfSurface(const Surface3D &surface, int part, const glm::vec3 &point, const glm::vec3 &unit, float distance, int reflections) const
    {
        const Shares shares = sharesOf(surface, part, point, -unit);
        const bool sunny = !m_shadows || shares.sun == glm::vec3(0) || isSunny(lifted(point, surface, distance));
        const glm::vec3 own = shares.light + shares.ambient * skyShare(sunny) + shares.sun * sunShare(sunny);
        return own * (surface.opacity * (1 - surface.mirror)) + reflected(surface, point, unit, distance, reflections);
    }
    glm::vec3 reflected(const Surface3D &surface, const glm::vec3 &point, const glm::vec3 &unit, float distance, int reflections) const
    {
        if (surface.mirror <= 0 || !m_order.effects)
            return glm::vec3(0);
        const glm::vec3 direction = glm::reflect(unit, surface.normal);
        if (const TexturePicture *picture = m_looks.picture(surface.reflection)) {
            const glm::vec2 at(std::atan2(direction.y, direction.x) / 6.2831853f + 0.5f, std::asin(std::clamp(direction.z, -1.0f, 1.0f)) / 3.1415927f + 0.5f);
            return surface.mirror * unexposed(glm::vec3(picture->at(at, 0.002f)));
        }
        if (reflections <= 0)
            return surface.mirror * unexposed(m_background);
        return surface.mirror * lightAlong(lifted(point, surface, distance), direction, 0, Infinite, m_rays.pixelAt(distance), m_rays.pixelSpread, reflections - 1);
    }

    static glm::vec3 lifted(const glm::vec3 &point, const Surface3D &surface, float distance)
    {
        return point + surface.plane * (0.1f + 3e-5f * distance + 2e-6f * (std::abs(point.x) + std::abs(point.y) + std::abs(point.z)));
    }
    float sunShare(float sunny) const { return 1 - m_sunTaken * (1 - sunny); }
    float skyShare(float sunny) const { return 1 - m_skyTaken * (1 - sunny); }

    void traceBlock(int left, int top)
    {
        RTCRayHit16 rays;
        alignas(64) int valid[16];
        for (int i = 0; i < 16; ++i) {
            const int x = left + i % Block, y = top + i / Block;
            valid[i] = x < m_width && y < m_height ? -1 : 0;
            const glm::vec3 from = m_rays.originAt(x + 0.5f, y + 0.5f), direction = m_rays.directionAt(x + 0.5f, y + 0.5f);
            rays.ray.org_x[i] = from.x;
            rays.ray.org_y[i] = from.y;
            rays.ray.org_z[i] = from.z;
            rays.ray.dir_x[i] = direction.x;
            rays.ray.dir_y[i] = direction.y;
            rays.ray.dir_z[i] = direction.z;
            rays.ray.tnear[i] = firstDepth();
            rays.ray.tfar[i] = lastDepth();
            rays.ray.time[i] = 0;
            rays.ray.mask[i] = m_order.seen;
            rays.ray.id[i] = rays.ray.flags[i] = 0;
            rays.hit.geomID[i] = rays.hit.instID[0][i] = RTC_INVALID_GEOMETRY_ID;
        }
        RTCIntersectContext context = m_coherent;
        rtcIntersect16(valid, m_scene.tree.get(), &context, &rays);

        // The main surface of each pixel, whose light still has to be looked for.
        Surface3D surfaces[16];
        glm::vec3 points[16];
        alignas(64) int open[16], sunny[16];
        bool anyOpen = false, anySunny = false;
        for (int i = 0; i < 16; ++i) {
            open[i] = sunny[i] = 0;
            if (!valid[i])
                continue;
            Pixel &pixel = m_pixels[index(left + i % Block, top + i / Block)];
            pixel = Pixel{};
            pixel.through = 1;
            if (rays.hit.geomID[i] == RTC_INVALID_GEOMETRY_ID)
                continue;
            const glm::vec3 from(rays.ray.org_x[i], rays.ray.org_y[i], rays.ray.org_z[i]);
            const glm::vec3 direction(rays.ray.dir_x[i], rays.ray.dir_y[i], rays.ray.dir_z[i]);
            const glm::vec3 unit = glm::normalize(direction);
            RayHit hit = hitOf(rays.hit.instID[0][i], rays.hit.geomID[i], rays.hit.primID[i], rays.hit.u[i], rays.hit.v[i],
                               {rays.hit.Ng_x[i], rays.hit.Ng_y[i], rays.hit.Ng_z[i]});
            float depth = rays.ray.tfar[i];
            for (int layer = 0;; ++layer) {
                Surface3D &surface = surfaces[i];
                if (m_looks.at(hit, unit, m_rays.pixelAt(depth), surface)) {
                    const glm::vec3 point = from + direction * depth;
                    if (!pixel.surface) {
                        pixel.surface = quint32(hit.part * 7919 + hit.shape + 1);
                        pixel.normal = surface.normal;
                        pixel.depth = depth;
                    }
                    if (surface.opacity > 0.5f) {
                        const Shares shares = sharesOf(surface, hit.part, point, -unit);
                        const float weight = pixel.through * surface.opacity * (1 - surface.mirror);
                        pixel.light += shares.light * weight + pixel.through * reflected(surface, point, unit, depth, Reflections);
                        pixel.ambient = shares.ambient * weight;
                        pixel.sun = shares.sun * weight;
                        pixel.through *= 1 - surface.opacity;
                        points[i] = lifted(point, surface, depth);
                        open[i] = m_corners && shares.ambient != glm::vec3(0) ? -1 : 0;
                        sunny[i] = m_shadows && shares.sun != glm::vec3(0) ? -1 : 0;
                        anyOpen |= open[i] != 0;
                        anySunny |= sunny[i] != 0;
                        if (pixel.through > 0.01f) {
                            // Something behind a nearly opaque surface: seen without soft shadows.
                            pixel.light += pixel.through * lightAlong(from, direction, std::nextafter(depth * 1.000001f, Infinite), lastDepth(), m_rays.pixelWidth, m_rays.pixelSpread, 0);
                            pixel.through = 0;
                        }
                        break;
                    }
                    pixel.light += pixel.through * lightOfSurface(surface, hit.part, point, unit, depth, Reflections);
                    pixel.through *= 1 - surface.opacity;
                }
                RTCRayHit next = rayAt(from, direction, std::nextafter(depth * 1.000001f, Infinite), lastDepth());
                if (layer >= Layers || !meet(next))
                    break;
                depth = next.ray.tfar;
                hit = hitOf(next.hit.instID[0], next.hit.geomID, next.hit.primID, next.hit.u, next.hit.v, {next.hit.Ng_x, next.hit.Ng_y, next.hit.Ng_z});
            }
        }
        bool even = true;
        if (anySunny)
            even &= sendRays(left, top, sunny, points, m_order.shading, &Pixel::sunny, [&](int i, float &end) {
                end = Infinite;
                const glm::vec2 place = m_disc[i] * (SunSpread * m_order.shadowSoftness);
                return m_toSun + m_sunX * place.x + m_sunY * place.y;
            });
        if (anyOpen)
            even &= sendRays(left, top, open, points, m_order.seen, &Pixel::open, [&](int i, float &end) {
                end = m_reach[i];
                const glm::vec3 &n = surfaces[i].plane;
                const glm::vec3 x = anyAcross(n), y = glm::cross(n, x);
                const glm::vec2 place = m_disc[i];
                return x * place.x + y * place.y + n * std::sqrt(std::max(0.0f, 1 - place.x * place.x - place.y * place.y));
            });
        m_even[size_t(top / Block) * m_blocksAcross + left / Block] = even;
    }

    /// Sends one ray for each marked pixel and notes whether it got through. True when all did.
    template <class F>
    bool sendRays(int left, int top, const int (&marked)[16], const glm::vec3 (&points)[16], quint32 mask, float Pixel::*result, F &&directionOf)
    {
        RTCRay16 rays{};
        for (int i = 0; i < 16; ++i) {
            if (!marked[i])
                continue;
            const glm::vec3 direction = directionOf(i, rays.tfar[i]);
            rays.org_x[i] = points[i].x;
            rays.org_y[i] = points[i].y;
            rays.org_z[i] = points[i].z;
            rays.dir_x[i] = direction.x;
            rays.dir_y[i] = direction.y;
            rays.dir_z[i] = direction.z;
            rays.tnear[i] = rays.time[i] = 0;
            rays.mask[i] = mask;
            rays.id[i] = rays.flags[i] = 0;
        }
        ShadowContext context{m_scattered, &m_looks};
        context.rtc.filter = passThrough;
        rtcOccluded16(marked, m_scene.tree.get(), &context.rtc, &rays);
        bool all = true;
        for (int i = 0; i < 16; ++i)
            if (marked[i] && rays.tfar[i] < 0) {
                m_pixels[index(left + i % Block, top + i / Block)].*result = 0;
                all = false;
            }
        return all;
    }

    /// The pixel's colour with the sun and the surroundings that it and its neighbours found.
    glm::vec3 shared(int x, int y) const
    {
        const Pixel &pixel = m_pixels[index(x, y)];
        float open = pixel.open, sunny = pixel.sunny;
        if (pixel.surface && !isEven(x, y)) {
            open = sunny = 0;
            float weights = 0;
            for (int dy = -2; dy <= 2; ++dy)
                for (int dx = -2; dx <= 2; ++dx) {
                    if (x + dx < 0 || x + dx >= m_width || y + dy < 0 || y + dy >= m_height)
                        continue;
                    const Pixel &other = m_pixels[index(x + dx, y + dy)];
                    if (!pixel.sameSurface(other))
                        continue;
                    // Both ends of the row belong to the same of the 16 places.
                    const float weight = (std::abs(dx) == 2 ? 0.5f : 1) * (std::abs(dy) == 2 ? 0.5f : 1);
                    open += weight * other.open;
                    sunny += weight * other.sunny;
                    weights += weight;
                }
            open /= weights;
            sunny /= weights;
        }
        const glm::vec3 light = pixel.light + pixel.ambient * (open * skyShare(sunny)) + pixel.sun * sunShare(sunny);
        const glm::vec3 colour = m_order.lit || pixel.surface ? exposed(light) : light;
        return pixel.through > 0 ? colour + pixel.through * backgroundAt(x, y) : colour;
    }
    bool isEven(int x, int y) const
    {
        const auto block = [&](int i, int j) {
            return m_even[size_t(std::clamp(j, 0, m_height - 1) / Block) * m_blocksAcross + std::clamp(i, 0, m_width - 1) / Block] != 0;
        };
        return block(x - 2, y - 2) && block(x + 2, y - 2) && block(x - 2, y + 2) && block(x + 2, y + 2);
    }

    bool isEdge(int x, int y) const
    {
        const Pixel &pixel = m_pixels[index(x, y)];
        const auto differs = [&](int i, int j) {
            if (i < 0 || i >= m_width || j < 0 || j >= m_height)
                return false;
            const Pixel &other = m_pixels[index(i, j)];
            return pixel.surface != other.surface || (pixel.surface && (glm::dot(pixel.normal, other.normal) < 0.95f || std::abs(pixel.depth - other.depth) > 0.05f * pixel.depth));
        };
        return differs(x - 1, y) || differs(x + 1, y) || differs(x, y - 1) || differs(x, y + 1);
    }

    /// Sixteen finer rays tell how much of an edge pixel belongs to which of its neighbours.
    glm::vec3 smoothed(int x, int y) const
    {
        RTCRayHit16 rays;
        alignas(64) int valid[16];
        for (int i = 0; i < 16; ++i) {
            const float px = x + (i % 4 + 0.5f) / 4, py = y + (i / 4 + 0.5f) / 4;
            const glm::vec3 from = m_rays.originAt(px, py), direction = m_rays.directionAt(px, py);
            valid[i] = -1;
            rays.ray.org_x[i] = from.x;
            rays.ray.org_y[i] = from.y;
            rays.ray.org_z[i] = from.z;
            rays.ray.dir_x[i] = direction.x;
            rays.ray.dir_y[i] = direction.y;
            rays.ray.dir_z[i] = direction.z;
            rays.ray.tnear[i] = firstDepth();
            rays.ray.tfar[i] = lastDepth();
            rays.ray.time[i] = 0;
            rays.ray.mask[i] = m_order.seen;
            rays.ray.id[i] = rays.ray.flags[i] = 0;
            rays.hit.geomID[i] = rays.hit.instID[0][i] = RTC_INVALID_GEOMETRY_ID;
        }
        RTCIntersectContext context = m_coherent;
        rtcIntersect16(valid, m_scene.tree.get(), &context, &rays);
        glm::vec3 sum(0);
        for (int i = 0; i < 16; ++i) {
            const bool met = rays.hit.geomID[i] != RTC_INVALID_GEOMETRY_ID;
            const quint32 surface = met ? quint32(int(rays.hit.instID[0][i]) * 7919 + int(rays.hit.geomID[i]) + 1) : 0;
            glm::vec3 normal(0);
            if (met) {
                normal = glm::normalize(m_scene.parts[rays.hit.instID[0][i]].normalsToScene * glm::vec3(rays.hit.Ng_x[i], rays.hit.Ng_y[i], rays.hit.Ng_z[i]));
                if (normal.x * rays.ray.dir_x[i] + normal.y * rays.ray.dir_y[i] + normal.z * rays.ray.dir_z[i] > 0)
                    normal = -normal;
            }
            // The neighbour on the sample's side first, then the pixel itself, then all others.
            const int sideX = i % 4 < 2 ? -1 : 1, sideY = i / 4 < 2 ? -1 : 1;
            const int places[9][2] = {{0, 0}, {sideX, 0}, {0, sideY}, {sideX, sideY}, {-sideX, 0}, {0, -sideY}, {sideX, -sideY}, {-sideX, sideY}, {-sideX, -sideY}};
            float best = -2;
            glm::vec3 colour = m_colours[index(x, y)];
            for (const auto &place : places) {
                const int nx = x + place[0], ny = y + place[1];
                if (nx < 0 || nx >= m_width || ny < 0 || ny >= m_height)
                    continue;
                const Pixel &other = m_pixels[index(nx, ny)];
                if (other.surface != surface)
                    continue;
                const float alike = surface ? glm::dot(other.normal, normal) : 1;
                if (alike > best + 0.05f) {
                    best = alike;
                    colour = m_colours[index(nx, ny)];
                }
            }
            sum += colour;
        }
        return sum / 16.0f;
    }

    const RayScene &m_scene;
    const SurfaceLooks &m_looks;
    const Lighting &m_lighting;
    const TraceOrder &m_order;
    const PixelRays m_rays;
    const int m_width, m_height;
    std::vector<Pixel> m_pixels;
    std::vector<glm::vec3> m_colours;
    const int m_blocksAcross;
    std::vector<uchar> m_even; // by block: all rays to sun and surroundings got through
    RTCIntersectContext m_coherent, m_scattered;
    glm::vec3 m_background, m_toSun, m_sunX, m_sunY;
    float m_sunTaken = 0, m_skyTaken = 0;
    bool m_shadows = false, m_corners = false;
    glm::vec2 m_disc[Block * Block];
    float m_reach[Block * Block];
};
} // namespace

TracedPicture trace(const RayScene &scene, const SurfaceLooks &looks, const Lighting &lighting, const TraceOrder &order)
{
    return Tracer(scene, looks, lighting, order).draw();
}
