#pragma once
// Lets the user pick one of the parts of the scene from a list. Both give its index, or -1 when cancelled.

class QWidget;

namespace PartsListForm
{
int selectPartsIndex(QWidget *owner);
int selectPartsIndexWithoutRoot(QWidget *owner);
} // namespace PartsListForm
