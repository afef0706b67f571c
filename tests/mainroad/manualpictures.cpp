// Makes the pictures of the manuals: follows the first steps word by word in the real program, and saves what is seen.
// `scripts/manual-pictures` starts it. Pictures have twice as many pixels as they take in the text, and the colours of
// a palette, which keeps them small.

#include "tests/mainroad/user.h"

#include <QGuiApplication>
#include <QPainter>
#include <QPainterPath>
#include <QScreen>
#include <QTest>

using namespace Qt::StringLiterals;

namespace
{

// The factor of the screen that the user works on, and the largest width of a picture in pixels.
constexpr int Scale = 2, Width = 600;

// Works the program as a reader of the manual would and takes pictures between the steps. Only
// furnishRoom starts the program; the other two begin a new design in the window that it leaves,
// so it has to come first.
class Photographer
{
public:
    explicit Photographer(const QString &folder) : m_folder(folder) {}

    void furnishRoom();
    void drawHouse();
    void drawStoreys();

private:
    /// A part of the screen between two places.
    QImage shot(const Spot &from, const Spot &to)
    {
        user.presses("shift"); // answered when the panes have been drawn
        QTest::qWait(1500);    // sharply
        // The first place must be the upper left corner and the second the lower right one.
        const QRect area(user.sees(from), user.sees(to));
        const QImage image =
            QGuiApplication::primaryScreen()->grabWindow(0, area.x(), area.y(), area.width(), area.height()).toImage();
        // Wide pictures are shrunk, but small ones are never enlarged. Whoever draws on the result
        // must therefore work out the factor from its width.
        return image.width() > Width ? image.scaledToWidth(Width, Qt::SmoothTransformation) : image;
    }
    void save(const char *name, const QImage &image) const
    {
        const QString full = user.path("full.png"), file = m_folder + u'/' + QLatin1StringView(name) + u".png"_s;
        // One copy of the picture yields a palette of 160 colours, which is then applied to the
        // other copy without dithering. A missing ffmpeg also gives a code other than 0. Nothing
        // catches the exception, so one failed picture ends the whole run.
        if (!image.save(full) ||
            QProcess::execute(u"ffmpeg"_s,
                              {u"-loglevel"_s, u"error"_s, u"-y"_s, u"-i"_s, full, u"-vf"_s,
                               u"split[a][b];[a]palettegen=max_colors=160[p];[b][p]paletteuse=dither=none"_s,
                               u"-compression_level"_s, u"100"_s, u"-pred"_s, u"none"_s, file}) != 0)
            throw std::runtime_error("A picture can't be saved");
    }
    /// A crossing of the plan's grid of 910 mm, counted from the middle, as a new design shows it or zoomed.
    Spot onGrid(const char *plan, double x, double y, double zoom = 1)
    {
        const QPointF pane = user.sees({plan, 1, 1}) - user.sees({plan, 0, 0});
        // In a pane 604 pixels wide and 500 high a square takes 91 pixels. The crossing (2, 2) is
        // then at 0.5 + 182 / 604 = 0.80 of the width and 0.5 - 182 / 500 = 0.14 of the height.
        // The width alone sets the scale, which is the same in both directions.
        const double square = zoom * 0.91 * pane.x() / 6.04; // so many metres are seen in it
        return {plan, 0.5 + x * square / pane.x(), 0.5 - y * square / pane.y()};
    }
    void place(const char *tab, const char *item, const Spot &where)
    {
        user.chooses({"分類の一覧", tab});
        user.drags(item, where);
    }

    const QString m_folder;
    User user{Scale};
};

// Writes the text on a plate in the middle of the area, which is given in pixels of the image.
void label(QImage &window, const QString &text, QRectF area)
{
    QPainter painter(&window);
    painter.setRenderHint(QPainter::Antialiasing);
    QFont font(u"Noto Sans CJK JP"_s);
    font.setPixelSize(26);
    font.setBold(true);
    painter.setFont(font);
    // Only the size of this rectangle matters, since the plate is moved to its place next.
    QRectF plate = painter.fontMetrics().boundingRect(text).adjusted(-12, -2, 12, 2);
    plate.moveCenter(area.center());
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(0x2f74b5));
    painter.drawRoundedRect(plate, 8, 8);
    painter.setPen(Qt::white);
    painter.drawText(plate, Qt::AlignCenter, text);
}

// Draws a bent arrow, also in pixels of the image.
void arrow(QImage &image, QPointF from, QPointF to)
{
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(QColor(0xf27a1a), 7, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    QPainterPath way(from);
    // The control point lies straight above or below the start, so the line leaves vertically and
    // then bends towards its end.
    way.quadTo({from.x(), (from.y() + to.y()) / 2}, to);
    painter.drawPath(way);
    const double angle = way.angleAtPercent(1);
    // The two strokes of the head point backwards, 30 degrees to either side of the line: 180 - 30
    // and 180 + 30. If the line arrives going right, at angle 0, they run back to the left, one
    // above it and one below.
    for (const double side : {150.0, 210.0})
        painter.drawLine(QLineF::fromPolar(26, angle + side).translated(to));
}

} // namespace

