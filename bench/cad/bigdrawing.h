#pragma once

#include <QString>

/// A temporary DXF file of 100 MB, with the mix of entities of a large floor plan. Made at the first call.
QString bigDxfFile();
