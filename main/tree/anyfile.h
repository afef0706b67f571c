#pragma once
// Choosing a file of any kind. Both dialogs begin in the folder that one of them was left in, at first in the user's
// documents, and give an empty path after Cancel.

#include <QString>

class QWidget;

namespace Etc_File
{
QString ShowOpenAnyFileDialog(QWidget *owner);
/// A name without ending gets that of the proposed one. The caller asks before it overwrites.
QString ShowSaveAnyFileDialog(QWidget *owner, const QString &proposed);
} // namespace Etc_File
