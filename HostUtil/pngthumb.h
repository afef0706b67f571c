#pragma once
// A PNG picture at the end of any data file. Behind the picture stand a number of the writer's choice, the length of
// picture and trailer together, and "PNG" with a zero byte.
// Only other programs of the suite call this: nothing here does.

#include <QString>

/// The data file is made when it is missing, and stays as it was on a failure.
bool HUTIL_SetPNGThumbImage(const QString &dataFile, const QString &pngFile, int value);

/// Copies the picture that was appended last into a file. 1 done, 0 there is none or it can't be written, -1 the data
/// file can't be opened.
int HUTIL_GetPNGThumbImage(const QString &dataFile, const QString &pngFile, int &value);
