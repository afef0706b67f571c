#pragma once
// The small picture in a shape's dialog. It follows every change at once, while the scene waits for "プレビュー" or
// OK; therefore it is drawn by an engine of its own that holds this one shape.

#include "engine/session.h"
#include "main/shapes/shapevalues.h"

#include <QWidget>
#include <optional>

class ShapeSample : public QWidget
{
public:
    /// The values must live as long as the picture; call `update` after they have changed.
    ShapeSample(const EditedShape &original, const ShapeValues &values);
    /// After the shape got another one.
    void readMesh(const EditedShape &original);

protected:
    void paintEvent(QPaintEvent *) override;

private:
    const ShapeValues &m_values;
    Engine m_engine;
    std::optional<EditedShape> m_shape;
    QImage m_picture;
};

/// The white field with round corners on which the drawings of the shape dialogs stand.
void paintSheet(QPainter &painter, const QWidget &widget);
