#pragma once
// What the sample picker asks and lists (tables/samples.txt).

#include <QString>

namespace workshop
{
/// Writes "Sample.csv" and "SampleCombo.ini" beside the houses.
void writeSampleList(const QString &folder);
} // namespace workshop
