#pragma once
// Memory for millions of values: fetched in large pages, and given back to the system when a design has gone.

#include <cstddef>
#include <cstdint>
#include <utility>

/// Asks for large pages for memory that is about to be filled. Fetching it page by page takes longer than filling it,
/// above all in a virtual machine. Without effect where the system has none.
void preferLargePages(const void *memory, std::size_t bytes);

/// Reserves room in a list that is about to be filled. Room that stays untouched costs nothing.
template <class List> void reserveLarge(List &values, std::size_t count)
{
    if (count <= std::size_t(values.capacity()))
        return;
    values.reserve(count);
    preferLargePages(std::as_const(values).data(), count * sizeof(*values.data()));
}

template <class List> void resizeLarge(List &values, std::size_t count)
{
    reserveLarge(values, count);
    values.resize(count);
}

/// Whether so much can be had: to be asked before a lot of work that would fail in the end.
bool isMemoryFree(std::uint64_t bytes);

/// Gives back what lies free between the things in use. To be called when much has been freed: it takes some hundredths
/// of a second. (With blocks that each go back by themselves, a film took a third longer.)
void giveBackFreeMemory();
