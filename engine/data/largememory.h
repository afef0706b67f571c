#pragma once
// Memory for millions of values. Getting it page by page takes longer than filling it, above all in a virtual machine.

#include <cstdint>
#include <sys/mman.h>
#include <vector>

namespace engine
{

/// Asks for large pages for memory that is not written yet; without effect where the system has none.
inline void preferLargePages(void *memory, size_t bytes)
{
    constexpr std::uintptr_t Page = 2 << 20;
    const auto start = reinterpret_cast<std::uintptr_t>(memory);
    const auto first = (start + Page - 1) / Page * Page, end = (start + bytes) / Page * Page;
    if (end > first)
        madvise(reinterpret_cast<void *>(first), end - first, MADV_HUGEPAGE);
}

template <class T> void reserveLarge(std::vector<T> &values, size_t count)
{
    if (count <= values.capacity())
        return;
    values.reserve(count);
    preferLargePages(values.data(), count * sizeof(T));
}

template <class T> void resizeLarge(std::vector<T> &values, size_t count)
{
    reserveLarge(values, count);
    values.resize(count);
}

} // namespace engine
