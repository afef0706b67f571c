#pragma once
// Scene scripts (.rxs): the simple format in which wizards, plug-ins and the floor-plan program hand over parts.
//
//     RXScene scene;
//     scene.unit = 0;
//     RXPull letter;
//     letter.AddVertex(-1, -1, false); …
//     RXFrame part("A");
//     part.AddShape(letter);
//     scene.SetRoot(part);
//     scene.Save(path, false);
//
// Everything is a plain value: what is added is copied, and unnamed objects get a name.

#include "engine/data/surfacemesh.h"
#include "engine/shapes.h"

#include <map>
#include <optional>

/// Data of programs kept with an object, by number.
using ExtensionData = std::map<quint32, QByteArray>;

struct RXMaterial {
    using Bytes = std::array<quint8, 3>; // red, green, blue
    QString name;
    Bytes color1{204, 204, 204}; // base
    Bytes color2{128, 128, 128}; // dark part
    Bytes color3{128, 128, 128}; // highlight
    Bytes color4{0, 0, 0};       // emission
    quint8 level1 = 255;         // opacity
    quint8 level2 = 128;         // sharpness of the highlight
    ExtensionData blocks;
};

/// How a texture lies on a shape.
struct RXTextureParam {
    char mapping = 'P'; // P parallel, C cylinder, S sphere, B box, D the corners' own coordinates
    char axis = 'X';    // X, Y, Z
    char size = 'T';    // T repetitions, L lengths
    double width = 1, height = 1;
    char light = 'M';       // M lit, N not
    char mirror = 'N';      // N none, H, V, B both
    char transparent = 'N'; // Y: black is see-through
    double rotation = 0, across = 0, down = 0;
    ExtensionData blocks;
};
/// A texture on one face; it has neither an offset nor blocks.
struct RXPartialWrap : RXTextureParam {
    QString texture; // file name
    int face = 0;
};

struct RXPrimitiveShape {
    QString name;
    Placement placement;
    int color = -1, texture = -1;            // places in the scene's lists
    RXTextureParam wrap;                     // of the texture
    std::vector<RXPartialWrap> partialWraps; // in place of the texture
    int locks[3] = {7, 7, 7};                // handle switches: move, rotate, size
    ExtensionData blocks;
    ShapeParameters parameters; // lengths; a sweep's path lies in the part

    void AddPartialWrap(const RXPartialWrap &wrap) { partialWraps.push_back(wrap); }
};

/// An extrusion; its section fills the square from -1 to 1.
struct RXPull : RXPrimitiveShape {
    RXPull();
    void AddVertex(double x, double y, bool smooth);
    void SetShapeLetter(bool closed); // with both end faces
};

/// One key of a motion.
struct RXActionParam {
    double time = 1;
    Placement placement;
};
struct RXActionUnit {
    int type = 3, repetitions = 1;
    std::vector<RXActionParam> keys;
    QString sounds[4];
};
struct RXSensorUnit {
    QString name;
    Vec3 position{0, 0, 0}, size{1, 1, 1};
    int action = 0;
};

/// A part.
struct RXFrame {
    QString name;
    Placement placement;
    std::optional<RXActionUnit> action;
    std::vector<RXPrimitiveShape> shapes;
    std::vector<RXFrame> children;
    std::vector<quint16> lists[2]; // kept with the part, like tcdn and ptpl
    std::vector<double> gridLines[3];
    int locks[3] = {7, 7, 7};
    bool shown = true, layer = false;
    int workId = 0, workFlags = 0; // 0, 0: an ordinary part
    int tcdn = 0, ptpl = 0;
    ExtensionData blocks;
    int environmentMap = -1; // place of the reflected texture

    explicit RXFrame(const QString &name = {}) : name(name) {}
    void AddShape(const RXPrimitiveShape &shape) { shapes.push_back(shape); }
    void AddChild(const RXFrame &frame); // nothing when it is this frame
};

struct RXTexture {
    QString name;        // file name
    QByteArray picture;  // the file; empty: found by its name
    QByteArray material; // material data; empty: none
};
struct RXLight {
    QString name;
    bool on = true;
    int shadowMode = 0;
    QByteArray record; // 84 bytes, as in extension block 330
};
struct RXView {
    QString name;
    Vec3 eye{0, 0, 0}, direction{0, 1, 0};
    double angle = 60; // 0: parallel
    double bank = 0, distance = 10000;
};
struct RXBack {
    int type = 0; // 0 colour, 1 picture
    quint8 red = 0, green = 0, blue = 0;
    int fit = 0;
    QString name;
    QByteArray picture;
};
struct RXLead {
    struct Key {
        RXView view;
        double duration = 1;
    };
    QString name;
    int type = 0;
    std::vector<Key> keys;
};

struct RXScene {
    int unit = 2; // of all lengths: 0 mm, 1 cm, 2 m, 3 inch
    std::vector<RXMaterial> colors;
    std::vector<RXTexture> textures;
    std::optional<RXFrame> root;
    std::vector<RXFrame> parts; // further ones beside the root
    std::vector<RXLight> lights;
    double viewWidth = 0, viewHeight = 0; // of parallel views; 0 none
    std::vector<RXView> views;
    std::vector<RXBack> backs;
    std::vector<RXLead> leads;
    std::vector<RXSensorUnit> sensors;
    std::vector<double> gridLines[3];
    double gridInterval = -1, thicknesses[3] = {-1, -1, -1};
    int environmentMap = -1;
    bool errorLog = false; // a failed save leaves "ScriptErr.log" in the current folder

    void SetRoot(RXFrame frame);
    void AddPart(RXFrame frame);
    // These give the place of the new entry.
    int AddColor(RXMaterial color);
    int AddTexture(RXTexture texture);
    int AddLight(RXLight light);
    int AddView(RXView view);
    int AddBack(RXBack back);
    int AddLead(RXLead lead);
    int AddSensor(RXSensorUnit sensor);

    /// The script, or nothing and the fault, told from its place outwards.
    std::optional<QByteArray> Write(bool binary, QString *fault = nullptr) const;
    /// Replaces the file; it stays as it was when the scene cannot be written.
    bool Save(const QString &path, bool binary) const;
};

/// Whether the bytes begin like a scene script of either form.
bool isScript(const QByteArray &bytes);
/// Reads both forms. Nothing, and the fault with its place, when the script is not sound.
std::optional<RXScene> readScript(const QByteArray &bytes, QString *fault = nullptr);
