#include "engine/materialblock.h"

#include "engine/packed.h"
#include "platform/codepage.h"

#include <algorithm>

namespace
{
constexpr int HeaderSize = 32, TagSize = 64, NameSize = 32;

const QString ColorName = QStringLiteral("名称"), ColorTag = QStringLiteral("色情報"),
              MappingTag = QStringLiteral("貼付方法"), ReflectionTag = QStringLiteral("反射方法"),
              HighlightTag = QStringLiteral("反射/発光"), PriceTag = QStringLiteral("金額"),
              CountedTag = QStringLiteral("集計対象");

/// The order in which tags are written; others follow.
const QStringList order = {
    QStringLiteral("コメント"),
    ColorName,
    QStringLiteral("型番"),
    PriceTag,
    QStringLiteral("備考"),
    CountedTag,
    MappingTag,
    QStringLiteral("メーカー名"),
    QStringLiteral("シリーズ"),
    QStringLiteral("品名"),
    QStringLiteral("色"),
    QStringLiteral("価格単位"),
    QStringLiteral("サイズW"),
    QStringLiteral("サイズD"),
    QStringLiteral("サイズT"),
    QStringLiteral("特徴"),
    QStringLiteral("材質"),
    QStringLiteral("スタイル"),
    QStringLiteral("施工写真の数"),
    ReflectionTag,
    HighlightTag,
    ColorTag,
};

int rank(const QString &name)
{
    const qsizetype at = order.indexOf(name);
    return int(at < 0 ? order.size() : at);
}

template <class IO, class T> void colorLayout(IO &io, T &c)
{
    io.float32(c.dark);
    io.float32(c.base);
    io.float32(c.specular);
    io.float32(c.emission);
    io.float32(c.opacity);
    io.float32(c.refraction);
    io.float32(c.mirror);
    io.float32(c.highlight);
    io.int32(c.mirrorFlag);
}
template <class IO, class T> void mappingLayout(IO &io, T &m, int &version, int &realSize)
{
    io.int32(version);
    io.int32(m.target);
    io.int32(m.fixed);
    io.int32(m.method);
    io.int32(m.direction);
    io.int32(realSize);
    io.float64(m.width);
    io.float64(m.height);
    io.int32(m.flags);
    io.int32(m.reverse);
    io.float64(m.rotation);
    io.int32(m.bumpKind);
    io.float64(m.bumpValue);
}
template <class IO, class T> void reflectionLayout(IO &io, T &s, int &transparency)
{
    io.int32(s.mode);
    io.byte(transparency);
    io.float32(s.refraction);
    io.float32(s.mirror);
}
} // namespace

std::optional<MaterialBlock> MaterialBlock::read(QByteArrayView bytes)
{
    if (bytes.size() < HeaderSize || std::memcmp(bytes.data(), "QTB\0", 4) != 0)
        return {};
    const auto number = [&](qsizetype at) { return qFromLittleEndian<qint32>(bytes.data() + at); };
    const qint64 table = number(8), count = number(24), length = number(28);
    if (table < HeaderSize || count < 0 || length < 0 || table + count * TagSize + length > bytes.size())
        return {};

    MaterialBlock block;
    const QByteArrayView data = bytes.sliced(table + count * TagSize, length);
    for (qint64 at = table; at < table + count * TagSize; at += TagSize) {
        const qint64 offset = number(at + 12), size = number(at + 16);
        if (offset < 0 || size < 0 || offset + size > length)
            return {};
        const char *name = bytes.data() + at + TagSize - NameSize;
        block.m_tags.push_back({number(at), number(at + 4), fromCp932(QByteArray(name, qstrnlen(name, NameSize))),
                                number(at + 20), data.sliced(offset, size).toByteArray()});
    }
    block.m_stored = bytes.first(table + count * TagSize + length).toByteArray();
    return block;
}

MaterialBlock MaterialBlock::standard()
{
    MaterialBlock block;
    block.set({Product, Integer, PriceTag, 0, {}});
    block.set({Product, Integer, CountedTag, 1, {}});
    return block;
}

QByteArray MaterialBlock::bytes() const
{
    if (!m_stored.isEmpty())
        return m_stored;
    PackedWriter table;
    QByteArray data;
    for (const Tag &tag : m_tags) {
        table.int32(tag.tagClass);
        table.int32(tag.kind);
        table.int32(1);
        table.int32(int(data.size()));
        table.int32(int(tag.value.size()));
        table.int32(tag.number);
        table.float64(0);
        table.bytes += toCp932(tag.name).leftJustified(NameSize, '\0', true);
        data += tag.value;
    }
    PackedWriter block;
    block.bytes = QByteArray("QTB\0", 4);
    for (int value : {1, HeaderSize, 1, int(table.bytes.size()), 1, int(m_tags.size()), int(data.size())})
        block.int32(value);
    return block.bytes + table.bytes + data;
}

const MaterialBlock::Tag *MaterialBlock::find(int tagClass, int kind, const QString &name) const
{
    const auto found = std::find_if(m_tags.rbegin(), m_tags.rend(), [&](const Tag &tag) {
        return tag.tagClass == tagClass && tag.kind == kind && tag.name == name;
    });
    return found == m_tags.rend() ? nullptr : &*found;
}

void MaterialBlock::set(Tag tag)
{
    m_stored.clear();
    if (const Tag *old = find(tag.tagClass, tag.kind, tag.name)) {
        m_tags[old - m_tags.data()] = std::move(tag);
        return;
    }
    const int place = rank(tag.name);
    const auto behind =
        std::find_if(m_tags.begin(), m_tags.end(), [&](const Tag &other) { return rank(other.name) > place; });
    m_tags.insert(behind, std::move(tag));
}

