#pragma once
// A row of a column at the window's side: the steps of the navigation panel, the kinds of the palette.

#include <QAbstractButton>

class SideButton : public QAbstractButton
{
    Q_OBJECT
public:
    enum Look {
        Entry, // picture and text; marked, it is the chosen one
        Head,  // of a group of entries; marked, the group holds the chosen one
        Step,  // an entry without a picture, below its head
    };
    SideButton(Look look, const QString &text, const QIcon &icon = {});

    /// The host decides what is marked: a click changes nothing by itself.
    void setMarked(bool on);
    bool isMarked() const { return m_marked; }
    /// Which way the arrow of a head points.
    void setOpen(bool open);

    QSize sizeHint() const override;

protected:
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    Look m_look;
    bool m_marked = false, m_open = false;
};

/// One pixel thick, in the colour of lines.
QWidget *dividingLine(Qt::Orientation orientation);
