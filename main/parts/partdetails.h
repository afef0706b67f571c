#pragma once
// In the property window: what the catalogue says about a part, and its power data.

#include "main/foundation/productpage.h"

#include <QGroupBox>
#include <array>
#include <functional>

class NumberEdit;
class QCheckBox;
class QFormLayout;
class QLineEdit;

class PartDetails : public QGroupBox
{
public:
    /// `name` is the field of the part's name, which the maker's page is told.
    PartDetails(int part, const QLineEdit &name, const std::function<void()> &edited);

    /// Shows the power data as the part has it.
    void RestoreDetail();
    /// A part whose data were not changed stays as it is.
    void SavePowerData() const;

private:
    QFormLayout *ShowDetailInfo();

    const int m_part;
    ProductQuery m_product;
    QCheckBox *PowerCheck;
    std::array<NumberEdit *, 5> PowerText{};
};
