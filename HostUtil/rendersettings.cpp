#include "HostUtil/rendersettings.h"

#include "platform/productkey.h"
#include "platform/usersettings.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace
{
/// The values that are both read and written.
void forEachValue(auto &s, auto &&visit)
{
    const auto all = [&](const char *names, auto &...values) {
        QStringList open = QString::fromLatin1(names).split(u' ');
        (visit(open.takeFirst(), values), ...);
    };
    all("Sizing DPI ZKind Order AntiAliasType Sampling", s.Sizing, s.DPI, s.ZKind, s.Order, s.AntiAliasType,
        s.Sampling);
    all("Raycast Mingain PaperSize Portrait", s.Raycast, s.Mingain, s.PaperSize, s.Portrait);
    all("LMargin RMargin TMargin BMargin UNIT", s.LMargin, s.RMargin, s.TMargin, s.BMargin, s.UNIT);
    all("PixelSizeType SameRatio Width Height Method", s.PixelSizeType, s.SameRatio, s.Width, s.Height, s.Method);
    all("TextureBase AntiAliasEps1 AntiAliasEps2", s.TextureBase, s.AntiAliasEps1, s.AntiAliasEps2);
    all("AntiAliasEps3 AntiAliasFlag TextureAmb", s.AntiAliasEps3, s.AntiAliasFlag, s.TextureAmb);
    all("TextureSpec TextureShin UseBGLookup", s.TextureSpec, s.TextureShin, s.UseBGLookup);
}

QSize withinLimits(qint64 width, qint64 height, int limit)
{
    return {int(std::clamp<qint64>(width, 8, limit)), int(std::clamp<qint64>(height, 8, limit))};
}

QSize largestLike(qint64 width, qint64 height, int limit)
{
    const qint64 longer = std::max(width, height);
    return withinLimits(limit * width / longer, limit * height / longer, limit);
}
} // namespace

RenderSettings RenderSettings::read(const QString &keyPath)
{
    RenderSettings settings;
    const QString key = storedKey(keyPath + u"\\Settings"_s);
    forEachValue(settings, [&]<class T>(const QString &name, T &value) {
        if (const std::optional<int> stored = storedNumber(key, name))
            value = T(std::is_same_v<T, bool> ? *stored == 1 : *stored);
    });
    return settings;
}

void RenderSettings::write(const QString &keyPath, QSize picture) const
{
    const SettingsTogether together;
    const QString key = storedKey(keyPath + u"\\Settings"_s);
    const auto write = [&](const QString &name, int value) { setSetting(key, name, value); };
    forEachValue(*this, write);
    write(u"RenderType"_s, RenderType);
    write(u"RenderWidth"_s, picture.width());
    write(u"RenderHeight"_s, picture.height());
}

QSize RenderSettings::renderSize() const
{
    static constexpr QSize papers[] = {{594, 420}, {515, 364}, {420, 297}, {364, 257},
                                       {297, 210}, {257, 182}, {210, 148}};
    qint64 width = Width, height = Height;
    if (Sizing == 0) {
        const QSize paper = papers[std::clamp(PaperSize, 0, int(std::size(papers)) - 1)];
        width = qint64(DPI * (double(paper.width()) - RMargin - LMargin) / 25.4);
        height = qint64(DPI * (double(paper.height()) - BMargin - TMargin) / 25.4);
        if (Portrait)
            std::swap(width, height);
    }
    return (std::max(width, height) > largestSide() ? largestLike : withinLimits)(width, height, largestSide());
}

void RenderSettings::applySizePreset(QSize perspective)
{
    const int w = perspective.width(), h = perspective.height(), limit = largestSide();
    const QSize presets[] = {largestLike(w, h, limit), {w, h},      {w / 2, h / 2}, {w / 4, h / 4},
                             {limit, limit},           {1024, 768}, {800, 600},     {640, 480},
                             {Width, Height}};
    PixelSizeType = std::clamp(PixelSizeType, 0, TypedSize);
    const QSize size = withinLimits(presets[PixelSizeType].width(), presets[PixelSizeType].height(), limit);
    Width = size.width();
    Height = size.height();
    if (PixelSizeType != TypedSize)
        SameRatio = PixelSizeType <= 3;
}

void RenderSettings::applyMethod(RenderMethod method)
{
    if (method == ServiceMethod) {
        UseBGLookup = false;
        spotlight = {};
    } else {
        RenderType = 1;
    }
    Order = TextureBase = 0;
    Mingain = 10;
    Raycast = 4;
    AntiAliasType = method == FineMethod ? GridAverage : NoAntiAlias;
    if (method == FineMethod)
        Sampling = 2;
}

RenderMethod RenderSettings::method() const
{
    if (forService)
        return spotlight == SpotlightSettings() && !UseBGLookup ? ServiceMethod : CustomMethod;
    if (Order != 0 || Raycast != 4 || Mingain != 10 || TextureBase != 0)
        return CustomMethod;
    if (AntiAliasType == NoAntiAlias)
        return NormalMethod;
    return AntiAliasType == GridAverage && Sampling == 2 ? FineMethod : CustomMethod;
}
