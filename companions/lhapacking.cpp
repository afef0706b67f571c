/*
 * Finds repeats in the content and codes literals and references with Huffman tables made anew for
 * each block. packLh5 asks Repeats for an earlier match, collects the outcome in a Block and then
 * passes the bytes covered to Repeats, so a place is searched before it is entered. A Block is
 * written when it is full or the content ends, because its codes need the counts of all its words.
 * All blocks share one Bits, which carries odd bits across their borders until finish. Empty
 * content gives an empty result.
 */
#include "companions/lhapacking.h"

#include <algorithm>
#include <bit>
#include <queue>
#include <span>
#include <utility>
#include <vector>

namespace
{
constexpr int Window = 1 << 13, ShortestRepeat = 3, LongestRepeat = 256, MostTries = 32;
constexpr int TokensInBlock = 1 << 14, LongestCode = 16;
// These are 510 symbols: 256 bytes and the lengths 3 to 256. The 14 distance classes are the bit
// widths 0 to 13 of distance - 1, and the 19 length symbols are three kinds of run and the lengths
// 1 to 16.
constexpr int Symbols = 256 + LongestRepeat - ShortestRepeat + 1, DistanceClasses = 14, LengthSymbols = 19;

class Bits
{
public:
    void put(int count, unsigned value)
    {
        // The mask lets callers pass values with higher bits set. Fewer than 8 bits wait between
        // calls: the 3 bits 101 and then the 6 bits 000001 give the byte 0xA0 and leave a 1.
        m_waiting = m_waiting << count | (value & ((1u << count) - 1));
        for (m_count += count; m_count >= 8; m_count -= 8)
            m_bytes += char(m_waiting >> (m_count - 8));
    }
    QByteArray finish()
    {
        // Seven zeros push out a begun byte, and add none where nothing waits.
        put(7, 0);
        return m_bytes;
    }

private:
    QByteArray m_bytes;
    quint64 m_waiting = 0;
    int m_count = 0;
};

/// A canonical Huffman code. Where only one symbol occurs, or none, it takes no bits.
class Code
{
public:
    explicit Code(std::vector<int> counts) : m_lengths(counts.size()), m_codes(counts.size())
    {
        m_commonest = int(std::ranges::max_element(counts) - counts.begin());
        // Rounding up keeps a count of 1 at 1, so no symbol in use loses its code.
        while (measure(counts) > LongestCode)
            for (int &count : counts) // a flatter tree
                count = (count + 1) / 2;
        // This empties the table where fewer than two symbols occur. putSymbolTable also relies on
        // the last length not being 0, as its count of zeros has no check for the end.
        while (!m_lengths.empty() && m_lengths.back() == 0)
            m_lengths.pop_back();
        // Codes go up by length and then by symbol, so the lengths alone suffice to rebuild them:
        // lengths 2, 1, 2 give 10, 0, 11.
        unsigned next = 0;
        for (int length = 1; length <= LongestCode; ++length, next *= 2)
            for (size_t symbol = 0; symbol < m_lengths.size(); ++symbol)
                if (m_lengths[symbol] == length)
                    m_codes[symbol] = next++;
    }

    /// Up to the last symbol that has one.
    const std::vector<int> &lengths() const { return m_lengths; }
    void put(Bits &out, int symbol) const { out.put(m_lengths.empty() ? 0 : m_lengths[symbol], m_codes[symbol]); }
    /// The number of lengths that follow; after 0, the only symbol.
    void putHead(Bits &out, int width) const
    {
        out.put(width, unsigned(m_lengths.size()));
        if (m_lengths.empty())
            out.put(width, m_commonest);
    }

private:
    /// Sets the lengths and gives the longest.
    int measure(const std::vector<int> &counts)
    {
        using Node = std::pair<int, int>; // weight, index
        std::priority_queue<Node, std::vector<Node>, std::greater<>> open;
        // Leaves come first and joined nodes behind them; -1 marks a node without a parent. A
        // symbol's length is its number of steps up to the root.
        std::vector<int> parents(counts.size(), -1);
        for (int symbol = 0; symbol < int(counts.size()); ++symbol)
            if (counts[symbol] > 0)
                open.emplace(counts[symbol], symbol);
        while (open.size() > 1) {
            Node joined{0, int(parents.size())};
            for (int taken = 0; taken < 2; ++taken, open.pop()) {
                joined.first += open.top().first;
                parents[open.top().second] = joined.second;
            }
            parents.push_back(-1);
            open.push(joined);
        }
        for (size_t symbol = 0; symbol < counts.size(); ++symbol) {
            m_lengths[symbol] = 0;
            for (int node = parents[symbol]; node >= 0; node = parents[node])
                ++m_lengths[symbol];
        }
        return std::ranges::max(m_lengths);
    }

