/*
 * Turns a mesh into one flat block of bytes and back. packMesh writes a Head of flags and counts,
 * then vertices, groups, corner counts, corner differences, inner flags and texture coordinates;
 * unpackMesh reads them in just that order, so the two have to change together. Both measure a
 * mesh by isSound: packing mends one that fails, unpacking throws a FileFault. Values are copied
 * as they lie in memory, so the bytes follow the byte order of the machine.
 */
#include "engine/files/meshcode.h"

#include "platform/largememory.h"

#include <algorithm>

namespace engine
{

namespace
{
enum : quint32 {
    ShortVertices = 1, // 32-bit numbers, because all of them fit exactly
    ShortCoordinates = 2,
    OnlyTriangles = 4, // no list of corner counts
};
// Six numbers of 32 bits leave no gaps, so the head is copied whole as 24 bytes. The counts are of
// elements, not of bytes.
struct Head {
    quint32 flags, vertices, polygons, corners, inner, coordinates;
};

bool isSound(const SurfaceMesh &mesh)
{
    // Each entry of ends is the index just behind the last corner of its polygon: 3, 7 means a
    // triangle and a quadrangle, and then there must be 7 corners.
    int end = 0;
    for (const int next : mesh.ends) {
        if (next < end + 3)
            return false;
        end = next;
    }
    // An optional list is either empty or has one entry for each corner.
    const auto fits = [&](size_t size) { return size == 0 || size == mesh.corners.size(); };
    // A negative corner becomes a huge size_t, so the one comparison refuses it together with
    // those beyond the last vertex.
    return size_t(end) == mesh.corners.size() && mesh.groups.size() == mesh.ends.size() && fits(mesh.inner.size()) &&
           (mesh.corners.empty() || fits(mesh.textureCoordinates.size())) // held coordinates stand alone
           && std::all_of(mesh.corners.begin(), mesh.corners.end(),
                          [&](int corner) { return size_t(corner) < mesh.vertices.size(); }) &&
           std::all_of(mesh.groups.begin(), mesh.groups.end(),
                       [](int group) { return group >= 0 && group <= SurfaceMesh::LastGroup; });
}

/// The numbers of points one after the other.
template <class T> std::span<const double> numbersOf(const std::vector<T> &points)
{
    return {reinterpret_cast<const double *>(points.data()), points.size() * (sizeof(T) / sizeof(double))};
}

// One number that changes on the way to float and back makes the whole list long: 0.5 stays short,
// 0.1 does not. An empty list is short.
template <class T> bool areShort(const std::vector<T> &points)
{
    const std::span<const double> numbers = numbersOf(points);
    return std::all_of(numbers.begin(), numbers.end(), [](double value) { return double(float(value)) == value; });
}

// Fills a buffer of fixed size without checking for its end, so the size given must be the exact
// sum of all that is put.
class Writer
{
public:
    explicit Writer(size_t size) : m_bytes(size, Qt::Uninitialized), m_at(m_bytes.data()) {}
    template <class T> void put(T value)
    {
        std::memcpy(m_at, &value, sizeof value);
        m_at += sizeof value;
    }
    template <class T> void putPoints(const std::vector<T> &points, bool shorter)
    {
        for (const double number : numbersOf(points)) {
            const double value = storable(number);
            shorter ? put(float(value)) : put(value);
        }
    }
    QByteArray bytes() const { return m_bytes; }

private:
    QByteArray m_bytes;
    char *m_at;
};

// Reads from bytes that it does not own. get() checks nothing, so require() has to cover a value
// or a whole block first.
class Reader
{
public:
    explicit Reader(QByteArrayView bytes) : m_at(bytes.data()), m_end(bytes.data() + bytes.size()) {}
    template <class T> T get()
    {
        T value;
        std::memcpy(&value, m_at, sizeof value);
        m_at += sizeof value;
        return value;
    }
    /// To be asked before values are read.
    void require(quint64 bytes) const
    {
        if (quint64(m_end - m_at) < bytes)
            throw FileFault();
    }
    template <class T> std::vector<T> getPoints(quint64 count, bool shorter)
    {
        const quint64 numbers = count * (sizeof(T) / sizeof(double));
        // Asked before the list is made, so a false count fails here and not in a huge allocation.
        // Two short Vec3 need 2 * 3 * 4 = 24 bytes.
        require(numbers * (shorter ? sizeof(float) : sizeof(double)));
        std::vector<T> points;
        resizeLarge(points, count);
        auto *number = reinterpret_cast<double *>(points.data());
        bool finite = true;
        for (quint64 i = 0; i < numbers; ++i) {
            number[i] = shorter ? get<float>() : get<double>();
            // Written so that a NaN fails too, since its comparison is false.
            finite &= std::abs(number[i]) <= LargestNumber;
        }
        if (!finite)
            throw FileFault();
        return points;
    }
    bool atEnd() const { return m_at == m_end; }

private:
    const char *m_at, *m_end;
};
} // namespace

QByteArray packMesh(const SurfaceMesh &mesh)
{
    if (!isSound(mesh)) {
        SurfaceMesh mended = mesh;
        makeSound(mended);
        // Goes one level deeper at most: what is passed on is sound, and an empty mesh is sound as
        // well.
        return packMesh(isSound(mended) ? mended : SurfaceMesh());
    }
    // No polygon has fewer than three corners, so 4 polygons with 12 corners can only be
    // triangles.
    const bool triangles = mesh.corners.size() == mesh.ends.size() * 3;
    const bool shortVertices = areShort(mesh.vertices), shortCoordinates = areShort(mesh.textureCoordinates);
    const Head head{(triangles ? OnlyTriangles : 0u) | (shortVertices ? ShortVertices : 0u) |
                        (shortCoordinates ? ShortCoordinates : 0u),
                    quint32(mesh.vertices.size()),
                    quint32(mesh.ends.size()),
                    quint32(mesh.corners.size()),
                    quint32(mesh.inner.size()),
                    quint32(mesh.textureCoordinates.size())};
    // Must match the puts below. A single triangle with short vertices and nothing optional takes
    // 24 + 36 + 4 + 12 = 76 bytes.
    Writer out(sizeof head + mesh.vertices.size() * (shortVertices ? 12 : 24) + mesh.ends.size() * (triangles ? 4 : 8) +
               mesh.corners.size() * 4 + mesh.inner.size() +
               mesh.textureCoordinates.size() * (shortCoordinates ? 8 : 16));
    out.put(head);
    out.putPoints(mesh.vertices, shortVertices);
    for (const int group : mesh.groups)
        out.put(group);
    if (!triangles)
        for (int i = 0; i < mesh.polygons(); ++i)
            out.put(mesh.ends[i] - mesh.begin(i));
    int last = 0; // differences to the corner before compress far better than the numbers
    // Corners 5, 6, 4 are written as 5, 1, -2.
    for (const int corner : mesh.corners) {
        out.put(corner - last);
        last = corner;
    }
    for (const bool inner : mesh.inner)
        out.put(char(inner));
    out.putPoints(mesh.textureCoordinates, shortCoordinates);
    return out.bytes();
}

SurfaceMesh unpackMesh(QByteArrayView bytes)
{
    Reader in(bytes);
    in.require(sizeof(Head));
    const Head head = in.get<Head>();
    const bool triangles = head.flags & OnlyTriangles;
    SurfaceMesh mesh;
    mesh.vertices = in.getPoints<Vec3>(head.vertices, head.flags & ShortVertices);

    // Covers groups, counts, corners and inner flags at once, in 64 bits so that the sum cannot
    // wrap.
    in.require(head.polygons * (triangles ? 4ull : 8ull) + head.corners * 4ull + head.inner);
    resizeLarge(mesh.groups, head.polygons);
    for (int &group : mesh.groups)
        group = in.get<int>();
    resizeLarge(mesh.ends, head.polygons);
    quint32 end = 0;
    for (int &next : mesh.ends) {
        const quint32 count = triangles ? 3 : in.get<quint32>();
        // Compares with what is left, because end + count could wrap. With 10 corners and end at
        // 7, a count of 4 is refused.
        if (count > head.corners - end)
            throw FileFault();
        next = int(end += count);
    }
    resizeLarge(mesh.corners, head.corners);
    int last = 0;
    // Added without sign, so false differences wrap instead of overflowing an int; isSound judges
    // the outcome.
    for (int &corner : mesh.corners)
        corner = last = int(quint32(last) + in.get<quint32>());
    mesh.inner.resize(head.inner);
    for (quint32 i = 0; i < head.inner; ++i)
        mesh.inner[i] = in.get<char>() != 0;
    mesh.textureCoordinates = in.getPoints<Vec2>(head.coordinates, head.flags & ShortCoordinates);
    if (!in.atEnd() || !isSound(mesh))
        throw FileFault();
    return mesh;
}

} // namespace engine
