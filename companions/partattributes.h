#pragma once
// The catalogue texts of part and material files, read from their heads without loading them, on any thread.

#include <QMap>
#include <QString>

/// By the names コメント, シリーズ, 品名, 色, 価格単位, サイズW, サイズD, サイズT, 特徴, 材質, スタイル, メーカー名,
/// 名称, 型番, 価格 and 備考. Texts that a file lacks are left out.
using PartAttributes = QMap<QString, QString>;

/// From block 621, else block 321, else the attribute record. False when the file cannot be opened.
bool ReadPartAttributes(const QString &path, PartAttributes &attributes);
/// From the material block; 価格 is its 金額, 0 when it has none. False when the file is no bitmap.
bool ReadPictureAttributes(const QString &path, PartAttributes &attributes);
