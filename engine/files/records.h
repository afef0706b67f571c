#pragma once
// The records in which a model file keeps a scene: a tag, fixed fields, then records inside this one.
//
// One list of fields serves for writing and for reading (recordfields.h): fields(io, value) calls
// io(value.a, value.b, …) and io is a RecordWriter or a Record. Fields that a record lacks because an
// earlier version wrote it keep the value that they have; fields and records of a later one are passed over.

#include "engine/files.h"

#include <QByteArrayView>
#include <algorithm>
#include <cmath>
#include <cstring>
#include <type_traits>
#include <vector>

namespace engine
{

/// Thrown while a file is read or packed, caught by the function that was asked for it.
struct FileFault {
    FileCode code = FileDamaged;
};

/// No number in a file lies beyond this: squares and products of lengths must keep their sense.
constexpr double LargestNumber = 1e15;
inline double storable(double value)
{
    return std::isfinite(value) ? std::clamp(value, -LargestNumber, LargestNumber) : 0;
}

template <class T> struct IsList : std::false_type {
};
template <class T> struct IsList<std::vector<T>> : std::true_type {
};

class RecordWriter
{
public:
    void begin(const char *tag);
    /// Adds fixed fields to the open record. All of them come before the first record inside.
    template <class... T> void operator()(const T &...values) { (write(values), ...); }
    void end();
    /// Adds whole records that another writer made.
    void add(const QByteArray &records);
    const QByteArray &bytes() const { return m_bytes; }

private:
    struct Open {
        qsizetype start;
        bool fixed = true; // no record inside yet
    };
    template <class T> void write(const T &value)
    {
        if constexpr (std::is_same_v<T, double>)
            number(storable(value));
        else if constexpr (std::is_enum_v<T> || std::is_integral_v<T>)
            number(qint32(value));
        else if constexpr (std::is_same_v<T, QString>)
            sized(value.toUtf8());
        else if constexpr (std::is_same_v<T, QByteArray>)
            sized(value);
        else if constexpr (IsList<T>::value) {
            number(qint32(value.size()));
            for (const auto &item : value)
                write(item);
        } else if constexpr (std::is_array_v<T>) {
            for (const auto &item : value)
                write(item);
        } else
            fields(*this, value);
    }
    template <class T> void number(T value) { m_bytes.append(reinterpret_cast<const char *>(&value), sizeof value); }
    void sized(const QByteArray &bytes);
    void closeFixed();

    QByteArray m_bytes;
    std::vector<Open> m_open;
};

/// A record being read; it looks into the bytes that it was made from.
class Record
{
public:
    /// The record at the beginning of the bytes, which then begin behind it.
    static Record take(QByteArrayView &bytes);

    bool is(const char *tag) const { return std::memcmp(m_tag, tag, 4) == 0; }
    template <class... T> void operator()(T &...values) { (read(values), ...); }
    /// The fixed fields that are still to be read, as bytes.
    QByteArrayView fixed() const { return m_fixed; }
    /// The records inside, one after the other; false behind the last one.
    bool next(Record &inner);

private:
    template <class T> void read(T &value)
    {
        if (m_fixed.isEmpty())
            return;
        if constexpr (std::is_same_v<T, double>) {
            value = number<double>();
            if (value != storable(value))
                throw FileFault();
        } else if constexpr (std::is_same_v<T, bool>)
            value = number<qint32>() != 0;
        else if constexpr (std::is_enum_v<T>) {
            const qint32 choice = number<qint32>();
            if (choice < int(firstChoice(T())) || choice > int(lastChoice(T())))
                throw FileFault();
            value = T(choice);
        } else if constexpr (std::is_integral_v<T>)
            value = T(number<qint32>());
        else if constexpr (std::is_same_v<T, QString>)
            value = QString::fromUtf8(sized());
        else if constexpr (std::is_same_v<T, QByteArray>)
            value = sized().toByteArray();
        else if constexpr (IsList<T>::value) {
            const qint32 count = number<qint32>();
            if (count < 0 || count > m_fixed.size() / 4) // an item has at least one field
                throw FileFault();
            value.clear();
            value.resize(count);
            for (auto &item : value)
                read(item);
        } else if constexpr (std::is_array_v<T>) {
            for (auto &item : value)
                read(item);
        } else
            fields(*this, value);
    }
    template <class T> T number()
    {
        T value;
        if (m_fixed.size() < qsizetype(sizeof value))
            throw FileFault();
        std::memcpy(&value, m_fixed.data(), sizeof value);
        m_fixed = m_fixed.sliced(sizeof value);
        return value;
    }
    QByteArrayView sized();

    char m_tag[4] = {};
    QByteArrayView m_fixed, m_inner;
};

} // namespace engine
