#pragma once
// The size of an arranged picture, by paper or by pixels.

#include <QSize>
#include <QStringList>
#include <array>

struct OutputSize {
    static constexpr int MinPixelSize = 8, MaxPixelSize = 3000, DPIFixedMax = 600;
    enum { ByPaper = 0, ByPixels = 1, Landscape = 0, Portrait = 1, TypedDpi = 3, TypedPixels = 8 };

    int SizeOption = ByPixels, SheetSize = 4, Orientation = Portrait, SizeByPixel = 1, DPIOption = 0, DPI = 125;
    int width = 640, height = 480;
    bool FixedAspectRatio = false;
    int PersWidth = 640, PersHeight = 480; ///< of the perspective pane; above 0
    std::array<int, 4> MarginMM{};         ///< left, right, top, bottom

    /// Entry i stands for value i.
    static QStringList SizeOptionString();
    static QStringList SheetSizeString();
    static QStringList SizeByPixelString();
    static QStringList DPIString();
    static int GetDPIValue(int option) { return option == 1 ? 72 : option == 2 ? 200 : 125; }

    /// With `FixedAspectRatio` the other side follows.
    void setWidth(int pixels);
    void setHeight(int pixels);
    /// Width, height and `FixedAspectRatio` as `SizeByPixel` asks.
    void ChangeSizeByPixel();
    /// Of the paper as it lies, with its margins.
    QSize sheetMM() const;
    QSize CalcPixels() const;
};
