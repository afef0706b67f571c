#pragma once
// The parts list: equal parts counted, as a spreadsheet, a CSV file or a text.

#include "office/workbook.h"

namespace Tree
{

struct ListLine {
    QString name, number, price, remarks;
    int quantity;
};
using PartsList = std::vector<ListLine>;

/// The counted parts of this one's tree.
PartsList partsList(int root);

/// The content of the files, in code page 932.
QByteArray csvOf(const PartsList &list);
QByteArray textOf(const PartsList &list);

/// Where the list begins in the form, and where its total stands.
struct ListPlaces {
    int StartR = 10, StartC = 2, SumR = 7, SumC = 4;
};
std::vector<office::Cell> cellsOf(const PartsList &list, const ListPlaces &places);

/// The dialog "パーツリスト出力".
void exportPartsList();

} // namespace Tree
