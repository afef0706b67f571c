#pragma once
// A step of work or a walk shows panes, roofs, walls and storeys in its own way, and only for its own time. Afterwards
// the user has his own again, or what he has chosen since.

#include <optional>

template <typename Value> class Lent
{
public:
    void lend(const Value &present, const Value &shown) { m_loan = Loan{shown, own(present)}; }
    Value own(const Value &present) const { return m_loan && m_loan->shown == present ? m_loan->own : present; }
    /// What he had before the loan, whatever he has chosen since.
    Value former(const Value &present) const { return m_loan ? m_loan->own : present; }
    /// The lent value is no longer shown, but his choices still count as made since the loan.
    void rest()
    {
        if (m_loan)
            m_loan->shown = m_loan->own;
    }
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
