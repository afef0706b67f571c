// Pictures, captions and extra lines of a drawing.

#include "HostUtil/wire/labels.h"
#include "engine/pictures.h"

WireResult AttachExtImage(int handle, const QString &path, const WireImagePlacement &placement)
{
    WIREDATA *drawing = Qmc_Items::Find(handle);
    // With a width of 200 for 100 pixels and an originX of 10, a pixel measures 2 and the picture
    // starts at -20.
    const glm::vec2 perPixel(placement.width / placement.pixelWidth, placement.height / placement.pixelHeight);
    const glm::vec2 origin = -glm::vec2(placement.originX, placement.originY) * perPixel;
    // The sum isn't finite once either part is infinite or no number, which is what a
    // floating-point division by a pixel size of zero leaves.
    if (!drawing || !std::isfinite(origin.x + origin.y))
        return WireBadArgument;
    const QImage picture = readPicture(path);
    if (picture.isNull())
        return WireBadPicture;
    // The size comes from the picture's own pixels, whose number may differ from the pixel size in
    // the placement.
    drawing->images.push_back(
        {picture, placement.flags, origin, perPixel * glm::vec2(picture.width(), picture.height())});
    return WireDone;
}

WireResult AttachCaptionText(int handle, const QString &text, double x, double y, const WireFont &font,
                             WireColour colour, int flags)
{
    WIREDATA *drawing = Qmc_Items::Find(handle);
    if (!drawing)
        return WireBadArgument;
    constexpr std::pair<WireCaptionFlag, WireAlignment> anchors[] = {{WireCaptionRight, AnchorRight},
                                                                     {WireCaptionCentre, AnchorCentre},
                                                                     {WireCaptionBottom, AnchorBottom},
                                                                     {WireCaptionMiddle, AnchorMiddle}};
    WireCaption &caption = drawing->captions.emplace_back();
    caption.text = text;
    // The flags add up, so right and bottom together give both anchors.
    for (const auto &[flag, anchor] : anchors)
        caption.alignment |= flags & flag ? anchor : 0;
    caption.position = {x, y};
    caption.colour = colour;
    // Without a face name the given font is dropped whole, its height too.
    caption.font = font.faceName.isEmpty() ? usualCaptionFont() : font;
    caption.relative = flags & WireCaptionRelative;
    caption.fitted = flags & WireCaptionFitted;
    return WireDone;
}

WireResult AttachExtLines(int handle, int key, std::span<const WireLine> lines, const WireLinePlacement &placement)
{
    WIREDATA *drawing = Qmc_Items::Find(handle);
    // A scale near zero would squash the lines flat; negative ones pass and mirror them.
    if (!drawing || lines.empty() ||
        std::min(std::abs(placement.scaleX), std::abs(placement.scaleY)) < std::numeric_limits<float>::epsilon())
        return WireBadArgument;
    const double sine = std::sin(double(placement.angle)), cosine = std::cos(double(placement.angle));
    // A key that is used again has its placement and lines replaced.
    WireLineSet &set = drawing->extraLines[key];
    set.translation = {placement.x, placement.y};
    // Each axis is turned and stretched by its own scale: at a quarter turn with scales 2 and 1,
    // they become (0, 2) and (-1, 0).
    set.matrix = {WirePoint(cosine, sine) * double(placement.scaleX),
                  WirePoint(-sine, cosine) * double(placement.scaleY)};
    set.lines.assign(lines.begin(), lines.end());
    return WireDone;
}