void Photographer::furnishRoom()
{
    user.startsProgram();
    user.sees("ナビ");
    const QPoint origin = user.sees({"無題", 0, 0}), end = user.sees({"無題", 1, 1});
    QImage window = shot({"無題", 0, 0}, {"無題", 1, 1});
    // From places on the screen to pixels of the picture: a window 1200 wide that was shrunk to
    // 600 gives 0.5. The labels are drawn after the shrinking and so keep their full size.
    const double shrunk = double(window.width()) / (end - origin).x();
    for (const char *name : {"上面図", "パース図", "ナビ", "パレット"})
        label(window, QString::fromUtf8(name),
              QRectF((user.sees({name, 0, 0}) - origin) * shrunk, (user.sees({name, 1, 1}) - origin) * shrunk));
    save("window", window);

    place("部屋", "洋室8畳", {"上面図"});
    user.clicks("OK");
    const Spot from("上面図", 0.1, 0), to("洋室8畳", 1, 1);
    QImage room = shot(from, to);
    // Measured on the live screen after the shot, so nothing may move between the two.
    const QPointF corner = user.sees(from);
    const double factor = room.width() / (user.sees(to).x() - corner.x());
    arrow(room, (user.sees({"洋室8畳", 0.5, 0.2}) - corner) * factor,
          (user.sees({"上面図", 0.6, 0.6}) - corner) * factor);
    save("room", room);
    // A fraction below 0 or above 1 lies outside the named thing: this picture starts a third of
    // the item's height above it.
    save("rooms", shot({"LDK16畳", 0, -0.33}, {"洋室6畳", 1, 1}));

    place("リビング", "2人掛けソファ", {"上面図", 0.42, 0.36});
    save("furniture", shot({"上面図", 0.1, 0.1}, {"上面図", 0.8, 0.6}));
    place("照明", "丸形シーリング", {"上面図"});

    user.chooses({"内装", {"床", 0.5, -0.5}, "次の段"}); // a button for shapes has the name of this step, too
    user.drags("若葉色の壁紙", {"パース図", 0.4, 0.35});
    save("wallpaper", shot({"パース図", 0.3, 0.16}, {"パース図", 0.68, 0.66}));

    user.chooses({"確認", "外観"});
    user.drags({"パース図", 0.3, 0.5}, {"パース図", 0.9, 0.5}, User::Right);
    user.chooses({"歩く", {"自動再生", 0.5, -0.5}});
    // The point of the next click fits the view after this much of the walk, so change the two
    // together.
    QTest::qWait(2000);
    user.clicks({"パース図", 0.48, 0.55}); // opens the door, and he stands still before it
    save("walk", shot({"パース図", 0.14, 0.1}, {"パース図", 1, 0.75}));
    user.presses("Escape");
}

void Photographer::drawHouse()
{
    // "いいえ" gives up the furnished room. The new design also brings back the plan's first scale,
    // on which onGrid relies.
    user.chooses({"ファイル(F)", "新規作成", "いいえ", "二面図表示", "設定(O)", "環境設定", "グリッド"});
    // The same spacing as in onGrid, so that the corners below fall on crossings.
    user.fills("間隔(G)", "910\r");

    const auto corner = [this](double x, double y) { return onGrid("上面図", x, y); };
    const Spot corners[] = {corner(-2, 2), corner(2, 2), corner(2, -2), corner(-2, -2)};
    user.clicks("床・天井");
    user.drags(corners[0], corners[2]);
    user.clicks("壁");
    // Three walls, from corner 0 to 1, 1 to 2 and 2 to 3. The picture is taken with the front
    // still open, and the fourth wall closes it afterwards.
    for (int i = 0; i < 3; ++i)
        user.drags(corners[i], corners[(i + 1) % 4]);
    save("walls", shot({"上面図", 0, 0.1}, {"上面図", 1, 0.9}));
    user.drags(corners[3], corners[0]);
    user.presses("Escape");

    user.clicks("パーツ");
    place("ドア", "スリットドア右吊元", corner(0, -2));
    place("窓", "腰窓", corner(2, 0));

    user.clicks("屋根");
    // Half a square, 455 mm, beyond the walls on each side.
    user.drags(corner(-2.5, 2.5), corner(2.5, -2.5));
    user.presses("Escape");
    user.clicks("プロパティ");
    user.fills("Ｚ", "2700");
    user.fills("高さ", "1200\r");
    user.sees("無題");
    user.presses("Escape");
    user.presses("Home");
    save("house", shot({"パース図", 0.14, 0.08}, {"パース図", 1, 0.92}));
}

void Photographer::drawStoreys()
{
    user.chooses({"ファイル(F)", "新規作成", "いいえ", "設定(O)", "環境設定", "階層リスト", "OK"});
    for (const char *storey : {"1階\r", "2階\r"}) {
        user.chooses({"編集(E)", "パーツ階層", "下層パーツの作成"});
        user.sees("OK");
        user.types(storey);
        // Only once, as the second storey is drawn in the same zoomed plan. These five notches
        // belong to the 0.485 below: ten squares are 9.1 m, too much for the 6.04 m in view, but
        // at that zoom they take the room of 4.4 m.
        if (storey[0] == '1')
            for (int notch = 0; notch < 5; ++notch)
                user.clicks("平面図", User::WheelDown);
        const auto corner = [this](double x, double y) { return onGrid("平面図", x, y, 0.485); };
        const Spot corners[] = {corner(-5, 4), corner(5, 4), corner(5, -4), corner(-5, -4)};
        user.drawsRoom(corners);
    }
    user.presses("Escape"); // the last wall is still selected
    user.presses("Home");
    save("storeys", shot({"平面図", 0, -0.08}, {"パース図", 1, 1}));
}

int main(int argc, char **argv)
{
    QGuiApplication application(argc, argv);
    // The pictures go into the folder given as the first argument.
    Photographer photographer(application.arguments().value(1));
    photographer.furnishRoom();
    photographer.drawHouse();
    photographer.drawStoreys();
}
