#pragma once
#include <QString>

/// The library of parts, textures, colours and lights that the palettes show and the user adds to, without a separator
/// at its end. An office may share one: setting "CommonDataDir" of the key "Directories". Else each user has his own,
/// which begins as a copy of the installed samples.
QString libraryFolder();
