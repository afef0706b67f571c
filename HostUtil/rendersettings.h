#pragma once
// What the render settings dialog keeps for an outside renderer, and the rules between these values.

#include <QSize>

enum RenderMethod { ServiceMethod = 0, CustomMethod = 1, NormalMethod = 2, FineMethod = 3 };
enum AntiAliasKind { NoAntiAlias = 0, GridAverage = 1, WeightedGrid = 2, RandomPoints = 3 };

/// For the online service; kept in the ini file only.
struct SpotlightSettings {
    float radius = 0.05f, sampling = 5;
    bool operator==(const SpotlightSettings &) const = default;
};

/// The names are those of the stored values.
struct RenderSettings {
    int Sizing = 0; // 0 by paper, 1 by pixels
    int DPI = 125;
    int RenderType = 0; // 1 ray tracing
    int ZKind = 1, Order = 0, AntiAliasType = GridAverage, Sampling = 2, Raycast = 4, Mingain = 10;
    int PaperSize = 4; // A2, B3, A3 … A5
    bool Portrait = false;
    int LMargin = 20, RMargin = 20, TMargin = 20, BMargin = 20;
    int UNIT = 0;
    int PixelSizeType = 1;
    bool SameRatio = true;
    int Width = 640, Height = 480;
    int Method = 0; // place in the dialog's list
    int TextureBase = 0;
    int AntiAliasEps1 = 20, AntiAliasEps2 = 1, AntiAliasEps3 = 0;
    bool AntiAliasFlag = false;
    int TextureAmb = 50, TextureSpec = 50, TextureShin = 64;
    bool UseBGLookup = false;

    // Not stored
    bool forService = false;
    SpotlightSettings spotlight = {};

    static constexpr int TypedSize = 8; // the last `PixelSizeType`

    static RenderSettings read(const QString &keyPath);
    void write(const QString &keyPath, QSize picture) const;

    int largestSide() const { return forService ? 10000 : 5000; }
    /// Of the picture, in pixels.
    QSize renderSize() const;
    void applySizePreset(QSize perspective);
    void applyMethod(RenderMethod method);
    /// The preset that the values equal.
    RenderMethod method() const;
};
