#include "engine/render/texturepicture.h"

#include "engine/render/tones.h"

namespace
{
constexpr int LargestSide = 4096; // finer pictures than this show nothing more on a wall
}

TexturePicture::TexturePicture(const QImage &picture, bool blackIsTransparent)
{
    QImage image = picture;
    if (std::max(image.width(), image.height()) > LargestSide)
        image = image.scaled(LargestSide, LargestSide, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    image = image.convertToFormat(QImage::Format_ARGB32);
    if (blackIsTransparent)
        for (int y = 0; y < image.height(); ++y) {
            auto *line = reinterpret_cast<QRgb *>(image.scanLine(y));
            for (int x = 0; x < image.width(); ++x)
                if ((line[x] & 0xffffff) == 0)
                    line[x] = 0;
        }
    image = image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    for (;;) {
        Level &level = m_levels.emplace_back();
        level.width = image.width();
        level.height = image.height();
        level.pixels.resize(size_t(level.width) * level.height);
        for (int y = 0; y < level.height; ++y)
            memcpy(&level.pixels[size_t(y) * level.width], image.constScanLine(y), size_t(level.width) * sizeof(QRgb));
        if (level.width == 1 && level.height == 1)
            break;
        image = image.scaled(std::max(1, level.width / 2), std::max(1, level.height / 2), Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                    .convertToFormat(QImage::Format_ARGB32_Premultiplied);
    }
}

glm::vec4 TexturePicture::at(const Level &level, glm::vec2 place) const
{
    const float x = (place.x - std::floor(place.x)) * level.width - 0.5f;
    const float y = (1 - (place.y - std::floor(place.y))) * level.height - 0.5f;
    const int left = int(std::floor(x)), top = int(std::floor(y));
    const float fx = x - left, fy = y - top;
    const auto column = [&](int i) { return i < 0 ? i + level.width : i >= level.width ? i - level.width : i; };
    const auto row = [&](int i) { return i < 0 ? i + level.height : i >= level.height ? i - level.height : i; };
    const int x0 = column(left), x1 = column(left + 1), y0 = row(top), y1 = row(top + 1);
    const auto pixel = [&](int i, int j) {
        const QRgb c = level.pixels[size_t(j) * level.width + i];
        return glm::vec4(lightOf(c), qAlpha(c) / 255.0f);
    };
    return (pixel(x0, y0) * (1 - fx) + pixel(x1, y0) * fx) * (1 - fy) + (pixel(x0, y1) * (1 - fx) + pixel(x1, y1) * fx) * fy;
}

glm::vec4 TexturePicture::at(glm::vec2 place, float blur) const
{
    if (!std::isfinite(place.x) || !std::isfinite(place.y))
        return {0, 0, 0, 0};
    const float depth = std::log2(std::max(blur * std::max(m_levels[0].width, m_levels[0].height), 1e-3f));
    const int last = int(m_levels.size()) - 1;
    if (!(depth > 0))
        return at(m_levels[0], place);
    if (depth >= last)
        return at(m_levels[last], place);
    const int level = int(depth);
    return glm::mix(at(m_levels[level], place), at(m_levels[level + 1], place), depth - level);
}

std::shared_ptr<const TexturePicture> texturePicture(const Ref<Picture> &picture, bool blackIsTransparent)
{
    struct Entry {
        std::weak_ptr<const Picture> picture;
        std::shared_ptr<const TexturePicture> result;
    };
    static std::mutex mutex;
    static std::map<std::pair<const Picture *, bool>, Entry> known;
    if (!picture)
        return nullptr;
    const std::lock_guard lock(mutex);
    const auto found = known.find({picture.get(), blackIsTransparent});
    if (found != known.end() && found->second.picture.lock() == picture)
        return found->second.result;
    std::erase_if(known, [](const auto &entry) { return entry.second.picture.expired(); });
    const QImage &image = picture->image();
    auto result = image.isNull() ? nullptr : std::make_shared<TexturePicture>(image, blackIsTransparent);
    known[{picture.get(), blackIsTransparent}] = {picture, result};
    return result;
}
