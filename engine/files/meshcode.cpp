#include "engine/files/meshcode.h"

#include <algorithm>

namespace {
// Corners are stored as differences to the corner before, which compresses far better than the numbers.
enum : quint32 {
    ShortVertices = 1,    // 32-bit numbers, because all of them fit exactly
    ShortCoordinates = 2,
    OnlyTriangles = 4,    // no list of corner counts
    OnlyRealEdges = 8,    // no list of edge marks
};
struct Head {
    quint32 flags, vertices, faces, corners, coordinates;
};

bool isSound(const PolygonFace &face, size_t vertices)
{
    return face.corners.size() >= 3
           && std::all_of(face.corners.begin(), face.corners.end(), [&](int corner) { return size_t(corner) < vertices; });
}

/// The mesh without the polygons that a reader would refuse.
PolygonMesh soundMesh(const PolygonMesh &mesh)
{
    size_t corners = 0;
    for (const PolygonFace &face : mesh.faces)
        corners += face.corners.size();
    const bool mapped = mesh.textureCoordinates.size() == corners;
    PolygonMesh sound{mesh.vertices, {}, {}};
    size_t first = 0;
    for (const PolygonFace &face : mesh.faces) {
        if (isSound(face, mesh.vertices.size())) {
            sound.faces.push_back(face);
            if (mapped)
                sound.textureCoordinates.insert(sound.textureCoordinates.end(), mesh.textureCoordinates.begin() + first,
                                                mesh.textureCoordinates.begin() + first + face.corners.size());
        }
        first += face.corners.size();
    }
    return sound;
}

double finite(double value) { return std::isfinite(value) ? value : 0; }

template <class T> bool fitsShort(const std::vector<T> &points)
{
    const auto *numbers = reinterpret_cast<const double *>(points.data());
    return std::all_of(numbers, numbers + points.size() * (sizeof(T) / sizeof(double)),
                       [](double value) { return double(float(value)) == value; });
}

template <class T> void put(char *&out, T value)
{
    std::memcpy(out, &value, sizeof value);
    out += sizeof value;
}

template <class T> void putPoints(char *&out, const std::vector<T> &points, bool shorter)
{
    const auto *numbers = reinterpret_cast<const double *>(points.data());
    const size_t count = points.size() * (sizeof(T) / sizeof(double));
    for (size_t i = 0; i < count; ++i)
        shorter ? put(out, float(finite(numbers[i]))) : put(out, finite(numbers[i]));
}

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
    /// To be asked before any number of values is read.
    void require(quint64 bytes) const
    {
        if (quint64(m_end - m_at) < bytes)
            throw FileFault();
    }
    bool atEnd() const { return m_at == m_end; }

    template <class T> void getPoints(std::vector<T> &points, size_t count, bool shorter)
    {
        constexpr size_t numbersEach = sizeof(T) / sizeof(double);
        require(quint64(count) * numbersEach * (shorter ? sizeof(float) : sizeof(double)));
        points.resize(count);
        auto *numbers = reinterpret_cast<double *>(points.data());
        for (size_t i = 0; i < count * numbersEach; ++i) {
            numbers[i] = shorter ? get<float>() : get<double>();
            if (!std::isfinite(numbers[i]))
                throw FileFault();
        }
    }

private:
    const char *m_at, *m_end;
};
} // namespace

QByteArray packMesh(const PolygonMesh &mesh)
{
    if (!std::all_of(mesh.faces.begin(), mesh.faces.end(),
                     [&](const PolygonFace &face) { return isSound(face, mesh.vertices.size()); }))
        return packMesh(soundMesh(mesh));

    Head head{OnlyTriangles | OnlyRealEdges, quint32(mesh.vertices.size()), quint32(mesh.faces.size()), 0,
              quint32(mesh.textureCoordinates.size())};
    for (const PolygonFace &face : mesh.faces) {
        head.corners += face.corners.size();
        if (face.corners.size() != 3)
            head.flags &= ~OnlyTriangles;
        if (std::find(face.realEdge.begin(), face.realEdge.end(), false) != face.realEdge.end())
            head.flags &= ~OnlyRealEdges;
    }
    const bool shortVertices = fitsShort(mesh.vertices), shortCoordinates = fitsShort(mesh.textureCoordinates);
    head.flags |= (shortVertices ? quint32(ShortVertices) : 0) | (shortCoordinates ? quint32(ShortCoordinates) : 0);

    const size_t size = sizeof head + mesh.vertices.size() * (shortVertices ? 12 : 24) + head.faces * 4ull
                        + (head.flags & OnlyTriangles ? 0 : head.faces * 4ull) + head.corners * 4ull
                        + (head.flags & OnlyRealEdges ? 0 : head.corners)
                        + mesh.textureCoordinates.size() * (shortCoordinates ? 8 : 16);
    QByteArray bytes(size, Qt::Uninitialized);
    char *out = bytes.data();
    put(out, head);
    putPoints(out, mesh.vertices, shortVertices);
    for (const PolygonFace &face : mesh.faces)
        put(out, qint32(std::max(face.group, 0)));
    if (!(head.flags & OnlyTriangles))
        for (const PolygonFace &face : mesh.faces)
            put(out, quint32(face.corners.size()));
    qint32 last = 0;
    for (const PolygonFace &face : mesh.faces)
        for (const int corner : face.corners) {
            put(out, qint32(corner - last));
            last = corner;
        }
    if (!(head.flags & OnlyRealEdges))
        for (const PolygonFace &face : mesh.faces)
            for (size_t i = 0; i < face.corners.size(); ++i)
                put(out, char(i >= face.realEdge.size() || face.realEdge[i]));
    putPoints(out, mesh.textureCoordinates, shortCoordinates);
    return bytes;
}

PolygonMesh unpackMesh(QByteArrayView bytes)
{
    Reader in(bytes);
    in.require(sizeof(Head));
    const Head head = in.get<Head>();
    PolygonMesh mesh;
    in.getPoints(mesh.vertices, head.vertices, head.flags & ShortVertices);

    const bool triangles = head.flags & OnlyTriangles, realEdges = head.flags & OnlyRealEdges;
    in.require(head.faces * (triangles ? 4ull : 8ull) + head.corners * (realEdges ? 4ull : 5ull));
    if (head.corners / 3 < head.faces)
        throw FileFault();
    mesh.faces.resize(head.faces);
    for (PolygonFace &face : mesh.faces)
        face.group = in.get<qint32>();
    quint64 corners = 0;
    for (PolygonFace &face : mesh.faces) {
        const quint32 count = triangles ? 3 : in.get<quint32>();
        corners += count;
        if (count < 3 || corners > head.corners || face.group < 0)
            throw FileFault();
        face.corners.resize(count);
    }
    if (corners != head.corners)
        throw FileFault();
    quint32 corner = 0;
    for (PolygonFace &face : mesh.faces) {
        for (int &index : face.corners) {
            corner += in.get<quint32>();
            if (corner >= head.vertices)
                throw FileFault();
            index = corner;
        }
        face.realEdge.assign(face.corners.size(), true);
    }
    if (!realEdges)
        for (PolygonFace &face : mesh.faces)
            for (size_t i = 0; i < face.corners.size(); ++i)
                face.realEdge[i] = in.get<char>() != 0;
    in.getPoints(mesh.textureCoordinates, head.coordinates, head.flags & ShortCoordinates);
    if (!in.atEnd())
        throw FileFault();
    return mesh;
}
