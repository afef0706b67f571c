#pragma once
// Houses with which a round may begin, besides the samples.

#include <QString>

/// In the place of the present design. The number is any; gives what it was.
QString beginWithHouse(int number);
