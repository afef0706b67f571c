#pragma once
// The report on machine, installation and settings that the support centre asks for. It holds no password.

#include <QString>

/// Asks the machine anew; writes and removes a few test files on the way.
QString FormatSystemReport();

/// Tries to write into the folder, or to make it when it is missing, and gives the report's line on it.
/// Nothing stays behind, and nothing that was there is touched.
QString folderTest(const QString &path);
