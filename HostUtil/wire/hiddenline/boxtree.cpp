/*
 * Builds a binary tree over boxes by halving them at the median of the direction in which they
 * spread widest. A node's box is joined from those of its two halves once both are built. Large
 * halves may be built in parallel, as they share neither items nor nodes.
 */
#include "HostUtil/wire/hiddenline/boxtree.h"

#include <algorithm>
#include <bit>

namespace hle
{

// Nine items need two leaves and so four nodes, with node 0 unused. No items still leave node 1,
// which `bounds` reads.
BoxTree::BoxTree(std::vector<Item> items, const Work &work)
    : m_items(std::move(items)), m_nodes(2 * std::bit_ceil((m_items.size() + Leaf - 1) / Leaf))
{
    build(1, 0, m_items.size(), work);
}

void BoxTree::build(size_t node, size_t begin, size_t end, const Work &work)
{
    work.check();
    if (end - begin <= Leaf) {
        for (size_t i = begin; i < end; ++i)
            m_nodes[node].add(m_items[i].box);
        return;
    }
    constexpr size_t Samples = 32, WorthAThread = 4096;
    Bounds middles;
    for (size_t i = begin; i < end; i += (end - begin) / Samples + 1)
        middles.add(m_items[i].box.min + m_items[i].box.max);
    const glm::vec3 size = middles.max - middles.min;
    const int axis = size.x >= std::max(size.y, size.z) ? 0 : size.y >= size.z ? 1 : 2;
    // The search works out the same middle again instead of storing it, so both must change
    // together.
    const size_t middle = (begin + end) / 2;
    std::nth_element(m_items.data() + begin, m_items.data() + middle, m_items.data() + end,
                     [axis](const Item &a, const Item &b) {
                         return a.box.min[axis] + a.box.max[axis] < b.box.min[axis] + b.box.max[axis];
                     });

    const auto first = [&] { build(2 * node, begin, middle, work); };
    const auto second = [&] { build(2 * node + 1, middle, end, work); };
    if (end - begin > WorthAThread) {
        tbb::parallel_invoke(first, second);
    } else {
        first();
        second();
    }
    m_nodes[node] = m_nodes[2 * node];
    m_nodes[node].add(m_nodes[2 * node + 1]);
}

} // namespace hle
