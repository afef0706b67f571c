#include "platform/largememory.h"

#include <fstream>
#include <malloc.h>
#include <map>
#include <mutex>
#include <string>
#include <sys/mman.h>

namespace
{
constexpr std::size_t Page = 2 << 20;

std::mutex mutex;
using Ranges = std::map<void *, std::size_t>;
Ranges &inLargePages = *new Ranges; // never destroyed: threads may still draw at the end

/// What the machine has left before it must end programs, as the kernel tells it.
std::uint64_t memoryOfMachine()
{
    std::uint64_t sum = 0, kilobytes = 0;
    std::ifstream file("/proc/meminfo");
    for (std::string name, unit; file >> name >> kilobytes && std::getline(file, unit);)
        if (name == "MemAvailable:" || name == "SwapFree:")
            sum += kilobytes * 1024;
    return sum;
}
} // namespace

void preferLargePages(const void *memory, std::size_t bytes)
{
    const auto start = reinterpret_cast<std::uintptr_t>(memory);
    const auto first = (start + Page - 1) / Page * Page, end = (start + bytes) / Page * Page;
    if (end <= first)
        return;
    void *const begin = reinterpret_cast<void *>(first);
    ::madvise(begin, end - first, MADV_HUGEPAGE);
    const std::lock_guard lock(mutex);
    std::size_t &known = inLargePages[begin]; // pictures get the same places again and again
    known = std::max(known, end - first);
}

bool isMemoryFree(std::uint64_t bytes)
{
    constexpr std::uint64_t Little = 32 << 20;
    if (bytes < Little)
        return true;
    // The process may have a limit of its own, or the system one for promises.
    void *trial = ::mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    return trial != MAP_FAILED && ::munmap(trial, bytes) == 0 && bytes <= memoryOfMachine();
}

void giveBackFreeMemory()
{
    {
        // Some lay in a gap of a heap, where the system would fill large pages again after they were given back.
        const std::lock_guard lock(mutex);
        for (const auto &[begin, bytes] : std::exchange(inLargePages, {}))
            ::madvise(begin, bytes, MADV_NOHUGEPAGE);
    }
    ::malloc_trim(0);
}
