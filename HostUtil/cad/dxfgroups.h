#pragma once
// Cuts a DXF file, text or binary, into records. A record is a group with the code 0 or 9 and all groups up to
// the next such one. Nothing is copied: values point into the file, and become numbers when they are asked for.

#include "HostUtil/cad/geometry.h"

#include <array>
#include <span>
#include <string_view>
#include <vector>

namespace cad
{

struct DxfGroup {
    int code = -1;
    bool packed = false; // a number as the bytes of a binary file
    std::string_view value;

    /// As far as the value is one; 0 when it isn't, or isn't finite.
    double number() const;
    int integer() const { return truncated(number()); }
    /// Without the blanks around it.
    std::string_view word() const;
};

class DxfRecords
{
public:
    explicit DxfRecords(std::string_view file);

    /// Goes to the next record; false behind the last one.
    bool next();
    /// Whether the file ended in the middle of a group.
    bool cutOff() const { return m_cutOff; }

    std::span<const DxfGroup> groups() const { return m_groups; }
    /// The record's last group with this code, or an empty one.
    const DxfGroup &operator[](int code) const { return m_places[code] ? m_groups[m_places[code] - 1] : m_none; }
    bool has(int code) const { return !(*this)[code].word().empty(); }
    double number(int code, double otherwise) const { return has(code) ? (*this)[code].number() : otherwise; }
    CVector point(int xCode) const
    {
        return {(*this)[xCode].number(), (*this)[xCode + 10].number(), (*this)[xCode + 20].number()};
    }

private:
    enum class Form { Text, ShortCodes, LongCodes };
    static constexpr int codes = 1080;

    bool readTextGroup(DxfGroup &group);
    bool readBinaryGroup(DxfGroup &group);
    std::string_view line();
    std::string_view take(size_t length);

    std::string_view m_rest;
    Form m_form = Form::Text;
    bool m_cutOff = false;
    DxfGroup m_following; // the first group of the next record, when it has been read
    std::vector<DxfGroup> m_groups;
    std::array<size_t, codes> m_places{}; // by code: 1 + the place in m_groups
    const DxfGroup m_none;
};

} // namespace cad
