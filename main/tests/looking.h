#pragma once
// The program with one box that fills its panes, and an empty history.

#include "main/core/camera.h"
#include "main/tests/designer.h"

#include <QAbstractButton>

class Looking : public Designer
{
protected:
    void SetUp() override
    {
        Designer::SetUp();
        box = addBox({0, 0, 0}, {4000, 4000, 3000});
        choose("AllViewMenu(0)");
        g_UndoInfo.Clear();
        Qmi_GetCurrentBoundary(bounds);
        middle = (bounds.min + bounds.max) / 2.0;
    }
    void turnWheel(int in, QPoint at, int notches)
    {
        QWheelEvent event(at, pane(in)->mapToGlobal(at), {}, {0, 120 * notches}, {}, {}, Qt::NoScrollPhase, false);
        QApplication::sendEvent(pane(in), &event);
    }
    static double pixelsOff(int pane, const Vec3 &point, QPoint wanted)
    {
        return QLineF(pixel(pane, point), wanted).length();
    }
    static QAbstractButton *button(QWidget &dialog, const QString &text)
    {
        const auto buttons = dialog.findChildren<QAbstractButton *>();
        return buttons.value(std::ranges::find(buttons, text, &QAbstractButton::text) - buttons.begin());
    }
    static void press(QWidget &dialog, const QString &text) { button(dialog, text)->click(); }

    int box = -1;
    Box3 bounds;
    Vec3 middle;
};
