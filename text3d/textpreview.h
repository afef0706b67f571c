#pragma once
// The text as it will be: the very polygons that are extruded, with their thickness and colour, seen a little from
// above and from the right. Its size stands below it.

#include "text3d/contours.h"

#include <QWidget>

class TextPreview : public QWidget
{
public:
    void setText(const TextSettings &settings);
    QSize sizeHint() const override { return {520, 190}; }
    QSize minimumSizeHint() const override { return {300, 120}; }

protected:
    void paintEvent(QPaintEvent *) override;

private:
    void paintLetters(QPainter &painter, const QRectF &room) const;

    TextSettings m_settings;
    std::vector<ContourRecord> m_contours;
    QRectF m_box;
    QString m_remark;
};
