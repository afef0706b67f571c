#pragma once
// One row of thumbnails, which turns over to the next row as a whole.

#include "controls/thumbnailgrid.h"

class SCL3DKV;

class PaletteRow : public ThumbnailGrid
{
    Q_OBJECT
public:
    PaletteRow();

    /// For the host's layout; its value is the number of the row.
    SCL3DKV *scrollBar() const { return m_bar; }
    /// Shown while there are no items.
    void setEmptyText(const QString &text) { m_emptyText = text; }

    int columns() const;
    int firstShown() const;
    /// Shows the row that holds the item. Like every call from code, it raises no `turned`.
    void showRowOf(int item);
    /// On the screen.
    QRect itemRect(int item) const;

signals:
    void turned();
    void itemPressed(int item, Qt::MouseButton button, Qt::KeyboardModifiers keys);
    void itemClicked(int item);
    void itemMenuAsked(int item, QPoint onScreen);
    void itemPointed(int item);

protected:
    void updateGeometries() override;
    bool viewportEvent(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;

private:
    void turnTo(int row);
    void point(int item);

    SCL3DKV *m_bar;
    QString m_emptyText;
    int m_anchor = 0; // the item that stays in sight when the number of columns changes
    int m_pointed = -1, m_pressed = -1, m_wheel = 0;
    QPoint m_pressedAt;
};
