#pragma once
// The texture of a part, a shape or one of its faces while a dialog edits it. The dialog writes the two pages of values
// and calls `apply`; the scene is the only store.

#include "engine/walls.h"
#include "main/materials/dressing.h"

struct MappingPage {
    static constexpr int OwnCoordinates = 4; // in place of a method: "特殊"
    int method = 0, direction = 0;
    bool bySize = false;
    double across = 1, down = 1; // repeat counts
    double width = 1, height = 1, offsetX = 0, offsetY = 0;
    bool shaded = true, blackIsClear = false, seal = false;
    int quarterTurns = 0, reverse = 0;
    bool operator==(const MappingPage &) const = default;
};

/// All but the refraction run from 0 to 1.
struct SurfacePage {
    double transparency = 0, refraction = 1, mirror = 0;
    double brightness = 0.2, highlight = 0.3, emission = 0;
    bool operator==(const SurfacePage &) const = default;
};

/// Other shapes may show the same texture: the first change is made to a copy.
class TextureDraft
{
public:
    explicit TextureDraft(const MaterialTarget &surface, const DressedAlong &along = {});
    /// Takes all changes back, unless they were kept.
    ~TextureDraft();
    void keep() { m_kept = true; }

    MappingPage mapping;
    SurfacePage surface;
    void apply();

    const MaterialTarget &target() const { return m_target; }
    /// -1 is the whole. The pages show its texture; without one, the mapping stays for the next picture.
    void chooseFace(int face);
    /// Whether "特殊" is among the methods: the whole shape is chosen, and came with coordinates of its own.
    bool mayKeepCoordinates() const { return m_cameWithCoordinates && !m_target.isFace(); }

    /// Turns between repeat counts and sizes, which begin with the size that the picture has.
    void measureBySize(bool bySize);

    /// The picture's file; empty without a texture.
    QString file() const { return m_file; }
    /// With the mapping of the page and the surface values of the file. False when it can't be a texture.
    bool setFile(const QString &path);
    void remove();
    /// What is chosen is as it was at the beginning.
    void restore();

private:
    int texture() const;
    void read();
    void proposeSizeOf(const QString &picture);
    void readSurface(int texture);
    void writeMapping(int texture);
    void writeSurface(int texture);
    int ownTexture();
    void backUp();
    void endBackup(bool restore);
    void show();

    const int m_firstFace;
    MaterialTarget m_target;
    Glass m_glass;                        // behind that face, and beside it
    WholeWall m_wall;                     // of which the shape may be a piece: the others follow it
    WholeWall m_inRoom;                   // those that do for the chosen face
    std::vector<SurfaceLook> m_faceLooks; // that were seen there at the beginning
    bool m_cameWithCoordinates = false, m_kept = false;
    int m_own = -1; // made here for what is chosen
    QString m_file;
    MappingPage m_laid;
    SurfacePage m_written;
};
