/*
 * Shrinks two pictures to one pixel for each square of 4 x 4 and compares them byte by byte under
 * two limits, one for a single square and one for the average. The overload that takes a path
 * loads the reference, leaves the judgement to the other one, and on a failure writes the picture
 * to disk.
 */
#include "tests/harness/lookslike.h"

#include <QDir>

testing::AssertionResult looksLike(const QImage &picture, const QImage &other)
{
    constexpr int Square = 4, LargestDifference = 16;
    constexpr double MeanDifference = 1;
    // A reference that can't be loaded is a null image of size 0 x 0, so it ends here as well.
    if (picture.isNull() || picture.size() != other.size())
        return testing::AssertionFailure() << "the picture is " << picture.width() << " x " << picture.height()
                                           << " and not " << other.width() << " x " << other.height();
    const auto squares = [](const QImage &image) {
        // Without the lower bound a picture 1 pixel wide would be scaled to a width of 0.
        return image.scaled((image.size() / Square).expandedTo({1, 1}), Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
            .convertToFormat(QImage::Format_ARGB32_Premultiplied);
    };
    const QImage a = squares(picture), b = squares(other);
    double sum = 0;
    for (int y = 0; y < a.height(); ++y)
        for (int i = 0; i < 4 * a.width(); ++i) {
            const int difference = std::abs(a.constScanLine(y)[i] - b.constScanLine(y)[i]);
            if (difference > LargestDifference)
                return testing::AssertionFailure()
                       << difference << " levels apart at " << i / 4 * Square << ", " << y * Square;
            sum += difference;
        }
    // Four bytes a pixel were added but three count: alpha is equal in opaque pictures and adds
    // nothing. With 2 x 2 squares a sum of 12 gives 12 / (3 * 4) = 1, which just passes.
    const double mean = sum / (3.0 * a.width() * a.height());
    return testing::AssertionResult(mean <= MeanDifference) << mean << " levels apart on average";
}

testing::AssertionResult looksLike(const QImage &picture, const std::string &reference)
{
    const QString path = QDir(QStringLiteral(PROJECT_FOLDER)).filePath(QString::fromStdString(reference));
    const QString differing = path.chopped(4) + QStringLiteral(".new.png");
    // A picture left by an earlier failure must not outlive a run that passes.
    QFile::remove(differing);
    testing::AssertionResult result = looksLike(picture, QImage(path));
    // Here the result is whether the new reference could be written, not whether the pictures were
    // alike.
    if (!result && qEnvironmentVariableIsSet("KEEP_PICTURES"))
        return testing::AssertionResult(picture.save(path));
    if (!result && picture.save(differing))
        result << "; see " << differing.toStdString();
    return result;
}
