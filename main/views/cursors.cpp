/*
 * Draws the pointers of the panes and keeps their pixmaps in the cache of Qt, from which one may
 * be dropped at any time and is then drawn anew.
 */
#include "main/views/cursors.h"

#include "controls/pictures.h"

#include <QGuiApplication>
#include <QPainter>
#include <QPixmapCache>

static constexpr int Size = 32, Hot = 6;

static QPixmap draw(const QString &picture)
{
    const double ratio = qApp->devicePixelRatio();
    QPixmap pixmap(QSize(Size, Size) * ratio);
    pixmap.setDevicePixelRatio(ratio);
    pixmap.fill(Qt::transparent);
    QPainter painter(&pixmap);
    painter.setRenderHint(QPainter::Antialiasing);

    // The middle of a pixel, so that the thin black line fills whole pixels at a ratio of 1
    // instead of blurring over two.
    const double middle = Hot + 0.5;
    const QLineF cross[] = {{middle - 5, middle, middle + 5, middle}, {middle, middle - 5, middle, middle + 5}};
    // White goes first and wider, which leaves a rim around the black on dark ground.
    for (const QPen &pen : {QPen(Qt::white, 3), QPen(Qt::black, 1)}) {
        painter.setPen(pen);
        painter.drawLines(cross, 2);
    }
    const QPalette palette = QGuiApplication::palette();
    painter.setPen(palette.color(QPalette::Mid));
    painter.setBrush(palette.base());
    painter.drawRoundedRect(QRectF(10.5, 10.5, 21, 21), 5, 5);
    Pictures::icon(picture).paint(&painter, 12, 12, 18, 18);
    return pixmap;
}

QCursor paneCursor(const QString &picture)
{
    // With the same pixmap the window system keeps its pointer, however often it is set.
    const QString key = QStringLiteral("cursor:") + picture;
    QPixmap pixmap;
    if (!QPixmapCache::find(key, &pixmap)) {
        pixmap = draw(picture);
        QPixmapCache::insert(key, pixmap);
    }
    return QCursor(pixmap, Hot, Hot);
}
