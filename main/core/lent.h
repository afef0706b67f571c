#pragma once
// A step of work or a walk shows panes, roofs, walls and storeys in its own way, and only for its own time. Afterwards
// the user has his own again, or what he has chosen since.

#include <optional>

template <typename Value> class Lent
{
public:
    void lend(const Value &present, const Value &shown) { m_loan = Loan{shown, own(present)}; }
    Value own(const Value &present) const { return m_loan && m_loan->shown == present ? m_loan->own : present; }
    Value takeBack(const Value &present)
    {
        const Value its = own(present);
        m_loan.reset();
        return its;
    }

private:
    struct Loan {
        Value shown, own;
    };
    std::optional<Loan> m_loan;
};
