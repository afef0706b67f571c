#pragma once
// Numbered immutable values in shared pieces: a copy of the table is cheap, and a change copies only the
// piece that it touches.

#include <array>
#include <atomic>
#include <memory>
#include <vector>

namespace engine
{

template <class T> class Table
{
public:
    using Value = std::shared_ptr<const T>;

    /// The value at the index; null when there is none.
    const T *get(int index) const { return ref(index).get(); }
    const Value &ref(int index) const
    {
        static const Value none;
        if (index < 0 || index >= size())
            return none;
        return (*(*m_pieces)[index / PieceSize])[index % PieceSize];
    }
    /// Puts a value in the place of the old one, or takes it out with null. The table grows as needed.
    void set(int index, Value value)
    {
        own(m_pieces);
        while (index / PieceSize >= int(m_pieces->size()))
            m_pieces->push_back(std::make_shared<Piece>());
        auto &piece = (*m_pieces)[index / PieceSize];
        own(piece);
        (*piece)[index % PieceSize] = std::move(value);
    }
    /// All indices lie below this number.
    int size() const { return m_pieces ? int(m_pieces->size()) * PieceSize : 0; }
    /// The first index from `index` on that holds a value, -1 when there is none.
    int next(int index) const
    {
        for (; index < size(); ++index)
            if (get(index))
                return index;
        return -1;
    }

    /// Whether the other table is an unchanged copy of this one.
    bool isSame(const Table &other) const { return m_pieces == other.m_pieces; }

private:
    static constexpr int PieceSize = 64;
    using Piece = std::array<Value, PieceSize>;
    using Pieces = std::vector<std::shared_ptr<Piece>>;

    template <class P> static void own(std::shared_ptr<P> &shared)
    {
        if (!shared)
            shared = std::make_shared<P>();
        else if (shared.use_count() > 1)
            shared = std::make_shared<P>(*shared);
        else // a snapshot on another thread may have let go just now: its reading comes before our writing
            std::atomic_thread_fence(std::memory_order_acquire);
    }
    std::shared_ptr<Pieces> m_pieces;
};

} // namespace engine
