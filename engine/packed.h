#pragma once
// Fixed little-endian layouts of blocks and streams. One list of fields serves for writing and reading:
//     template <class IO, class T> void layout(IO &io, T &light) { io.float32(light.spotAngle); … }

#include "engine/basics.h"

#include <QByteArray>
#include <QByteArrayView>
#include <QtEndian>
#include <cmath>

class PackedWriter
{
public:
    QByteArray bytes;

    void byte(int value) { bytes.append(char(value)); }
    void int32(int value) { append(qint32(value)); }
    void float64(double value) { append(value); }
    void float32(double value) { append(float(value)); }
    void float32(const Color3 &c) { (float32(c.r), float32(c.g), float32(c.b)); }
    void float32(const Vec3 &v) { (float32(v.x), float32(v.y), float32(v.z)); }

private:
    template <class T> void append(T value)
    {
        value = qToLittleEndian(value);
        bytes.append(reinterpret_cast<const char *>(&value), sizeof value);
    }
};

/// Reads zeros behind the end. `sound` tells at last whether everything was there and finite.
class PackedReader
{
public:
    explicit PackedReader(QByteArrayView bytes) : m_rest(bytes) {}
    bool sound = true;

    void byte(int &value) { value = take<quint8>(); }
    void int32(int &value) { value = take<qint32>(); }
    void float64(double &value) { value = finite(take<double>()); }
    void float32(double &value) { value = finite(take<float>()); }
    void float32(Color3 &c) { (float32(c.r), float32(c.g), float32(c.b)); }
    void float32(Vec3 &v) { (float32(v.x), float32(v.y), float32(v.z)); }

private:
    template <class T> T take()
    {
        if (m_rest.size() < qsizetype(sizeof(T))) {
            sound = false;
            m_rest = {};
            return {};
        }
        const T value = qFromLittleEndian<T>(m_rest.data());
        m_rest = m_rest.sliced(sizeof(T));
        return value;
    }
    double finite(double value)
    {
        if (std::isfinite(value))
            return value;
        sound = false;
        return 0;
    }
    QByteArrayView m_rest;
};
