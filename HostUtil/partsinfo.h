#pragma once
// The extended information of a part: up to 15 texts (maker, series, price …) and a record of its power data.

#include <QStringList>
#include <QVariant>
#include <optional>

struct ExtendPartsInfo {
    int part = -1;
    QStringList strings;
    QByteArray fixedRecord; // empty: none
};

/// Selects text n, counted from 1, or field n of the fixed record; a plain n means the text, too.
constexpr int PartsAttributeId(int block, int n) { return block << 16 | n; }

/// Nothing for a part without such texts.
std::optional<ExtendPartsInfo> ReadExtendPartsInfo(int part);
/// Empty for what the part lacks.
QString GetExtendPartsInfo(const ExtendPartsInfo &info, int selector);
/// Numbers come as numbers, and an empty name, maker, product number, price or remark comes from the attributes of
/// the part's model.
QVariant GetExtendPartsInfoVar(const ExtendPartsInfo &info, int selector);
/// False, and no change, without any text.
bool SetExtendPartsInfo(int part, const QStringList &strings);
