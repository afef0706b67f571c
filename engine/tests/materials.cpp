/*
 * Checks colours and textures on the shapes of a scene: how texture coordinates are computed and
 * kept, what undo, backup and saved files bring back, and how styles from ini files dress whole
 * parts. The fixture offers one part with a box of 2000 by 100 by 1000, and most tests give it a
 * texture and then read the coordinates of a face through tiles. Setting a texture, changing its
 * mapping and computing coordinates are separate calls, and several tests depend on their order.
 * The style tests first write pictures and ini files into one folder, then apply them by name.
 */
#include "engine/core/state.h"
#include "engine/materialblock.h"
#include "engine/pictures.h"
#include "engine/tests/inengine.h"
#include "engine/undocommand.h"
#include "engine/walls.h"

#include <QFileInfo>
#include <random>
#include <span>

using namespace engine;

namespace
{
class Materials : public InEngine
{
protected:
    // Initialised in order of declaration, each from the ones before it, so the three must not be
    // reordered.
    const int part = addPart(), model = modelOf(part), box = addBox(part, {0, 0, 0}, {2000, 100, 1000}, u"壁"_s);
    static constexpr int Front = 2;

    int texture(const TextureMapping &mapping = {}, const QString &name = u"wood.png"_s)
    {
        // The colour comes from the name, so calls with the same name make separate textures of
        // one and the same picture.
        const int index = Qmi_CreateTexture(pictureFile(name, QColor(qHash(name))));
        Qmi_SetTextureInfo(index, mapping);
        return index;
    }
    /// How many tiles lie across and up a face.
    static Vec3 tiles(int model, int shape, int face = Front)
    {
        PolygonMesh mesh;
        Qmi_GetPrimitivePolygon(model, shape, face, mesh);
        // Starts at zero, so the result counts tiles only where the coordinates begin at zero;
        // elsewhere it is just the far end of the face.
        Vec3 most(0);
        for (const Vec2 &corner : mesh.textureCoordinates)
            most = glm::max(most, Vec3(corner.x, corner.y, 0));
        return most;
    }
};

TEST_F(Materials, ADeletedColourGivesWayToTheDefaultOneAndComesBack)
{
    const int red = Qmi_CreateColor(), blue = Qmi_CreateColor();
    Qmi_SetColor(blue, {}, u"青"_s);
    Qmi_SetCurrentColor(red);
    const int child = addPart(part), second = addBox(child, {0, 0, 0}, {1, 1, 1});
    EXPECT_EQ(Qmi_GetShapeColor(modelOf(child), second), red);
    Qmi_SetPartsColor(part, red);
    // Counts the shapes of child parts too: box and second make two.
    EXPECT_EQ(Qmi_GetColorUsedNumEx(red, 1), 2);
    EXPECT_LT(Qmi_SetShapeColor(model, box, -1), 0);
    EXPECT_LT(Qmi_DelColor(0), 0);

    Qmi_BeginRecord(33, {});
    Qmi_DelColor(red);
    EXPECT_EQ(Qmi_GetShapeColor(model, box), 0);
    QString name;
    // Red is deleted, yet its index still serves as the place from which the next colour is
    // sought.
    EXPECT_EQ(Qmi_GetNextColorIndex(red, name), blue);
    EXPECT_EQ(name, u"青"_s);
    EXPECT_EQ(Qmi_GetNextColorIndex(blue, name), -1);
    Qmi_Undo(1);
    EXPECT_EQ(Qmi_GetShapeColor(model, box), red);

    Qmi_BeginRecord(33, {});
    const int green = Qmi_CreateColor();
    Qmi_EndRecord();
    // Green is current when undo takes back its creation, so new shapes must fall back to the
    // default colour 0 and not get a missing index.
    Qmi_SetCurrentColor(green);
    Qmi_Undo(1);
    EXPECT_EQ(Qmi_GetShapeColor(model, addBox(part, {0, 0, 0}, {1, 1, 1})), 0);
}

TEST_F(Materials, TilesHaveTheirRealSizeInsideAResizedPart)
{
    // The part doubles x, so the box is 2 * 2000 = 4000 wide and takes 4000 / 500 = 8 tiles
    // across; upwards it stays at 1000 / 250 = 4. Shape, face, part and reloaded file must all
    // agree on this.
    Qmi_SetPartsOffset(part, {.scale = {2, 1, 1}});
    const int tile = texture({.method = BoxMethod + ByRealSize, .a = 500, .b = 250});
    const auto expectReal = [&](const char *how) {
        EXPECT_NEAR(tiles(model, box).x, 8, 1e-6) << how;
        EXPECT_NEAR(tiles(model, box).y, 4, 1e-6) << how;
    };
    Qmi_SetShapeTexture(model, box, tile);
    Qmi_CalcShapeTexture(model, box);
    expectReal("shape");
    const QString file = folder.filePath(u"a.q3d"_s);
    // Saved before the face gets a texture of its own, so the loaded box shows what the shape's
    // texture gives.
    ASSERT_EQ(Qmi_SaveFile(0, file, {}), 0);
    Qmi_SetPrimitiveTexture(model, box, Front, tile);
    Qmi_CalcPrimitiveTexture(model, box, Front);
    expectReal("face");
    Qmi_RemovePrimitiveTexture(model, box, Front);
    Qmi_CalcPartsTexture(part);
    expectReal("part");
    ASSERT_EQ(Qmi_LoadFile(-1, file), 0);
    EXPECT_NEAR(tiles(modelOf(Qmi_GetChildPartsIndex(0, 0)), 0).x, 8, 1e-6) << "file";
}

TEST_F(Materials, AMappingCountsFromTheNextComputationAndFollowsTheSize)
{
    const int wood = texture({.method = 7, .a = 500, .b = 250});
    Qmi_SetShapeTexture(model, box, wood);
    EXPECT_THAT(tiles(model, box), isAt({4, 4, 0}));
    Qmi_SetTextureInfo(wood, {.method = 7, .a = 1000, .b = 1000});
    EXPECT_THAT(tiles(model, box), isAt({4, 4, 0}));
    Qmi_CalcShapeTexture(model, box);
    // The box grows only after the computation, and the coordinates follow without another call:
    // 3000 / 1000 = 3 across and 1000 / 1000 = 1 up.
    Qmi_SetShapeOffset(model, box, {.scale = {3000, 100, 1000}});
    EXPECT_THAT(tiles(model, box), isAt({3, 1, 0}));

    // The factors apply to the number of tiles: 3 * 0.5 = 1.5 across and 1 * 2 = 2 up. The
    // texture's own sizes therefore change the other way, to 1000 / 0.5 = 2000 and 1000 / 2 = 500.
    Qmi_ResizeShapeTexture(model, box, 0.5, 2);
    Vec2 tile;
    ReadTexture(wood, tile);
    EXPECT_EQ(tile, (Vec2{2000, 500}));
    EXPECT_THAT(tiles(model, box), isAt({1.5, 2, 0}));
    EXPECT_LT(Qmi_SetTextureInfo(wood, {.method = 8}), 0);

    // With the default method a and b are numbers of tiles, not sizes. A face's own texture hides
    // the shape's on that face alone, and 6 is refused because a box has faces 0 to 5.
    Qmi_SetPrimitiveTexture(model, box, Front, texture({.a = 7, .b = 5}));
    EXPECT_THAT(tiles(model, box), isAt({7, 5, 0}));
    EXPECT_THAT(tiles(model, box, Front + 1), isAt({1.5, 2, 0}));
    EXPECT_LT(Qmi_SetPrimitiveTexture(model, box, 6, wood), 0);
}

TEST_F(Materials, TilesRunUpEverySlopeOfARoofInTheirSize)
{
    const Vec3 size(8000, 6000, 1500);
    constexpr double rim = 150; // of the eaves
    // The slope is given by its outward direction. Lengths on it become ground distances through
    // run / length: a run of 3000 and a rise of 1500 - 150 = 1350 give a length of about 3290, so
    // 1000 up the slope is about 912 on the ground. A ray straight down at that point reads the
    // coordinates there.
    const auto placeAt = [&](const Vec3 &slope, double right,
                             double up) { // mm on the slope from the middle of its eaves
        const Vec3 inwards(-slope.x, -slope.y, 0), eaves = -inwards * size / 2.0, across(-slope.y, slope.x, 0);
        const double run = glm::dot(glm::abs(inwards), size) / 2, length = std::hypot(run, size.z - rim);
        const Vec3 point = eaves + across * right + inwards * (run / length * up);
        return Qmi_Select(0, {{point.x, point.y, 9000}, {0, 0, -1}}).at(0).texture;
    };
    const struct {
        RoofParameter roof;
        std::vector<Vec3> slopes;
    } cases[] = {{{.type = 0, .ridgeX = 0}, {{0, -1, 0}, {1, 0, 0}, {0, 1, 0}, {-1, 0, 0}}},
                 {{.type = 1, .thickness = 0.1}, {{0, -1, 0}, {0, 1, 0}}},
                 {{.type = 1, .ridgeX = 0, .thickness = 0.1, .direction = true}, {{1, 0, 0}, {-1, 0, 0}}}};
    // Leaves the roof as the only shape of the model, so the first hit of the ray belongs to it.
    Qmi_DeleteShape(model, box);
    const int roof = Qmi_CreateShape(model, ShapeKind::Roof), tile = texture({.method = 7, .a = 400, .b = 250});
    Qmi_SetShapeOffset(model, roof, {.scale = size});
    Qmi_SetShapeTexture(model, roof, tile);
    Qmi_CalcShapeTexture(model, roof);
    for (const auto &[parameters, slopes] : cases) {
        // Changes the form after the texture was computed, so the coordinates have to follow the
        // new slopes by themselves.
        Qmi_SetRoofParameter(model, roof, parameters);
        for (const Vec3 &slope : slopes) {
            SCOPED_TRACE(testing::PrintToString(std::pair(slope.x, slope.y)));
            const Vec2 low = placeAt(slope, 0, 1000), high = placeAt(slope, 0, 2000), right = placeAt(slope, 200, 1000);
            // From the eaves 1000 / 250 = 4 and 2000 / 250 = 8 tiles up, and 200 / 400 = 0.5 to
            // the right. Sideways only differences are compared, so where the tiles begin there is
            // left open.
            EXPECT_NEAR(low.y, 4, 1e-3);
            EXPECT_NEAR(high.y, 8, 1e-3);
            EXPECT_NEAR(high.x, low.x, 1e-3);
            EXPECT_NEAR(right.x - low.x, 0.5, 1e-3);
        }
    }
}

TEST_F(Materials, APictureIsSpreadOverAWholePart)
{
    // Side by side the two boxes make the part 4000 wide, so the first ends at 2000 / 4000 = 0.5
    // of the picture and the second at 1.
    const int child = addPart(part, {.position = {2000, 0, 0}}), beside = addBox(child, {0, 0, 0}, {2000, 100, 1000});
    Qmi_SetPartsTexture(part, texture());
    Qmi_CalcPartsTexture(part);
    EXPECT_THAT(tiles(model, box), isAt({0.5, 1, 0}));
    EXPECT_THAT(tiles(modelOf(child), beside), isAt({1, 1, 0}));
}

TEST_F(Materials, HeldCoordinatesOutliveAnotherPictureButNotOtherCorners)
{
    const int mesh = Qmi_CreateShape(model, ShapeKind::Polyhedron);
    Qmi_SetPolygonMesh(model, mesh,
                       {{{0, 0, 0}, {10, 0, 0}, {0, 10, 0}}, {{{0, 1, 2}, {}, 0}}, {{0, 0}, {9, 0}, {0, 8}}});
    EXPECT_TRUE(Qmi_ChkShapeHoldTCoord(model, mesh));
    // Setting a picture ends the hold but the mesh's own 9 by 8 can still be held again, and then
    // the computation leaves them alone. The second picture below gets no new hold, so there the
    // computation spreads it once over the face.
    Qmi_SetShapeTexture(model, mesh, texture());
    EXPECT_FALSE(Qmi_ChkShapeHoldTCoord(model, mesh));
    Qmi_SetShapeHoldTCoord(model, mesh);
    Qmi_CalcShapeTexture(model, mesh);
    EXPECT_THAT(tiles(model, mesh, 0), isAt({9, 8, 0}));
    Qmi_SetShapeTexture(model, mesh, texture());
    Qmi_CalcShapeTexture(model, mesh);
    EXPECT_THAT(tiles(model, mesh, 0), isAt({1, 1, 0}));

    const int pole = Qmi_CreateShape(model, ShapeKind::Pole);
    Qmi_SetShapeTexture(model, pole, texture());
    Qmi_SetShapeHoldTCoord(model, pole);
    // A narrower top keeps the number of corners and with it the hold. Five corners drop it for
    // good: going back to the default form does not restore it.
    Qmi_SetPoleParameter(model, pole, {.topRatio = 0.5});
    EXPECT_TRUE(Qmi_ChkShapeHoldTCoord(model, pole));
    Qmi_SetPoleParameter(model, pole, {.corners = 5});
    Qmi_SetPoleParameter(model, pole, {});
    EXPECT_FALSE(Qmi_ChkShapeHoldTCoord(model, pole));
}

TEST_F(Materials, ABackupBringsDeletedTexturesBackUnderTheirIndices)
{
    const int wood = texture({.a = 3}), tile = texture({}, u"tile.png"_s);
    Qmi_SetShapeTexture(model, box, wood);
    Qmi_SetPrimitiveTexture(model, box, 0, tile);
    // Tries the backup of a shape, then that of a part, on the same box. The second pass starts
    // from what the first restored, and each backup can be restored only once.
    for (const bool whole : {false, true}) {
        whole ? Qmi_BackupParts(part) : Qmi_BackupShape(model, box);
        Qmi_SetTextureInfo(wood, {.a = 9});
        Qmi_DeleteTexture(tile);
        Qmi_SetShapeTexture(model, box, texture());
        texture(); // frees what nothing needs
        Qmi_SetShapeColor(model, box, Qmi_CreateColor());
        EXPECT_EQ(whole ? Qmi_RestoreParts(true) : Qmi_RestoreShape(true), 0);

        TextureMapping mapping;
        Qmi_GetTextureInfo(wood, mapping);
        EXPECT_EQ(mapping.a, 3);
        EXPECT_EQ(Qmi_GetTexture(model, box, -1), wood);
        EXPECT_EQ(Qmi_GetTexture(model, box, 0), tile);
        EXPECT_EQ(Qmi_GetShapeColor(model, box), 0);
        EXPECT_LT(whole ? Qmi_RestoreParts(true) : Qmi_RestoreShape(true), 0);
    }
}

TEST_F(Materials, APictureOfALoadedSceneIsWrittenOutUnderItsDigest)
{
    const int first = texture({}, u"光沢_縦01.bmp"_s), second = texture({}, u"光沢_縦01.bmp"_s);
    EXPECT_EQ(Qmi_GetImageIndex(first), Qmi_GetImageIndex(second));
    EXPECT_NE(Qmi_GetImageIndex(first), Qmi_GetImageIndex(texture()));
    Qmi_SetShapeTexture(model, box, first);
    Qmi_SaveFile(0, folder.filePath(u"a.q3d"_s), {});
    Qmi_LoadFile(-1, folder.filePath(u"a.q3d"_s));

    QString path;
    ASSERT_EQ(Qmi_GetTextureFilename(Qmi_GetShapeTexture(modelOf(1), 0), path), 0);
    EXPECT_THAT(QFileInfo(path).fileName().toStdString(), testing::MatchesRegex("光沢_縦01_[0-9a-f]{32}\\.bmp"));
    EXPECT_EQ(contentOf(path), contentOf(folder.filePath(u"光沢_縦01.bmp"_s)));
    // The name has an underscore and digits of its own, so only the digest at the end may be taken
    // off.
    EXPECT_EQ(Qmi_GetTextureName(Qmi_CreateTexture(path)), u"光沢_縦01.bmp"_s);
}

TEST_F(Materials, ALargePhotographIsKeptLightAndADrawingAsItIs)
{
    constexpr int Side = LongestTextureSide;
    QImage photo(Side, Side, QImage::Format_RGB32), drawing(Side, Side, QImage::Format_RGB32);
    std::mt19937 random(1);
    // Sixteen random levels each in red and green make 8 bits of noise per pixel, which lossless
    // packing cannot get much below one byte. The fixed seed repeats the same picture, and one
    // span covers it because rows of 32-bit pixels have no padding.
    for (QRgb &pixel : std::span(reinterpret_cast<QRgb *>(photo.bits()), Side * Side))
        pixel = qRgb(100 + int(random() % 16), 120 + int(random() % 16), 90);
    drawing.fill(Qt::red);
    photo.save(folder.filePath(u"photo.bmp"_s));
    drawing.save(folder.filePath(u"drawing.bmp"_s));
    const QString made = folder.filePath(u"photo.qtb"_s), design = folder.filePath(u"a.q3d"_s);
    ASSERT_EQ(QXTEXFORGE_CreateTexture(folder.filePath(u"photo.bmp"_s), made), 0);

    Qmi_SetShapeTexture(model, box, Qmi_CreateTexture(made));
    Qmi_SetPrimitiveTexture(model, box, Front, Qmi_CreateTexture(folder.filePath(u"drawing.bmp"_s)));
    QString path;
    EXPECT_EQ(Qmi_GetTextureFilename(Qmi_GetShapeTexture(model, box), path), 0);
    EXPECT_EQ(path, made);
    Qmi_SaveFile(0, design, {});
    EXPECT_LT(QFileInfo(design).size(), 2'000'000);
    Qmi_LoadFile(-1, design);

    const int loaded = Qmi_GetShapeTexture(modelOf(1), 0);
    Qmi_GetTextureFilename(Qmi_GetPrimitiveTexture(modelOf(1), 0, Front), path);
    // The drawing must return pixel for pixel; for the photograph only its block and the size of
    // the unpacked file are compared.
    EXPECT_EQ(readPicture(path), readPicture(folder.filePath(u"drawing.bmp"_s)));
    ASSERT_EQ(Qmi_GetTextureFilename(loaded, path), 0);
    EXPECT_TRUE(OpenQTB(path));
    const QString copy = write(u"copy.bmp"_s, asBitmapFile(contentOf(path))); // as the library has them
    EXPECT_EQ(QFileInfo(copy).size(), QFileInfo(made).size());
    EXPECT_TRUE(OpenQTB(copy));
    EXPECT_EQ(Qmi_GetImageIndex(Qmi_CreateTexture(path)), Qmi_GetImageIndex(loaded));
}

TEST_F(Materials, ADesignKeepsPicturesThatEveryMachineReads)
{
    for (const QString &format : {u"webp"_s, u"tif"_s, u"heic"_s}) {
        // A relative path, so the test has to run in the directory that contains formats.
        const QString phone = u"formats/tests/phone/turned."_s + format;
        ASSERT_GE(Qmi_CreateTexture(phone), 0);
        ASSERT_EQ(Qmi_SetBackImage(phone), 0);
        EXPECT_EQ(Qmi_GetBackImageSize(), QSize(48, 64));
        const SceneData &design = scene();
        // FF D8 begins a JPEG file and 89 with the letters PNG a PNG file; the scene must hold one
        // of these in place of the format it was given. The highest texture index is that of the
        // texture just created.
        for (const Ref<Picture> &kept :
             {design.document->backPicture, design.textures.get(Qmi_GetMaxTextureNum() - 1)->picture})
            EXPECT_TRUE(kept->file.startsWith("\xff\xd8") || kept->file.startsWith("\x89PNG"));
    }
}

TEST_F(Materials, MaterialFilesGiveTexturesTheirValuesAndTakeThemBack)
{
    const QString plain = pictureFile(u"plain.bmp"_s, Qt::red), made = folder.filePath(u"made.qtb"_s);
    QXTEXFORGE_CreateTexture(plain, made);
    const int first = Qmi_CreateTexture(made);
    const TextureMapping wanted{.method = 4, .direction = 2, .a = 900, .b = 300, .reverse = 1, .rotation = 90};
    Qmi_SetTextureInfo(first, wanted);
    Qmi_SetTextureTransRefInfo(first, {2, 1, 1.5, 0.25});
    QByteArray data;
    ASSERT_GT(Qmi_GetTextureExtendBlockData(first, 300, data), 0);

    // Takes the bytes of plain while it is still a bare bitmap. Saving a colour into it further
    // down makes it a colour file, which is then refused as a texture.
    const int second = Qmi_CreateTexture(write(u"new.qtb"_s, contentOf(plain) + UpdateQtmTextureData(first, data)));
    TextureMapping mapping;
    TextureSurface surface;
    Qmi_GetTextureInfo(second, mapping);
    Qmi_GetTextureTransRefInfo(second, surface);
    EXPECT_EQ(mapping, wanted);
    EXPECT_EQ(surface, (TextureSurface{2, 1, 1.5, 0.25}));

    Qmi_SaveColorFile(plain, {}, u"赤"_s);
    for (const QString &path : {plain, write(u"text.png"_s, "no picture"), folder.path()}) {
        EXPECT_LT(Qmi_CreateTexture(path), 0);
        EXPECT_LT(Qmi_ChangeTextureImage(first, path), 0);
    }
    // The failed changes must have left the texture with the picture it had.
    EXPECT_EQ(Qmi_GetTextureName(first), u"made.qtb"_s);
}

TEST_F(Materials, ANewVersionOfAPartTakesTheLooksByTheShapesNames)
{
    const int second = addBox(part, {0, 0, 0}, {1, 1, 1}, u"壁"_s), red = Qmi_CreateColor(), wood = texture();
    Qmi_SetShapeColor(model, box, red);
    Qmi_SetPrimitiveTexture(model, second, 1, wood);
    const int fresh = addPart();
    for (const QString &name : {u"床"_s, u"壁"_s, u"壁"_s, u"壁"_s})
        addBox(fresh, {0, 0, 0}, {1, 1, 1}, name);
    // Shapes of the same name are paired in their order: the first wall passes its red to shape 1,
    // the second its face texture to shape 2. The floor and the third wall have no counterpart and
    // stay plain.
    Qmi_PartsTexCopy(part, fresh);
    for (int shape = 0; shape < 4; ++shape) {
        EXPECT_EQ(Qmi_GetShapeColor(modelOf(fresh), shape), shape == 1 ? red : 0);
        EXPECT_EQ(Qmi_GetTexture(modelOf(fresh), shape, 1), shape == 2 ? wood : -1);
    }
}

TEST_F(Materials, WhatTheNextStyleDoesNotNameGetsItsOriginalBack)
{
    // 0x01000002 is 16777218, the section of first.ini that applies to this part. The chair gets
    // no such number.
    Qmi_SetWorkPartsID(part, 0x10000003, 0x01000002);
    const int floor = addBox(part, {0, 0, 0}, {1, 1, 1}, u"床"_s), chair = addPart(part);
    addBox(chair, {0, 0, 0}, {1, 1, 1}, u"壁"_s);
    Qmi_SetShapeTexture(model, box, texture());
    // Has to come after the wood texture and before the first style, because this is the state
    // that shapes return to when a style does not name them.
    Qmi_SetOrgMaterial();
    pictureFile(u"cloth.png"_s, Qt::white);
    Qmi_SaveColorFile(pictureFile(u"red.bmp"_s, Qt::red), {.base = {1, 0, 0}}, u"赤"_s);
    write(u"first.ini"_s, "[16777218]\n壁=cloth.png\n[*]\n*=red.bmp\n");
    write(u"second.ini"_s, "[*]\n床=red.bmp\n");

    // The ending of the name does not matter, since first.ini is found all the same. The part's
    // own section stands alone: the floor is not named in it and is not coloured through the
    // general one. The chair, having no number, is passed over.
    EXPECT_EQ(Qmi_SetInterMaterial(folder.path(), u"first.bmp"_s), 0);
    EXPECT_EQ(Qmi_GetTextureName(Qmi_GetShapeTexture(model, box)), u"cloth.png"_s);
    EXPECT_EQ(Qmi_GetShapeColor(model, floor), 0);
    EXPECT_EQ(Qmi_GetShapeTexture(modelOf(chair), 0), -1);
    EXPECT_LT(Qmi_SetInterMaterial(folder.path(), u"none"_s), 0);

    Qmi_SetInterMaterialEx(folder.path(), u"second"_s, part);
    EXPECT_EQ(Qmi_GetTextureName(Qmi_GetShapeTexture(model, box)), u"wood.png"_s);
    EXPECT_GT(Qmi_GetShapeColor(model, floor), 0);

    ASSERT_EQ(Qmi_beginChangeMaterial(folder.filePath(u"first.ini"_s)), 0);
    // Addressed directly, the chair does get the general section, whose star covers its shape, and
    // it ends up with the same colour index as the floor.
    Qmi_ChangeMaterial(chair, 5);
    Qmi_endChangeMaterial();
    EXPECT_EQ(Qmi_GetShapeColor(modelOf(chair), 0), Qmi_GetShapeColor(model, floor));
}

TEST_F(Materials, AStyleForTheWholeHouseKeepsTheWayOfTheGrainAndTheTilesOfTheBathroom)
{
    const int bath = addPart(), tiled = addBox(bath, {0, 0, 0}, {2000, 100, 1000}, u"壁"_s);
    // Both rooms get the same numbers below, so only this name, which contains the word for
    // bathroom, tells them apart.
    Qmi_SetPartsName(bath, u"1階浴室"_s);
    for (const int room : {part, bath})
        Qmi_SetWorkPartsID(room, 0x10000003, 0x01000000);
    const int leaf = Qmi_CreateShape(model, ShapeKind::Polyhedron);
    Qmi_SetShapeName(model, leaf, u"建具"_s);
    Qmi_SetPolygonMesh(model, leaf,
                       {{{0, 0, 0}, {10, 0, 0}, {0, 10, 0}}, {{{0, 1, 2}, {}, 0}}, {{0, 0}, {0, 8}, {9, 0}}});
    Qmi_SetShapeTexture(model, leaf, texture({.method = 7, .a = 600, .b = 600}));
    // Comes after the texture, since setting a picture ends a hold.
    Qmi_SetShapeHoldTCoord(model, leaf);
    Qmi_SetOrgMaterial();
    Qmi_SaveColorFile(pictureFile(u"red.bmp"_s, Qt::red), {.base = {1, 0, 0}}, u"赤"_s);
    pictureFile(u"oak.png"_s, Qt::white);
    write(u"red.ini"_s, "[*]\n*=red.bmp\n");
    write(u"oak.ini"_s, "[*]\n*=oak.png\n");

    // The red style gives a colour without a picture in between, and the oak after it must still
    // find the leaf's held coordinates, 9 across and 8 up.
    for (const QString &style : {u"red"_s, u"oak"_s})
        Qmi_SetInterMaterial(folder.path(), style);
    EXPECT_EQ(Qmi_GetTextureName(Qmi_GetShapeTexture(model, leaf)), u"oak.png"_s);
    EXPECT_THAT(tiles(model, leaf, 0), isAt({9, 8, 0}));
    EXPECT_EQ(std::pair(Qmi_GetShapeColor(modelOf(bath), tiled), Qmi_GetShapeTexture(modelOf(bath), tiled)),
              std::pair(0, -1));
    Qmi_SetInterMaterialEx(folder.path(), u"oak"_s, bath);
    EXPECT_GE(Qmi_GetShapeTexture(modelOf(bath), tiled), 0);
}

TEST_F(Materials, WoodRunsAlongALeafOrAPostAlsoOnceItHasLostItsOwnCoordinates)
{
    QImage boards(64, 64, QImage::Format_RGB32);
    // Stripes 8 pixels high run along x like a grain; turned by 90 degrees they run upwards.
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 64; ++x)
            boards.setPixel(x, y, y % 16 < 8 ? 0xff806040 : 0xffc0a080);
    boards.save(folder.filePath(u"oak.png"_s));
    boards.transformed(QTransform().rotate(90)).save(folder.filePath(u"striped.png"_s));
    write(u"oak.ini"_s, "[*]\n*=oak.png\n");
    const int oak = Qmi_CreateTexture(folder.filePath(u"oak.png"_s)),
              striped = Qmi_CreateTexture(folder.filePath(u"striped.png"_s)), plain = texture();
    const int leaf = addBox(part, {0, 0, 0}, {800, 40, 2000}, u"建具"_s),
              front = addBox(part, {0, 0, 0}, {800, 20, 200}, u"引出し"_s),
              wall = Qmi_CreateShape(model, ShapeKind::Wall);
    Qmi_SetShapeOffset(model, wall, {.scale = {800, 100, 2400}});
    // Oak must turn on the leaf, 800 wide and 2000 high, but not on the drawer front, which is
    // wider than high. The striped picture already runs upwards, the plain one has no grain, and a
    // wall is not turned although it is higher than wide.
    for (const auto &[shape, picture, turn] :
         {std::tuple(leaf, oak, 90), {leaf, striped, 0}, {leaf, plain, 0}, {front, oak, 0}, {wall, oak, 0}})
        EXPECT_EQ(Qmi_GetGrainTurn(model, shape, picture), turn) << shape << ' ' << picture;

