// portraits PICTURE [SIZE] NAME...: shows the parts of that name as the tables describe them now, each from several
// sides in one row, and tells their triangles.

#include "engine/scene.h"
#include "engine/session.h"
#include "library/products.h"
#include "library/studio.h"

#include <QGuiApplication>
#include <QPainter>

using namespace Qt::StringLiterals;
using namespace workshop;

namespace
{
// Elevation and direction, in the order in which portrait takes them. Each pair adds a column to
// the sheet.
constexpr std::pair<double, double> Sides[] = {{16, -62}, {6, -90}, {6, 180}, {40, 120}};

size_t trianglesOf(const Assembly &assembly)
{
    size_t count = 0;
    // A face with n corners makes n - 2 triangles, so a quad adds 2 and a pentagon 3.
    for (const Piece &piece : assembly.pieces)
        for (const PolygonFace &face : piece.mesh.faces)
            count += face.corners.size() - 2;
    // A leaf has an assembly as its body, so leaves within leaves are counted too.
    for (const MovingLeaf &leaf : assembly.leaves)
        count += trianglesOf(leaf.body);
    return count;
}

QImage portrait(const Product &product, const QSize &size, double elevation, double direction)
{
    Qmi_Initialize();
    SceneFinishes finishes;
    return photographPart(product.build(0, finishes), false, elevation, direction, size);
}
} // namespace

int main(int argc, char **argv)
try {
    // Has to stand before the application object, which chooses its platform plugin when it is
    // constructed; offscreen needs no display.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    QStringList names = application.arguments().mid(2);
    // A first word that is no number, or is 0, stays in the list as a name and the width is 480,
    // which makes each picture 480 by 360. With 200 and two names, the sheet is 800 by 300.
    const int width = names.value(0).toInt() ? names.takeFirst().toInt() : 480;
    const QSize size(width, width * 3 / 4);
    const Engine engine;
    // Without names the height is 0, the image is null, saving it fails and the exit code is 1.
    QImage sheet(size.width() * int(std::size(Sides)), size.height() * int(names.size()), QImage::Format_RGB32);
    QPainter painter(&sheet);
    for (int row = 0; row < names.size(); ++row) {
        const Product &product = productNamed(names[row]);
        printf("%s: %zu triangles\n", qUtf8Printable(product.name), trianglesOf(product.assemble()));
        for (int side = 0; side < int(std::size(Sides)); ++side)
            painter.drawImage(side * size.width(), row * size.height(),
                              portrait(product, size, Sides[side].first, Sides[side].second));
    }
    return sheet.save(application.arguments().value(1)) ? 0 : 1;
} catch (const std::exception &fault) {
    fprintf(stderr, "%s\n", fault.what());
    return 1;
}
