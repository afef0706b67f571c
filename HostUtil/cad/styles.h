#pragma once
// Colour numbers and names of line types.

#include <QColor>
#include <QString>

/// The number of the nearest of the 16 drawing colours; 7 for black and white.
quint8 DxfColorFromRgb(QRgb rgb);
/// How a number looks on white paper: the first 16 are darkened where they would be too light.
QRgb DrawingColor(quint8 number);
/// What a number means to CAD programs, where 7 is white.
QRgb IndexedColor(quint8 number);

/// Styles are 0 solid, 1 dashed, 2 dotted, 3 dash and dot, 4 dash and two dots. What is unknown is solid.
QString DxfLineTypeName(int style);
int LineTypeToPenStyle(const QString &name);