    std::vector<int> m_lengths;
    std::vector<unsigned> m_codes;
    int m_commonest;
};

/// A symbol of some code, and the plain bits behind it.
struct Word {
    int symbol, width = 0;
    unsigned bits = 0;
};

Code codeOf(std::span<const Word> words, int symbols)
{
    std::vector<int> counts(symbols);
    for (const Word &word : words)
        ++counts[word.symbol];
    return Code(counts);
}

void putWord(Bits &out, const Code &code, const Word &word)
{
    code.put(out, word.symbol);
    out.put(word.width, word.bits);
}

/// The tables of distances and of code lengths. The latter tells after its third length how many zeros follow.
void putSmallTable(Bits &out, const Code &code, int width, bool withGap)
{
    code.putHead(out, width);
    const std::vector<int> &lengths = code.lengths();
    for (size_t at = 0; at < lengths.size();) {
        const int length = lengths[at++];
        // From 7 on, a length is written as ones closed by a zero: 7 is 1110, 9 is 111110.
        length < 7 ? out.put(3, length) : out.put(length - 3, ~1u);
        if (withGap && at == 3) {
            while (at < 6 && at < lengths.size() && lengths[at] == 0)
                ++at;
            out.put(2, unsigned(at - 3));
        }
    }
}

/// The words 0 to 2 stand for runs of symbols without a code, the others for a length.
void putSymbolTable(Bits &out, const Code &code)
{
    const std::vector<int> &lengths = code.lengths();
    std::vector<Word> words;
    for (size_t at = 0; at < lengths.size(); ++at) {
        unsigned zeros = 0;
        for (; lengths[at] == 0; ++at)
            ++zeros;
        // Word 1 covers 3 to 18 zeros and word 2 covers 20 or more, so 19 become a single zero and
        // a run of 18, written as 15 in 4 bits.
        for (; zeros == 1 || zeros == 2 || zeros == 19; --zeros)
            words.push_back({0});
        if (zeros > 0)
            words.push_back(zeros < 19 ? Word{1, 4, zeros - 3} : Word{2, 9, zeros - 20});
        words.push_back({lengths[at] + 2});
    }
    const Code ofLengths = codeOf(words, LengthSymbols);
    putSmallTable(out, ofLengths, 5, true);
    code.putHead(out, 9);
    for (const Word &word : words)
        putWord(out, ofLengths, word);
}

/// Symbols from 256 on are repeats, and each of them has a distance.
struct Block {
    std::vector<Word> symbols, distances;

    void addRepeat(int length, unsigned distance)
    {
        // The class tells the place of the highest bit, so only the bits below it follow: distance
        // 100 is stored as 99, or 1100011, thus class 7 and the six bits 100011.
        const int width = int(std::bit_width(distance - 1));
        symbols.push_back({256 + length - ShortestRepeat});
        distances.push_back({width, std::max(width - 1, 0), distance - 1});
    }
    void put(Bits &out) const
    {
        const Code ofSymbols = codeOf(symbols, Symbols), ofDistances = codeOf(distances, DistanceClasses);
        out.put(16, unsigned(symbols.size()));
        putSymbolTable(out, ofSymbols);
        putSmallTable(out, ofDistances, 4, false);
        auto distance = distances.begin();
        for (const Word &word : symbols) {
            putWord(out, ofSymbols, word);
            if (word.symbol >= 256)
                putWord(out, ofDistances, *distance++);
        }
    }
};

/// Chains the places of the window that begin with like bytes.
class Repeats
{
public:
    explicit Repeats(QByteArrayView content)
        : m_bytes(reinterpret_cast<const quint8 *>(content.data())), m_size(content.size())
    {
    }
    /// The length and the distance of the longest repeat at a place; all places before it have been passed.
    std::pair<int, unsigned> longestAt(qsizetype at) const
    {
        const int most = int(std::min<qsizetype>(LongestRepeat, m_size - at));
        std::pair<int, unsigned> best{0, 0};
        qsizetype from = most >= ShortestRepeat ? m_latest[hashAt(at)] : -1;
        // The distance is checked before m_before is read, because a place outside the window may
        // have lost its slot to a later one.
        for (int tries = 0; tries < MostTries && from >= 0 && at - from < Window && best.first < most; ++tries) {
            int length = 0;
            // The bytes compared may run past the place itself. In aaaa the second place finds
            // length 3 at distance 1, which works because a reader copies byte by byte.
            while (length < most && m_bytes[from + length] == m_bytes[at + length])
                ++length;
            if (length > best.first)
                best = {length, unsigned(at - from)};
            from = m_before[from % Window];
        }
        return best;
    }
    // Places must come once each and in rising order, or the chains would no longer lead
    // backwards. The last two are left out, as the hash needs three bytes.
    void pass(qsizetype at)
    {
        if (at + ShortestRepeat <= m_size)
            m_before[at % Window] = std::exchange(m_latest[hashAt(at)], at);
    }

private:
    unsigned hashAt(qsizetype at) const
    {
        return (m_bytes[at] << 16 | m_bytes[at + 1] << 8 | m_bytes[at + 2]) * 0x9E3779B1u >> 16;
    }

    const quint8 *const m_bytes;
    const qsizetype m_size;
    std::vector<qsizetype> m_latest = std::vector<qsizetype>(1 << 16, -1), m_before = std::vector<qsizetype>(Window);
};
} // namespace

QByteArray packLh5(QByteArrayView content)
{
    Bits out;
    Block block;
    Repeats repeats(content);
    for (qsizetype at = 0; at < content.size();) {
        const auto [length, distance] = repeats.longestAt(at);
        if (length >= ShortestRepeat)
            block.addRepeat(length, distance);
        else
            block.symbols.push_back({quint8(content[at])});
        // Places inside a repeat are entered too, so that later repeats can refer to them.
        for (const qsizetype end = at + (length >= ShortestRepeat ? length : 1); at < end; ++at)
            repeats.pass(at);
        if (block.symbols.size() == TokensInBlock || at == content.size())
            std::exchange(block, {}).put(out);
    }
    return out.finish();
}