std::optional<QString> MaterialBlock::text(const QString &name) const
{
    if (const Tag *tag = find(Product, Text, name))
        return fromStoredText(tag->value.left(qstrnlen(tag->value.constData(), tag->value.size())));
    if (name == PriceTag)
        if (const std::optional<int> price = integer(name))
            return QString::number(*price);
    return {};
}

std::optional<int> MaterialBlock::integer(const QString &name) const
{
    const Tag *tag = find(Product, Integer, name);
    return tag ? std::optional(tag->number) : std::nullopt;
}

QList<QByteArray> MaterialBlock::photos() const
{
    constexpr int PhotoHeader = 8; // its kind and its length
    const int count = integer(QStringLiteral("施工写真の数")).value_or(0);
    QList<QByteArray> photos;
    for (const Tag &tag : m_tags) {
        if (photos.size() >= count || tag.tagClass != Product || tag.kind != Binary ||
            !tag.name.startsWith(u"施工写真"))
            continue;
        const qsizetype room = tag.value.size() - PhotoHeader;
        const int length = room < 0 ? 0 : qFromLittleEndian<qint32>(tag.value.constData() + 4);
        photos += length > 0 && length <= room ? tag.value.sliced(PhotoHeader, length) : QByteArray();
    }
    return photos;
}

void MaterialBlock::setText(const QString &name, const QString &text)
{
    m_stored.clear();
    if (text.isEmpty())
        std::erase_if(m_tags, [&](const Tag &tag) { return tag.kind == Text && tag.name == name; });
    else
        set({Product, Text, name, 0, toStoredText(text) + '\0'});
}

void MaterialBlock::setInteger(const QString &name, int number) { set({Product, Integer, name, number, {}}); }

void MaterialBlock::addPhoto(const QByteArray &file)
{
    const QString countTag = QStringLiteral("施工写真の数");
    const int number = integer(countTag).value_or(0) + 1;
    PackedWriter photo;
    photo.int32(!file.startsWith("BM"));
    photo.int32(int(file.size()));
    setInteger(countTag, number);
    set({Product, Binary, QStringLiteral("施工写真%1").arg(number), 0, photo.bytes + file});
}

bool MaterialBlock::isColor() const { return find(Surface, Binary, ColorTag); }
QString MaterialBlock::name() const { return text(ColorName).value_or(QString()); }

ColorRecord MaterialBlock::color() const
{
    ColorRecord record;
    if (const Tag *tag = find(Surface, Binary, ColorTag)) {
        ColorRecord stored;
        PackedReader reader(tag->value);
        colorLayout(reader, stored);
        return reader.ok() ? stored : record;
    }
    if (const std::optional<TextureSurface> values = surface()) {
        record.opacity = values->opacity;
        record.refraction = values->refraction;
        record.mirror = values->mirror;
        record.mirrorFlag = values->mirror > 0 ? 1 : 0;
    }
    highlight(record.specular, record.emission, record.highlight);
    return record;
}

void MaterialBlock::setColor(const ColorRecord &record, const QString &name)
{
    setText(ColorName, name);
    set({Surface, Binary, ColorTag, 0, packColor(record)});
}

std::optional<TextureFileMapping> MaterialBlock::mapping() const
{
    const Tag *tag = find(Surface, Binary, MappingTag);
    if (!tag)
        return {};
    TextureFileMapping mapping;
    int version = 0, realSize = 0;
    PackedReader reader(tag->value);
    mappingLayout(reader, mapping, version, realSize);
    mapping.realSize = realSize != 0;
    return reader.ok() ? std::optional(mapping) : std::nullopt;
}

void MaterialBlock::setMapping(const TextureFileMapping &mapping)
{
    PackedWriter writer;
    int version = 1, realSize = mapping.realSize;
    mappingLayout(writer, mapping, version, realSize);
    set({Surface, Binary, MappingTag, 0, writer.bytes});
}

std::optional<TextureSurface> MaterialBlock::surface() const
{
    const Tag *tag = find(Surface, Binary, ReflectionTag);
    if (!tag)
        return {};
    TextureSurface surface;
    int transparency = 0;
    PackedReader reader(tag->value);
    reflectionLayout(reader, surface, transparency);
    surface.opacity = 1 - transparency / 255.0;
    if (surface.mirror > 1) // older files store percent
        surface.mirror /= 100;
    return reader.ok() ? std::optional(surface) : std::nullopt;
}

void MaterialBlock::setSurface(const TextureSurface &surface)
{
    PackedWriter writer;
    int transparency = int(std::lround(255 * (1 - std::clamp(surface.opacity, 0.0, 1.0))));
    reflectionLayout(writer, surface, transparency);
    set({Surface, Binary, ReflectionTag, 0, writer.bytes});
}

bool MaterialBlock::highlight(Color3 &specular, Color3 &emission, double &sharpness) const
{
    const Tag *tag = find(Surface, Binary, HighlightTag);
    if (!tag)
        return false;
    PackedReader reader(tag->value);
    Color3 colors[2];
    double value = 0;
    reader.float32(colors[0]);
    reader.float32(colors[1]);
    reader.float32(value);
    if (!reader.ok())
        return false;
    specular = colors[0];
    emission = colors[1];
    sharpness = value;
    return true;
}

void MaterialBlock::setHighlight(const Color3 &specular, const Color3 &emission, double sharpness)
{
    PackedWriter writer;
    writer.float32(specular);
    writer.float32(emission);
    writer.float32(sharpness);
    set({Surface, Binary, HighlightTag, 0, writer.bytes});
}

QByteArray packColor(const ColorRecord &record)
{
    PackedWriter writer;
    colorLayout(writer, record);
    return writer.bytes;
}
