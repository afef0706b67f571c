#pragma once
// Workbooks in the format .xlsx: forms, and copies of them with cells filled in.

#include <QByteArray>
#include <QString>
#include <optional>
#include <vector>

namespace office
{

/// Rows and columns count from 1.
struct Cell {
    int row, column;
    QString text = {};                 // never read as a formula
    std::optional<double> number = {}; // in the place of the text; with a formula, its result
    QString formula = {};              // without "="
};
/// "D10"
QString cellAddress(int row, int column);

/// The workbook with these cells in its first sheet, and all else as it was. Empty when `form` is no workbook.
QByteArray filledWorkbook(const QByteArray &form, const std::vector<Cell> &cells);

/// Writes the standard form of the parts list: the total in D7, the lines from B10 on.
bool writePartsListForm(const QString &path);

} // namespace office
