/*
 * Renders the dialog's values off screen and keeps the finished image for later repaints. Calls
 * made under an EngineScope go to the widget's own engine, so whatever comes from the real shape
 * must be read before the scope begins. A repaint that finds another size or other values writes
 * them to the sample shape and draws again.
 */
#include "main/shapes/shapesample.h"

#include "engine/lights.h"
#include "engine/materials.h"
#include "engine/placement.h"
#include "engine/scene.h"
#include "engine/views.h"
#include "main/core/sceneobject.h"

#include <QPainter>

namespace
{

constexpr int Perspective = 3;
constexpr unsigned Antialiased = 0x20 | 0x200;
constexpr int Margin = 4;

// Must run under the scene's engine. The polygons come with the shape's placement applied; the
// inverse takes it out, so that the sample can place the mesh by itself.
PolygonMesh ownMesh(const EditedShape &shape)
{
    PolygonMesh mesh;
    Qmi_GetPrimitivePolygon(shape.model, shape.shape, -1, mesh);
    const glm::dmat4 back = glm::inverse(shapeMatrix(SceneObject::Shape(shape.model, shape.shape).placement()));
    for (Vec3 &vertex : mesh.vertices)
        vertex = transformed(back, vertex);
    return mesh;
}

/// Like the pictures of the toolbar: pale blue with outlines, and lit from the upper left.
void setLook()
{
    ColorRecord blue;
    blue.base = blue.dark = {0.70, 0.82, 0.94};
    const int colour = Qmi_CreateColor();
    Qmi_SetColor(colour, blue, {});
    Qmi_SetCurrentColor(colour);
    Qmi_SetOutlineFlag(true);
    LightRecord light;
    // Read first, so that only the direction of the light changes.
    Qmi_GetLight(0, light);
    light.elevation = 50;
    light.azimuth = -110;
    Qmi_SetLight(0, light, {});
}

} // namespace

ShapeSample::ShapeSample(const EditedShape &original, const ShapeValues &values) : m_values(values)
{
    setFixedWidth(156);
    setAccessibleName(tr("形状の見本"));
    const ShapeKind kind = original.kind();
    const bool isMesh = std::holds_alternative<PolyhedronParameter>(values.parameters);
    const PolygonMesh mesh = isMesh ? ownMesh(original) : PolygonMesh();

    const EngineScope scope(m_engine);
    Qmi_Initialize();
    Qmi_InitDrawEx(Perspective, nullptr, OffScreen | Antialiased, OpenGL);
    Qmi_SetGridMode(0);
    Qmi_SetBackColor(Perspective, palette().color(QPalette::Base));
    // Comes before the shape is created, so that the colour is already the current one.
    setLook();
    const int model = Qmi_CreateModel();
    Qmi_AddModel(0, model);
    const int shape = Qmi_CreateShape(model, kind);
    if (isMesh)
        Qmi_SetPolygonMesh(model, shape, mesh);
    m_shape.emplace(model, shape);
}

void ShapeSample::readMesh(const EditedShape &original)
{
    const PolygonMesh mesh = ownMesh(original);
    const EngineScope scope(m_engine);
    Qmi_SetPolygonMesh(m_shape->model, m_shape->shape, mesh);
    // An empty image has no size, so the next paint draws anew even where the values are the same.
    m_picture = {};
    update();
}

void ShapeSample::paintEvent(QPaintEvent *)
{
    const QRect area = rect().adjusted(Margin, Margin, -Margin, -Margin);
    // Device pixels, for a sharp picture: 156 less two margins is 148, which makes 296 at a ratio
    // of 2.
    const QSize pixels = area.size() * devicePixelRatioF();
    if (m_picture.size() != pixels || m_shape->values() != m_values) {
        const EngineScope scope(m_engine);
        // The order counts: the view can be fitted to the shape only once its values and the
        // screen size are set.
        m_shape->write(m_values);
        Qmi_SetScreenSize(Perspective, pixels.width(), pixels.height());
        Qmi_SetView2(CurrentView, 0, {.elevation = 25, .direction = -60, .fieldOfView = 20, .name = {}});
        Qmi_ViewWholePerspective(WholeScene, 0.94);
        Qmi_Draw(Perspective);
        m_picture = Qmi_GetRenderingImage(Perspective);
    }
    QPainter painter(this);
    paintSheet(painter, *this);
    painter.drawImage(area, m_picture);
}

void paintSheet(QPainter &painter, const QWidget &widget)
{
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(widget.palette().color(QPalette::Mid));
    painter.setBrush(widget.palette().base());
    painter.drawRoundedRect(QRectF(widget.rect()).adjusted(0.5, 0.5, -0.5, -0.5), 4, 4);
    // Outlines that the caller draws next must not be filled.
    painter.setBrush(Qt::NoBrush);
}
