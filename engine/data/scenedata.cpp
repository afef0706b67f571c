/*
 * Gives out ids, builds the starting scene and decodes pictures on demand. Decoded images lie in
 * one cache for the whole process, keyed by the digest of the file's bytes, so pictures with equal
 * bytes share an entry. One mutex guards it, and it is released while a picture is being decoded.
 */
#include "engine/data/scenedata.h"

#include "engine/lights/lightmath.h"
#include "engine/pictures.h"
#include "engine/render/keptpictures.h"

#include <QBuffer>
#include <QCache>
#include <QColor>
#include <QCryptographicHash>
#include <QImageReader>

namespace engine
{

// Starts at 1, so 0 is never given out; the atomic counter lets threads ask at the same time.
quint64 newId()
{
    static std::atomic<quint64> last = 0;
    return ++last;
}

SceneData newScene()
{
    LightData light;
    light.name = QStringLiteral("デフォルト光源");
    light.record.diffuse = {0.6, 0.6, 0.6};
    light.record.ambient = {0.431, 0.431, 0.431};
    light.record.ambientRatio = 0.5;
    light.record.elevation = 35;
    light.record.azimuth = -65;
    light.record = withDirection(light.record);
    light.on = true;

    DocumentData document;
    for (QColor &color : document.backColors)
        color = Qt::white;
    // Must follow the loop, which would paint it white again.
    document.backColors[3] = QColor(150, 200, 255);

    SceneData scene;
    scene.parts.set(0, std::make_shared<PartData>());
    scene.colors.set(0, std::make_shared<ColorData>());
    scene.lights.set(0, std::make_shared<LightData>(std::move(light)));
    scene.document = std::make_shared<DocumentData>(std::move(document));
    return scene;
}

// The parameter `file` has been moved from by now, hence this->file. That relies on `file` being
// declared before `digest`.
Picture::Picture(QString name, QByteArray file)
    : name(std::move(name)), file(std::move(file)),
      digest(QCryptographicHash::hash(this->file, QCryptographicHash::Md5))
{
}

// QCache drops an image that costs more than this at once: at four bytes a pixel, 4096 x 4096 just
// fits.
static constexpr qsizetype DecodedBudget = 64 << 20; // bytes
static std::mutex mutex;
static auto &decoded = *new QCache<QByteArray, QImage>(DecodedBudget); // workers may outlast main()

void forgetDecodedPictures()
{
    const std::lock_guard lock(mutex);
    decoded.clear();
}

QImage Picture::decode(int longestSide) const
{
    QImage image = decodePicture(file, {longestSide, longestSide});
    if (image.isNull())
        m_damaged = true;
    return image;
}

QImage Picture::image() const
{
    std::unique_lock lock(mutex);
    if (const QImage *known = decoded.object(digest))
        return *known;
    lock.unlock();
    const QImage image = decode(LongestShownSide);
    lock.lock();
    // A null image is not kept, so a damaged picture is decoded again at each call.
    if (!image.isNull())
        decoded.insert(digest, new QImage(image), image.sizeInBytes());
    return image;
}

QImage Picture::takeImage(int longestSide) const
{
    std::unique_lock lock(mutex);
    const std::unique_ptr<QImage> known(decoded.take(digest));
    lock.unlock();
    // A kept image is returned as it is; longestSide counts only when decoding anew.
    return known ? *known : decode(longestSide);
}

QSize Picture::size() const
{
    std::call_once(m_once, [&] {
        QBuffer buffer;
        buffer.setData(file);
        if (buffer.open(QIODevice::ReadOnly))
            m_size = pictureFacts(buffer).size;
    });
    return m_size;
}

std::optional<QRgb> Picture::land() const
{
    std::call_once(m_onceForLand, [&] {
        QBuffer buffer;
        buffer.setData(file);
        if (const QColor colour(QImageReader(&buffer).text(QStringLiteral("Land"))); colour.isValid())
            m_land = colour.rgb();
    });
    return m_land;
}

} // namespace engine
