/*
 * Reads the main picture of a HEIF container through libheif and hands it over as a `QImage` with
 * its colour space noted. `readHeif` opens the bytes and tells the size; when pixels are wanted
 * too, it picks the small copy or the whole picture and lets `pixelsOf` unpack that one. What
 * libheif hands out goes straight into owning pointers, so early returns leak nothing. Both
 * functions offered to the outside call `findDecoders` before they ask the library for anything.
 */
#include "formats/heif/heifreader.h"

#include "platform/threads.h"

#include <QColorSpace>
#include <QImageReader>
#include <libheif/heif.h>
#include <memory>

namespace
{
// The freeing function is part of the type, so such a pointer can be made from the bare address
// alone.
template <auto Free> struct Release {
    void operator()(auto *object) const { Free(object); }
};
using Context = std::unique_ptr<heif_context, Release<heif_context_free>>;
using Handle = std::unique_ptr<heif_image_handle, Release<heif_image_handle_release>>;
using Pixels = std::unique_ptr<heif_image, Release<heif_image_release>>;
using Profile = std::unique_ptr<heif_color_profile_nclx, Release<heif_nclx_color_profile_free>>;

void findDecoders()
{
    // A static local is set up once, even when several threads arrive together.
    static const heif_error found = heif_init(nullptr); // some systems keep each in a file of its own
    Q_UNUSED(found);
}

QSize sizeOf(const heif_image_handle *handle)
{
    return {heif_image_handle_get_width(handle), heif_image_handle_get_height(handle)};
}

/// Null when there is none that is large enough and turned like the whole.
Handle smallCopy(const heif_image_handle *whole, const QSize &enough)
{
    heif_item_id id = 0;
    heif_image_handle *found = nullptr;
    // No more than one id is asked for, so where a file keeps several small copies, one is judged
    // and the others are passed over.
    if (enough.isEmpty() || heif_image_handle_get_list_of_thumbnail_IDs(whole, &id, 1) != 1 ||
        heif_image_handle_get_thumbnail(whole, id, &found).code)
        return {};
    Handle copy(found);
    // For a whole of 4032 by 3024 and 400 by 400 asked for, 400 by 300 are needed: a copy of 320
    // by 240 is refused, one of 512 by 384 is taken.
    const QSize size = sizeOf(whole), has = sizeOf(found), needed = size.scaled(enough, Qt::KeepAspectRatio);
    const bool alike = (has.width() > has.height()) == (size.width() > size.height());
    return alike && has.expandedTo(needed) == has ? std::move(copy) : nullptr;
}

bool fitsMemory(const QSize &size)
{
    // Widened before multiplying, as 60000 by 60000 is already too much for an int. The limit is
    // told in MiB.
    return qint64(size.width()) * size.height() * 4 <= qint64(QImageReader::allocationLimit()) << 20;
}

QColorSpace colorSpaceOf(const heif_image_handle *handle)
{
    // An ICC profile in the file goes first; the short numeric description is looked at only
    // without one.
    if (const size_t length = heif_image_handle_get_raw_color_profile_size(handle)) {
        QByteArray profile(qsizetype(length), Qt::Uninitialized);
        heif_image_handle_get_raw_color_profile(handle, profile.data());
        return QColorSpace::fromIccProfile(profile);
    }
    heif_color_profile_nclx *told = nullptr;
    heif_image_handle_get_nclx_color_profile(handle, &told);
    const Profile profile(told);
    return profile && profile->color_primaries == heif_color_primaries_SMPTE_EG_432_1 ? QColorSpace::DisplayP3
                                                                                      : QColorSpace::SRgb;
}

QImage pixelsOf(const heif_image_handle *handle)
{
    const QSize size = sizeOf(handle);
    // Has to come before decoding, which is what takes the memory.
    if (size.isEmpty() || !fitsMemory(size))
        return {};
    const bool clear = heif_image_handle_has_alpha_channel(handle);
    heif_image *decoded = nullptr;
    // The error code is not looked at: a null `decoded` gives a null plane, which is turned away
    // below.
    heif_decode_image(handle, &decoded, heif_colorspace_RGB,
                      clear ? heif_chroma_interleaved_RGBA : heif_chroma_interleaved_RGB, nullptr);
    const Pixels pixels(decoded);
    int line = 0;
    const uchar *plane =
        pixels ? heif_image_get_plane_readonly(pixels.get(), heif_channel_interleaved, &line) : nullptr;
    // A damaged file may hold other pixels than it says.
    if (!plane || QSize(heif_image_get_width(pixels.get(), heif_channel_interleaved),
                        heif_image_get_height(pixels.get(), heif_channel_interleaved)) != size)
        return {};
    // The inner image only borrows the plane of `pixels`. Converting to another format makes a
    // copy of its own, without which the result would point into freed memory.
    QImage picture =
        QImage(plane, size.width(), size.height(), line, clear ? QImage::Format_RGBA8888 : QImage::Format_RGB888)
            .convertToFormat(clear ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    picture.setColorSpace(colorSpaceOf(handle));
    return picture;
}
} // namespace

bool hasHeifDecoder(bool av1)
{
    findDecoders();
    return heif_have_decoder_for_format(av1 ? heif_compression_AV1 : heif_compression_HEVC);
}

void readHeif(const QByteArray &file, QSize &size, QImage *picture, const QSize &enough)
{
    findDecoders();
    const Context context(heif_context_alloc());
    heif_image_handle *primary = nullptr;
    // The context reads straight from `file`, which therefore has to outlive it.
    if (heif_context_read_from_memory_without_copy(context.get(), file.constData(), file.size(), nullptr).code ||
        heif_context_get_primary_image_handle(context.get(), &primary).code)
        return;
    const Handle handle(primary);
    // Set before any decoding, so the size is known even when the pixels can't be had.
    size = sizeOf(primary);
    constexpr int Decoders = 8; // four parts at once, each with a helper
    if (!picture || !canStartThreads(Decoders))
        return;
    const Handle copy = smallCopy(primary, enough);
    *picture = pixelsOf(copy ? copy.get() : primary);
}
