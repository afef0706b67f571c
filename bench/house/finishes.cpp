/*
 * Chooses one colour for each finish of a generated house with the dice and draws a repeating
 * picture for the finishes from Boards on. The pictures are made in memory, pixel by pixel, and
 * become textures of the scene; apply() later gives a shape the colour and, where there is one,
 * the texture. Colours, tones and grain come from the same dice, so adding, dropping or moving a
 * draw changes everything drawn after it. The tables in the constructor are tied to the order of
 * the Finish values.
 */
#include "bench/house/finishes.h"

#include "engine/core/state.h"
#include "engine/materials/looks.h"

#include <QBuffer>

using namespace engine;
using namespace Qt::StringLiterals;

namespace
{
constexpr int Pixels = 256;

/// Courses of boards, tiles or slates with joints between them.
struct Pattern {
    Finish finish;
    QString name;
    double tile;           // mm
    int courses, pieces;   // in a tile; 0: no joints
    double stagger;        // of a course against the one before, in pieces
    double variety, grain; // of the brightness, from piece to piece and from pixel to pixel
};

QImage pictureOf(const Pattern &pattern, const Color3 &color, Dice &dice)
{
    // One tone for each piece, looked up as course * 16 + piece; 256 tones have room for 16
    // courses of 16 pieces.
    std::vector<double> tones(256);
    for (double &tone : tones)
        tone = 1 + dice.between(-pattern.variety, pattern.variety);
    QImage image(Pixels, Pixels, QImage::Format_RGB32);
    for (int y = 0; y < Pixels; ++y) {
        const int course = y * pattern.courses / Pixels;
        // Drawn once for a row, so the streak runs along the boards.
        const double streak = pattern.finish == Boards ? dice.between(-0.035, 0.035) : 0;
        for (int x = 0; x < Pixels; ++x) {
            // The place along the course in 1/256 of a piece. With 4 pieces and a stagger of 0.5,
            // course 1 starts at 128, the middle of a piece. The remainder wraps the last piece
            // round to the left edge, and max() avoids a division by zero where there are no
            // pieces.
            const int along =
                (x * pattern.pieces + int(course * pattern.stagger * Pixels)) % (Pixels * std::max(pattern.pieces, 1));
            // Gives joints one pixel wide: with 8 courses, y * 8 % 256 is below 8 only at y = 0,
            // 32, 64 and so on.
            const bool joint = (pattern.courses && y * pattern.courses % Pixels < pattern.courses) ||
                               (pattern.pieces && along % Pixels < pattern.pieces);
            const double tone =
                joint ? 0.72
                      : tones[course * 16 + along / Pixels] + streak + dice.between(-pattern.grain, pattern.grain);
            // Tones may lie above 1, so the level is capped before it is packed into a byte.
            const auto level = [&](double share) { return std::min(int(255 * share * tone), 255); };
            image.setPixel(x, y, qRgb(level(color.r), level(color.g), level(color.b)));
        }
    }
    return image;
}

// Saves the picture as PNG into a buffer, so no file is needed on disk. The picture is square,
// hence the same size in both directions.
int textureOf(const Pattern &pattern, const Color3 &color, Dice &dice)
{
    QBuffer file;
    pictureOf(pattern, color, dice).save(&file, "PNG");
    TextureData texture = textureOf(sharedPicture(pattern.name + u".png"_s, file.data()), {});
    texture.mapping = {.method = 7, .a = pattern.tile, .b = pattern.tile};
    return create(&SceneData::textures, std::move(texture));
}
} // namespace

Finishes::Finishes(Dice &dice)
{
    // The rows are found by Finish number and must keep the order of the enumeration.
    const struct {
        QString name;
        std::vector<Color3> choices;
    } colors[FinishCount] = {
        {u"白"_s, {{0.95, 0.95, 0.94}}},
        {u"黒"_s, {{0.16, 0.16, 0.17}}},
        {u"木"_s, {{0.72, 0.54, 0.36}, {0.45, 0.31, 0.21}, {0.82, 0.69, 0.52}}},
        {u"布"_s, {{0.38, 0.48, 0.56}, {0.47, 0.54, 0.42}, {0.62, 0.6, 0.57}}},
        {u"アクセント"_s, {{0.85, 0.58, 0.28}, {0.7, 0.3, 0.26}, {0.87, 0.76, 0.35}}},
        {u"リネン"_s, {{0.89, 0.86, 0.79}}},
        {u"ステンレス"_s, {{0.74, 0.76, 0.78}}},
        {u"ガラス"_s, {{0.8, 0.92, 0.97}}},
        {u"葉"_s, {{0.3, 0.52, 0.25}}},
        {u"鉢"_s, {{0.72, 0.45, 0.33}}},
        {u"シェード"_s, {{0.98, 0.95, 0.86}}},
        {u"コンクリート"_s, {{0.7, 0.7, 0.68}}},
        {u"床"_s, {{0.76, 0.6, 0.42}, {0.6, 0.43, 0.29}, {0.85, 0.74, 0.58}}},
        {u"タイル"_s, {{0.84, 0.82, 0.77}}},
        {u"壁紙"_s, {{0.95, 0.93, 0.89}}},
        {u"外壁"_s, {{0.92, 0.89, 0.82}, {0.74, 0.78, 0.8}, {0.95, 0.95, 0.93}}},
        {u"屋根"_s, {{0.3, 0.32, 0.36}, {0.48, 0.3, 0.24}}},
        {u"芝"_s, {{0.47, 0.62, 0.33}}},
    };
    // Indexed by finish - Boards: Slates is 16 and Boards 12, which gives row 4. A new textured
    // finish needs a row at the same place.
    const Pattern patterns[] = {
        {Boards, u"フローリング"_s, 1200, 8, 1, 0.37, 0.07, 0.015},
        {Tiles, u"タイル"_s, 1200, 4, 4, 0, 0.02, 0.01},
        {Wallpaper, u"壁紙"_s, 500, 0, 0, 0, 0, 0.012},
        {Siding, u"サイディング"_s, 1600, 8, 0, 0, 0.015, 0.01},
        {Slates, u"スレート"_s, 1800, 8, 4, 0.5, 0.08, 0.03},
        {Lawn, u"芝生"_s, 2500, 0, 0, 0, 0, 0.1},
    };
    for (int finish = 0; finish < FinishCount; ++finish) {
        ColorRecord record;
        // A finish with a single choice takes a number from the dice too, so a second colour in
        // its row would not shift the later draws.
        record.base = record.dark = colors[finish].choices[dice.below(colors[finish].choices.size())];
        record.opacity = finish == Glass ? 0.2 : 1;
        record.highlight = finish == Steel || finish == Glass ? 0.8 : 0.3;
        m_colors[finish] = Qmi_CreateColor();
        Qmi_SetColor(m_colors[finish], record, colors[finish].name);
        // -1 stands for no texture; apply() goes by it.
        m_textures[finish] = finish < Boards ? -1 : textureOf(patterns[finish - Boards], record.base, dice);
    }
}

void Finishes::apply(Finish finish, int model, int shape) const
{
    Qmi_SetShapeColor(model, shape, m_colors[finish]);
    if (m_textures[finish] >= 0)
        Qmi_SetShapeTexture(model, shape, m_textures[finish]);
}
