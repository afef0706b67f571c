#pragma once
// The texts of a drawing: their wording, fonts and room. They are measured without a font, at half their height for
// each byte of code page 932, so a drawing is the same on every machine.

#include "HostUtil/wire/wiredata.h"

/// "1,234.5". Only 1 to 7 decimals give a fraction, and only then is the value rounded.
QString FormatDimensionValue(double value, int decimals, bool grouping, bool keepZeros);
QString FormatInteger(qint64 value, bool grouping);
/// Of a value that is not negative.
QString FormatGroupedInteger(qint64 value);

WireFont usualCaptionFont();
/// For a dimension text that runs in the direction; face and style are those of `model`, if there is one.
WireFont CreateLabelFont(const std::optional<WireFont> &model, double height, const WirePoint &direction);
/// A factor of 0 changes nothing.
WireFont CreateScaledFont(WireFont font, double factor);

/// Of one line.
double labelWidth(const QString &text, double height);
/// How far the anchor lies from the left and from the top, in shares of a text's size.
WirePoint anchorShares(int alignment);
/// From the text's position to its upper left corner.
WirePoint labelCorner(const WireDimensionText &text, double width, double height);
/// Empty for a text without letters or size.
WireExtent GetLabelBox(const WireDimensionText &text, double textSize);

/// A metric in drawing units.
double ConvertMetricLength(double value, int unit, double paperPerDot, double drawingPerPaper);
