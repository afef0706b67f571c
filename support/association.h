#pragma once
// Which program the desktop opens designs with.

#include <QString>

inline const QString DesignType = QStringLiteral("application/x-domiva-q3d");

/// The name of the desktop entry that opens files of this media type; empty when there is none.
QString AssociatedProgram(const QString &mediaType);

/// Whether ".q3d" opens the design program that lies beside this one.
bool designsAreAssociated();
/// Makes it so, for this user. Gives the name of the program that is missing or has failed; empty when all went well.
QString associateDesigns();
