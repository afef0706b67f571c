#pragma once
// What all converters do around their format. They are called with a design and the id of the window that waits;
// with "-o FILE" they ask nothing and show no window.

#include "converters/model/model.h"

class QWidget;

namespace converters
{

struct Converter {
    QString title, filter, ending;
    QString advice;              // after the file is written
    bool bringsPictures = false; // in the folder "textures" beside the file
    /// Asks what the format needs beside a file name; false cancels. May be empty.
    std::function<bool()> ask;
    std::function<bool(Model model, const QString &path)> write;
};

/// The whole program; gives its exit code. Cancelling is no failure.
int run(int argc, char **argv, const Converter &converter);

/// The argument that follows this one; null when it is missing.
QString optionValue(const QString &option);
/// Keeps a dialog above the window that waits.
void attachToCaller(QWidget &dialog);

} // namespace converters
