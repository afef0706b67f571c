#pragma once
// Every reader of the engine as a function of bytes, with a sound sample: for the fuzzer (`run`) and for the tests
// that keep what it found.

#include <QByteArray>
#include <functional>
#include <string_view>
#include <vector>

struct Reader {
    std::string_view name;
    std::function<QByteArray()> sample;
    /// True when the bytes were taken. Whatever was read is put to use, so that a fault shows.
    std::function<bool(const QByteArray &)> read;
};
/// They work on the current engine.
const std::vector<Reader> &readers();