    Qmi_beginChangeMaterial(folder.filePath(u"oak.ini"_s));
    Qmi_ChangeMaterial(part, 5);
    Qmi_endChangeMaterial();
    PolygonMesh face;
    Qmi_GetPrimitivePolygon(model, leaf, Front, face);
    // Once the grain stands upright, the picture's x differs between two corners exactly when
    // their height z does.
    for (size_t i = 1; i < face.textureCoordinates.size(); ++i)
        EXPECT_EQ(face.textureCoordinates[i].x != face.textureCoordinates[0].x,
                  face.vertices[face.faces[0].corners[i]].z != face.vertices[face.faces[0].corners[0]].z);
}

TEST_F(Materials, AStyleRunsOnOverAWallWithSeveralOpenings)
{
    Qmi_SetWorkPartsID(part, 0x10000003, 0x01000000);
    const int wall = Qmi_CreateShape(model, ShapeKind::Wall);
    Qmi_SetShapeName(model, wall, u"壁"_s);
    // The wall is divided halfway between the openings, at (0.2 + 0.6) / 2 = 0.4, so the pieces
    // must cover 0 to 0.4 and 0.4 to 1 of the picture. Spread over each piece separately, it would
    // start again at the seam.
    setWallOpenings(wholeWall(part, wall), {{0.1, 0.2, 0, 0.8}, {0.6, 0.7, 0, 0.8}});
    pictureFile(u"oak.png"_s, Qt::white);
    write(u"oak.ini"_s, "[*]\n壁=oak.png\n");
    ASSERT_EQ(Qmi_SetInterMaterial(folder.path(), u"oak"_s), 0);
    std::vector<double> ends;
    for (const int piece : wholeWall(part, wall).pieces) {
        PolygonMesh front;
        Qmi_GetPrimitivePolygon(model, piece, 0, front);
        const auto [first, last] = std::ranges::minmax(front.textureCoordinates, {}, &Vec2::x);
        ends.insert(ends.end(), {first.x, last.x});
    }
    EXPECT_THAT(ends, testing::Pointwise(testing::DoubleNear(1e-6), {0.0, 0.4, 0.4, 1.0}));
}

