/*
 * Reads a DXF file group by group and gathers the groups into records. The constructor tells the
 * three forms apart by the first bytes. After that next() reads text or binary groups until one
 * opens the following record, and holds that one back for the next call. A group that the end of
 * the file cuts off is dropped. Groups are views, so the file's bytes must outlive the records and
 * the groups taken from them.
 */
#include "HostUtil/cad/dxfgroups.h"

#include <QtEndian>
#include <charconv>

using namespace std::literals;

namespace cad
{
namespace
{

// The suffix sv keeps the zero byte at the end in the length, 22 bytes in all; a plain C string
// would lose it.
constexpr auto binaryMark = "AutoCAD Binary DXF\r\n\x1A\0"sv;
constexpr auto utf8Mark = "\xEF\xBB\xBF"sv;

// The order counts: what stands from Byte on is a packed number, as readBinaryGroup() tests with
// >=.
enum class Packing { Text, Chunk, Byte, Int16, Int32, Int64, Double };

// Binary numbers don't tell their width, so a wrong entry here would shift all that follows. The
// ranges must stay sorted, as the first one that ends at or behind the code decides: 65 falls into
// 60 to 79 and is Int16, while 100 lies before 110 and is Text.
Packing packingOf(int code)
{
    using enum Packing;
    constexpr struct {
        int first, last;
        Packing packing;
    } ranges[] = {{10, 59, Double},     {60, 79, Int16},     {90, 99, Int32},    {110, 149, Double},
                  {160, 169, Int64},    {170, 179, Int16},   {210, 239, Double}, {270, 289, Int16},
                  {290, 299, Byte},     {310, 319, Chunk},   {370, 389, Int16},  {400, 409, Int16},
                  {420, 429, Int32},    {440, 459, Int32},   {460, 469, Double}, {1004, 1004, Chunk},
                  {1010, 1059, Double}, {1060, 1070, Int16}, {1071, 1071, Int32}};
    for (const auto &range : ranges) {
        if (code <= range.last)
            return code >= range.first ? range.packing : Text;
    }
    return Text;
}

double unpacked(int code, const char *bytes)
{
    switch (packingOf(code)) {
    case Packing::Double:
        return qFromLittleEndian<double>(bytes);
    case Packing::Int64:
        return double(qFromLittleEndian<qint64>(bytes));
    case Packing::Int32:
        return qFromLittleEndian<qint32>(bytes);
    case Packing::Int16:
        return qFromLittleEndian<qint16>(bytes);
    default:
        return quint8(*bytes);
    }
}

/// Control characters count as blanks; some files end with Ctrl-Z.
std::string_view trimmed(std::string_view text)
{
    while (!text.empty() && quint8(text.front()) <= ' ')
        text.remove_prefix(1);
    while (!text.empty() && quint8(text.back()) <= ' ')
        text.remove_suffix(1);
    return text;
}

/// -1 for what is no number, or too long a one.
int groupCode(std::string_view digits)
{
    if (digits.size() > 4)
        return -1;
    int code = 0;
    for (const char digit : digits) {
        if (digit < '0' || digit > '9')
            return -1;
        code = code * 10 + digit - '0';
    }
    return code;
}

} // namespace

// Packed bytes must not be trimmed: a 16-bit 0 would vanish as two blanks, and has() would report
// the group as absent.
std::string_view DxfGroup::word() const { return packed ? value : trimmed(value); }

double DxfGroup::number() const
{
    double result = 0;
    if (packed) {
        result = unpacked(code, value.data());
    } else if (const std::string_view text = trimmed(value); !text.empty()) {
        // The result stays 0 if the text doesn't begin with a number or the number is out of
        // range. from_chars() takes no plus sign, so one is stepped over; it does take "inf" and
        // "nan", which the last line turns into 0.
        std::from_chars(text.data() + (text.front() == '+'), text.data() + text.size(), result);
    }
    return std::isfinite(result) ? result : 0;
}

DxfRecords::DxfRecords(std::string_view file) : m_rest(file)
{
    if (file.starts_with(binaryMark)) {
        m_rest.remove_prefix(binaryMark.size());
        // The first code is 0; old files give it one byte.
        m_form = m_rest.starts_with("\0\0"sv) ? Form::LongCodes : Form::ShortCodes;
    } else if (file.starts_with(utf8Mark)) {
        m_rest.remove_prefix(utf8Mark.size());
    }
}

bool DxfRecords::next()
{
    for (const DxfGroup &group : m_groups)
        m_places[group.code] = 0;
    m_groups.clear();

    DxfGroup group = std::exchange(m_following, {});
    do {
        // Skips the empty group of the first round as well as codes without a place; continue
        // still runs the loop's condition and so reads the next group.
        if (group.code < 0 || group.code >= codes)
            continue;
        const bool opensRecord = group.code == 0 || group.code == 9;
        if (opensRecord && !m_groups.empty()) {
            m_following = group;
            break;
        }
        m_groups.push_back(group);
        m_places[group.code] = m_groups.size();
    } while (m_form == Form::Text ? readTextGroup(group) : readBinaryGroup(group));
    return !m_groups.empty();
}

/// Ends with CR, LF or both.
std::string_view DxfRecords::line()
{
    const char *begin = m_rest.data(), *end = begin + m_rest.size(), *at = begin;
    while (at != end && *at != '\r' && *at != '\n')
        ++at;
    const std::string_view result(begin, at);
    if (at != end && *at++ == '\r' && at != end && *at == '\n')
        ++at;
    m_rest = {at, end};
    return result;
}

bool DxfRecords::readTextGroup(DxfGroup &group)
{
    std::string_view code;
    while (code.empty()) {
        if (m_rest.empty())
            return false;
        code = trimmed(line());
    }
    m_cutOff = m_rest.empty();
    group.code = groupCode(code);
    group.value = line();
    return !m_cutOff;
}

std::string_view DxfRecords::take(size_t length)
{
    // Once set, it stays set. When find() discovers no end it gives npos, which is longer than the
    // rest and so counts as cut off.
    m_cutOff |= length > m_rest.size();
    const std::string_view result = m_rest.substr(0, length);
    m_rest.remove_prefix(result.size());
    return result;
}

bool DxfRecords::readBinaryGroup(DxfGroup &group)
{
    if (m_rest.empty())
        return false;
    const auto byte = [this] {
        const std::string_view one = take(1);
        return one.empty() ? 0 : int(quint8(one.front()));
    };
    group.code = byte();
    if (m_form == Form::LongCodes) {
        group.code += 256 * byte();
    } else if (group.code == 255) {
        // 255 announces a code of two bytes, the low one first: 47 and 4 make 47 + 1024 = 1071.
        group.code = byte();
        group.code += 256 * byte();
    }
    const Packing packing = packingOf(group.code);
    group.packed = packing >= Packing::Byte;
    if (packing == Packing::Text) {
        group.value = take(m_rest.find('\0'));
        take(1);
    } else if (packing == Packing::Chunk) {
        group.value = take(byte());
    } else {
        group.value = take(packing == Packing::Byte    ? 1
                           : packing == Packing::Int16 ? 2
                           : packing == Packing::Int32 ? 4
                                                       : 8);
    }
    return !m_cutOff;
}

} // namespace cad
