/*
 * Changes a picture in place to how someone with altered colour sight or a clouded lens would see
 * it. Two blurred copies are drawn before any row is overwritten, so rows never read finished
 * neighbours. Each pixel is then turned into an amount of light, clouded if asked, passed through
 * the colour matrix and turned back.
 */
#include "engine/render/vision.h"

#include "engine/render/parallel.h"
#include "engine/render/tones.h"

namespace engine
{

namespace
{
/// After Viénot, Brettel and Mollon (1999), for amounts of light; written row by row.
glm::mat3 colourVision(int type)
{
    // Every row sums to 1, so greys and white come out as they were. Other types get the identity.
    if (type == 1)
        return glm::transpose(glm::mat3(0.11238, 0.88762, 0, 0.11238, 0.88762, 0, 0.00401, -0.00401, 1));
    if (type == 2)
        return glm::transpose(glm::mat3(0.29275, 0.70725, 0, 0.29275, 0.70725, 0, -0.02234, 0.02234, 1));
    return glm::mat3(1);
}

QImage blurred(const QImage &picture, int pixelsAcross)
{
    // A 1000 x 500 picture shrinks to 260 x 130 and grows again. One already smaller than that
    // keeps its size and is not blurred.
    const QSize small = picture.size().scaled(pixelsAcross, pixelsAcross, Qt::KeepAspectRatio).expandedTo({1, 1});
    return picture.scaled(small.boundedTo(picture.size()), Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
        .scaled(picture.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
        .convertToFormat(picture.format());
}
} // namespace

void simulate(QImage &picture, const Vision &vision)
{
    if (vision == Vision{})
        return;
    // A clouded lens is yellow, blurs, and spreads a veil of bright light over what is dark.
    const float cloud = vision.cataract;
    const glm::vec3 lens = glm::mix(glm::vec3(1), glm::vec3(0.92f, 0.8f, 0.42f), cloud);
    const glm::mat3 cones = colourVision(vision.colourType);
    const QImage soft = cloud > 0 ? blurred(picture, 260) : picture, veil = cloud > 0 ? blurred(picture, 24) : picture;
    forEachRow(picture, [&](int y, std::span<QRgb> row) {
        const auto *softRow = reinterpret_cast<const QRgb *>(soft.constScanLine(y));
        const auto *veilRow = reinterpret_cast<const QRgb *>(veil.constScanLine(y));
        for (size_t x = 0; x < row.size(); ++x) {
            glm::vec3 light = lightOf(qUnpremultiply(row[x]));
            if (cloud > 0) {
                light = glm::mix(light, lightOf(qUnpremultiply(softRow[x])), 0.85f * cloud);
                // Over black, a full cataract still leaves 0.3 * 0.2 = 0.06 of light. The lens
                // comes last, so it tints the veil too.
                light = glm::mix(light, 0.7f * lightOf(qUnpremultiply(veilRow[x])) + 0.2f, 0.3f * cloud) * lens;
            }
            // The mask lets through only the alpha bits that the pixel had.
            row[x] = qPremultiply(colourOf(cones * light) & (row[x] | 0xffffff));
        }
    });
}

} // namespace engine