TEST_F(Materials, TilesOfAStyleRunOnFromACorridorIntoItsStairwell)
{
    MaterialBlock block = MaterialBlock::standard();
    block.setMapping({.realSize = true, .width = 600, .height = 600});
    write(u"tile.qtb"_s, contentOf(pictureFile(u"plain.bmp"_s, Qt::red)) + block.bytes());
    write(u"tiled.ini"_s, "[*]\n壁=tile.qtb\n");
    const int stairwell = addPart();
    std::vector<Vec2> starts;
    // The second wall begins where the first ends and reaches 300 lower; its height of 2400 + 300
    // = 2700 keeps the tops level.
    for (const auto &[room, bottom] : {std::pair(part, 0), {stairwell, -300}}) {
        Qmi_SetWorkPartsID(room, 0x10000003, 0x01000000);
        const int wall = Qmi_CreateShape(modelOf(room), ShapeKind::Wall);
        Qmi_SetShapeName(modelOf(room), wall, u"壁"_s);
        Qmi_SetShapeOffset(modelOf(room), wall,
                           {{room == part ? 500 : 1500, 0, bottom}, {0, 0, 0}, {1000, 100, 2400 - bottom}});
    }
    ASSERT_EQ(Qmi_SetInterMaterial(folder.path(), u"tiled"_s), 0);
    for (const int room : {part, stairwell}) {
        PolygonMesh front;
        // The wall was added last, behind the fixture's box in the first part, hence the highest
        // index.
        Qmi_GetPrimitivePolygon(modelOf(room), Qmi_GetShapeNum(modelOf(room)) - 1, 0, front);
        const auto least = [&](double Vec2::*axis) {
            return std::ranges::min(front.textureCoordinates, {}, axis).*axis;
        };
        starts.emplace_back(least(&Vec2::x), least(&Vec2::y));
    }
    // The walls are 1000 / 600 tiles apart sideways, in whichever direction the face counts, and
    // -300 / 600 = -0.5 in height. If each wall started its own tiles, both differences would be
    // zero.
    EXPECT_NEAR(std::abs(starts[1].x - starts[0].x), 1000 / 600.0, 1e-6);
    EXPECT_NEAR(starts[1].y - starts[0].y, -300 / 600.0, 1e-6);
}

