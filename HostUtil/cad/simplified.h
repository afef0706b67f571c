#pragma once
// Curves and paragraphs that a drawing has no entities for. Other programs use them for circles and for the
// numbers of dimensions, so they are read as polylines and lines of text.

#include "HostUtil/cad/dxfgroups.h"
#include "HostUtil/cad/entities.h"

#include <QStringList>

namespace cad
{

/// Points in space along the ELLIPSE or SPLINE of the record; none when it describes no curve.
std::vector<CVector> ellipsePoints(const DxfRecords &record);
std::vector<CVector> splinePoints(const DxfRecords &record);

/// The lines of an MTEXT without their codes for fonts, colours and the like.
QStringList plainLines(QStringView paragraphs);

} // namespace cad
