// build-stairs DESCRIPTION DESIGN: builds described stairs and writes them as a design, or as a scene script
// when the name ends in ".rxs".

#include "engine/files.h"
#include "engine/materials.h"
#include "engine/script/scenescript.h"
#include "engine/session.h"
#include "platform/commandline.h"
#include "platform/filecontent.h"
#include "stairs/description.h"
#include "stairs/qbustair.h"

#include <QFileInfo>
#include <QGuiApplication>
#include <QTextStream>

using namespace Qt::StringLiterals;

namespace
{
// Colour parts run from 0 to 1 and are rounded to bytes, so 0.5 becomes 127.5 and then 128. A part
// above 1 would not fit into a byte.
RXMaterial scriptColour(int colour)
{
    ColorRecord record;
    RXMaterial material;
    Qmi_GetColor(colour, record, material.name);
    const auto bytes = [](const Color3 &c) {
        return RXMaterial::Bytes{quint8(qRound(c.r * 255)), quint8(qRound(c.g * 255)), quint8(qRound(c.b * 255))};
    };
    material.color1 = bytes(record.base);
    material.color2 = bytes(record.dark);
    material.color3 = bytes(record.specular);
    return material;
}

// The script receives the picture's content, not its path, so it doesn't depend on where the
// picture file lies.
RXTexture scriptTexture(int texture)
{
    QString path;
    Qmi_GetTextureFilename(texture, path);
    return {Qmi_GetTextureName(texture), contentOf(path), {}};
}

// Copies the shapes of one part into a single frame, which becomes the root of a new scene, and
// returns whether the scene could be written.
bool saveAsScript(int part, const QString &path)
{
    RXScene scene;
    scene.unit = 0;
    RXFrame frame(Qmi_GetPartsName(part));
    Qmi_GetPartsOffset(part, frame.placement);
    // Both maps lead from a number in the engine to the one the scene hands out on adding. Ten
    // shapes in colour 7 therefore add that colour once and share its place.
    std::map<int, int> colours, pictures; // their places in the script

    const int model = Qmi_GetPartsModelIndex(part);
    for (int i = 0; i < Qmi_GetShapeNum(model); ++i) {
        RXPrimitiveShape shape;
        shape.name = Qmi_GetShapeName(model, i);
        PolygonMesh mesh;
        Qmi_GetPrimitivePolygon(model, i, -1, mesh);
        // The mesh's own coordinates are dropped; how the picture lies on the shape is told by the
        // wrap set further down.
        mesh.textureCoordinates.clear();
        shape.parameters = PolyhedronParameter{{}, std::make_shared<engine::SurfaceMesh>(engine::surfaceMesh(mesh))};
        Qmi_GetShapeExtendBlockData(model, i, ShapeInfoBlock, shape.blocks[ShapeInfoBlock]);
        // A negative number means that the shape has no colour, and the script shape then keeps
        // its default. Textures work the same way.
        if (const int colour = Qmi_GetShapeColor(model, i); colour >= 0) {
            if (!colours.contains(colour))
                colours[colour] = scene.AddColor(scriptColour(colour));
            shape.color = colours[colour];
        }
        if (const int texture = Qmi_GetShapeTexture(model, i); texture >= 0) {
            // Pictures are shared by image, not by texture. Two textures with the same image add
            // it once, under the name of the first one met, while each shape still takes size and
            // rotation from its own texture.
            const int picture = Qmi_GetImageIndex(texture);
            if (!pictures.contains(picture))
                pictures[picture] = scene.AddTexture(scriptTexture(texture));
            shape.texture = pictures[picture];
            TextureMapping mapping;
            Qmi_GetTextureInfo(texture, mapping);
            shape.wrap = {.mapping = 'B',
                          .axis = 'Z',
                          .size = 'L',
                          .width = mapping.a,
                          .height = mapping.b,
                          .rotation = mapping.rotation,
                          .blocks = {}};
        }
        frame.AddShape(shape);
    }
    scene.SetRoot(frame);
    return scene.Save(path, false);
}

// Returns the exit code so that main can report and leave in one statement: 2 for a wrong call, 1
// for other failures.
int fail(const QString &message, int code = 1)
{
    QTextStream(stderr) << message << Qt::endl;
    return code;
}
} // namespace

int main(int argc, char **argv)
{
    const ProgramUsage usage{u"階段の定義.ini 出力ファイル(.q3d または .rxs)"_s, u"定義のとおりに階段を作ります。"_s};
    answerCommandLine(argc, argv, usage);
    // Qt chooses its platform while the application object is constructed, so this must come
    // before it. It lets the tool run without a display.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    // The program's own name counts as the first of the three.
    if (arguments.size() != 3)
        return fail(u"使い方: build-stairs "_s + usage.arguments, 2);
    const QFileInfo source(arguments[1]);
    const QString &target = arguments[2];
    if (!source.isFile() || !source.isReadable())
        return fail(u"ファイルを開けません: "_s + arguments[1]);

    Engine engine;
    Qmi_Initialize();
    PlanStore plan;
    QString fault;
    // The description's folder is passed along with its content. Without an id nothing can be
    // built, and the fault text says why.
    const std::optional<int> id = addDescribedStairs(IniFile(source.filePath()), source.path(), plan, fault);
    if (!id)
        return fail(arguments[1] + u": "_s + fault);
    Qbi_BuildUpStairs(plan, *id);
    // Building reports nothing back here; whether it worked shows in the parts that now exist
    // under part 0.
    if (Qmi_GetChildPartsNum(0) == 0)
        return fail(u"この種類・寸法・段数では階段を作れません。"_s);

    // The ending is compared without regard to case, so "A.RXS" is a script too. A script holds
    // the first part under part 0, while the other format is saved from part 0 itself.
    const bool saved = target.endsWith(u".rxs", Qt::CaseInsensitive)
                           ? saveAsScript(Qmi_GetChildPartsIndex(0, 0), target)
                           : Qmi_SaveFile(0, target, {}) >= 0;
    return saved ? 0 : fail(u"ファイルを保存できません: "_s + target);
}