TEST_F(Materials, ABackgroundPictureIsSavedOnlyWithItsRecord)
{
    const QString sky = pictureFile(u"sky.png"_s, Qt::blue), file = folder.filePath(u"a.q3d"_s);
    // The picture is set in both rounds, so the record alone decides whether it is found again
    // after loading.
    for (const BackInfo &info : {BackInfo{1, 1, sky}, BackInfo{}}) {
        ASSERT_EQ(Qmi_SetBackImage(sky), 0);
        Qmi_SetBackInfo(info);
        Qmi_SaveFile(0, file, {});
        Qmi_LoadFile(-1, file);
        EXPECT_EQ(Qmi_GetBackInfo(), info);
        EXPECT_EQ(Qmi_GetBackImageSize(), info.kind ? QSize(8, 4) : QSize());
    }
    // Gives the failing call below a picture to remove: a file that cannot be read leaves no
    // background, not the former one.
    Qmi_SetBackImage(sky);
    EXPECT_LT(Qmi_SetBackImage(file + u'x'), 0);
    EXPECT_FALSE(Qmi_GetBackImageSize().isValid());
    Qmi_SetBackColor(4, Qt::black);
    EXPECT_EQ(Qmi_GetBackColor(1), QColor(Qt::black));
    EXPECT_EQ(Qmi_GetBackColor(3), QColor(150, 200, 255));
}
} // namespace
