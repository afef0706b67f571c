#pragma once

#include <QtGlobal>
#include <sys/mman.h>

namespace cad
{

/// Reserves room in a list that is about to be filled, in large pages where the system has them: fetching
/// hundreds of megabytes page by page takes longer than parsing them. Room that stays untouched costs nothing.
template <class List> void reserveInLargePages(List &list, qsizetype count)
{
    constexpr quintptr page = 2 << 20;
    list.reserve(count);
    const quintptr begin = (quintptr(list.constData()) + page - 1) / page * page;
    const quintptr end = quintptr(list.constData() + count) / page * page;
    if (begin < end)
        madvise(reinterpret_cast<void *>(begin), end - begin, MADV_HUGEPAGE);
}

} // namespace cad
