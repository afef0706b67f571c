#include "main/core/toolwindowplace.h"

#include "platform/usersettings.h"

#include <QScreen>
#include <QWidget>
#include <numeric>

using namespace Qt::StringLiterals;

QPoint placeOnScreen(QSize size, const QRect &mainWindow, QPoint offset, const QRect &screen)
{
    const QPoint place = mainWindow.bottomRight() + offset - QRect({}, size).bottomRight();
    // The upper left corner counts more: a window that is too large can still be moved by its title.
    return {qMax(screen.left(), qMin(place.x(), screen.right() + 1 - size.width())),
            qMax(screen.top(), qMin(place.y(), screen.bottom() + 1 - size.height()))};
}

void restorePlace(QWidget &toolWindow, const QWidget &mainWindow)
{
    // At first clear of the status bar, the title of its own frame counted.
    const QPoint offset(storedNumber("Environment", toolWindow.objectName() + u'X').value_or(-48),
                        storedNumber("Environment", toolWindow.objectName() + u'Y').value_or(-64));
    toolWindow.move(
        placeOnScreen(toolWindow.size(), mainWindow.frameGeometry(), offset, mainWindow.screen()->availableGeometry()));
}

void keepPlace(const QWidget &toolWindow, const QWidget &mainWindow)
{
    const SettingsTogether together;
    // Not by its frame, whose size is unknown when it is placed: the window would wander by the height of its title.
    const QPoint offset =
        QRect(toolWindow.pos(), toolWindow.size()).bottomRight() - mainWindow.frameGeometry().bottomRight();
    setSetting("Environment", toolWindow.objectName() + u'X', offset.x());
    setSetting("Environment", toolWindow.objectName() + u'Y', offset.y());
}

QPoint leastCovering(const QRect &window, const QRegion &objects, const QRect &room)
{
    constexpr int titleAndStatusBar = 60;
    const int right = std::max(room.left(), room.right() - window.width());
    const int bottom = std::max(room.top(), room.bottom() - window.height() - titleAndStatusBar);
    const QPoint places[] = {
        window.topLeft(), {right, bottom}, {right, room.top()}, {room.left(), bottom}, room.topLeft()};
    return *std::ranges::min_element(places, {}, [&](QPoint place) {
        const QRegion covered = objects & QRect(place, window.size());
        return std::accumulate(covered.begin(), covered.end(), 0,
                               [](int sum, const QRect &part) { return sum + part.width() * part.height(); });
    });
}
