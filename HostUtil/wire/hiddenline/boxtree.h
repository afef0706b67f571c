#pragma once
// Finds among millions of boxes those that may cover a segment or meet a box.
// x and y lie in the drawing, z is the depth.

#include "HostUtil/wire/hiddenline/work.h"

#include <glm/glm.hpp>
#include <limits>
#include <vector>

namespace hle
{

struct Bounds {
    glm::vec3 min{std::numeric_limits<float>::max()}, max{std::numeric_limits<float>::lowest()};

    void add(const glm::vec3 &point) { add({point, point}); }
    void add(const Bounds &other)
    {
        min = glm::min(min, other.min);
        max = glm::max(max, other.max);
    }
    bool meets(const Bounds &other) const
    {
        return min.x <= other.max.x && min.y <= other.max.y && min.z <= other.max.z && other.min.x <= max.x &&
               other.min.y <= max.y && other.min.z <= max.z;
    }
};

/// A segment with a margin for rounding.
class Probe
{
public:
    Probe() = default;
    Probe(const glm::dvec3 &from, const glm::dvec3 &to, double margin)
        : m_min(glm::min(from, to) - margin), m_max(glm::max(from, to) + margin), m_from(from),
          m_across(from.y - to.y, to.x - from.x), m_margin(margin)
    {
    }
    /// Whether something in the box may lie on the segment or before it.
    bool meets(const Bounds &box) const
    {
        if (box.min.z > m_max.z || box.min.x > m_max.x || box.max.x < m_min.x || box.min.y > m_max.y ||
            box.max.y < m_min.y)
            return false;
        const glm::dvec2 low(box.min), half = (glm::dvec2(box.max) - low) / 2.0;
        return std::abs(glm::dot(low + half - m_from, m_across)) <= glm::dot(half + m_margin, glm::abs(m_across));
    }

private:
    glm::dvec3 m_min{0}, m_max{0};
    glm::dvec2 m_from{0}, m_across{0};
    double m_margin = 0;
};

class BoxTree
{
public:
    struct Item {
        Bounds box;
        int number = 0;
    };
    BoxTree() = default;
    BoxTree(std::vector<Item> items, const Work &work);

    bool isEmpty() const { return m_items.empty(); }
    const Bounds &bounds() const { return m_nodes[1]; }

    /// Calls `visit(number)` for the items that a `Probe` or `Bounds` meets, near ones first, until it answers false;
    /// so does this then. The visitor may shorten the probe.
    template <class P, class F> bool search(const P &probe, F &&visit) const
    {
        return isEmpty() || search(1, 0, m_items.size(), probe, visit);
    }

private:
    static constexpr size_t Leaf = 8;

    void build(size_t node, size_t begin, size_t end, const Work &work);
    template <class P, class F> bool search(size_t node, size_t begin, size_t end, const P &probe, F &visit) const
    {
        if (!probe.meets(m_nodes[node]))
            return true;
        if (end - begin <= Leaf) {
            for (size_t i = begin; i < end; ++i)
                if (probe.meets(m_items[i].box) && !visit(m_items[i].number))
                    return false;
            return true;
        }
        const size_t middle = (begin + end) / 2, first = 2 * node, second = first + 1;
        if (m_nodes[first].min.z <= m_nodes[second].min.z)
            return search(first, begin, middle, probe, visit) && search(second, middle, end, probe, visit);
        return search(second, middle, end, probe, visit) && search(first, begin, middle, probe, visit);
    }

    std::vector<Item> m_items;
    std::vector<Bounds> m_nodes; // from 1; node n has its items' first half in node 2 n, the rest in 2 n + 1
};

} // namespace hle
