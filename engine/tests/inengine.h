/*
 * Gives each test an engine and a temporary folder of its own, and a matcher that compares points
 * within a tolerance. The helpers return indices and paths that go straight into further calls.
 * addBox needs a part that has a model, as addPart makes it.
 */
#pragma once
// Tests that work on an engine through its public functions.

#include "engine/files.h"
#include "engine/materials.h"
#include "engine/motion.h"
#include "engine/session.h"
#include "engine/shapes.h"
#include "platform/filecontent.h"

#include <QFile>
#include <QTemporaryDir>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

MATCHER_P2(IsWithin, tolerance, wanted, testing::PrintToString(std::tuple(wanted.x, wanted.y, wanted.z)))
{
    *result_listener << "which is " << testing::PrintToString(std::tuple(arg.x, arg.y, arg.z));
    return glm::distance(arg, wanted) <= tolerance;
}
inline auto isAt(const Vec3 &wanted, double tolerance = 1e-6) { return IsWithin(tolerance, wanted); }

class InEngine : public testing::Test
{
protected:
    Engine engine;
    QTemporaryDir folder;

    static int addPart(int parent = 0, const Placement &placement = {})
    {
        const int part = Qmi_CreateChildParts(parent);
        Qmi_SetPartsOffset(part, placement);
        Qmi_AddModel(part, Qmi_CreateModel());
        return part;
    }
    static int modelOf(int part) { return Qmi_GetPartsModelIndex(part); }
    /// A box between two corners.
    static int addBox(int part, const Vec3 &from, const Vec3 &to, const QString &name = {})
    {
        const int shape = Qmi_CreateShape(modelOf(part), ShapeKind::Box);
        // The offset is the middle of the base, not of the box: corners (0, 0, 0) and (100, 200,
        // 300) give the place (50, 100, 0) and the size (100, 200, 300).
        Qmi_SetShapeOffset(modelOf(part), shape,
                           {{(from.x + to.x) / 2, (from.y + to.y) / 2, from.z}, {0, 0, 0}, to - from});
        if (!name.isEmpty())
            Qmi_SetShapeName(modelOf(part), shape, name);
        return shape;
    }
    QString pictureFile(const QString &name, const QColor &color, const QSize &size = {8, 4}) const
    {
        // The picture format follows from the suffix of the name, so the name needs one.
        QImage image(size, QImage::Format_RGB888);
        image.fill(color);
        image.save(folder.filePath(name));
        return folder.filePath(name);
    }
    QString write(const QString &name, const QByteArray &content) const
    {
        // Closed by its destructor on return, so the caller finds the whole content on disk.
        QFile file(folder.filePath(name));
        file.open(QIODevice::WriteOnly);
        file.write(content);
        return file.fileName();
    }
};
