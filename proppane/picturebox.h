#pragma once
#include <QImage>
#include <QPixmap>
#include <QWidget>

namespace proppane
{

/// A picture in the middle of the widget, as large as fits.
class PictureBox : public QWidget
{
public:
    enum Scaling { Fit, ShrinkOnly };

    /// It is stretched to the proportions, unless they are empty.
    void setPicture(const QImage &picture, Scaling scaling = Fit, QSizeF proportions = {});

protected:
    void paintEvent(QPaintEvent *) override;

private:
    QImage m_picture;
    Scaling m_scaling = Fit;
    QSizeF m_proportions;
    QPixmap m_scaled;
};

} // namespace proppane
