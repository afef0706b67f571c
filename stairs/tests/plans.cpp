// Stairs in a plan and in a description: their part, their finishes, their stored options.

#include "engine/files.h"
#include "stairs/tests/built.h"

namespace
{
// Keeps a house, a floor and stairs as loose objects. A test alters them and calls build, which
// puts them into the store anew, so that a change takes effect without touching the store.
class Plan : public testing::Test
{
protected:
    Engine engine;
    QTemporaryDir folder;
    PlanStore store;
    PlanObject house, floor, stairs;

    Plan()
    {
        Qmi_Initialize();
        house.kind = MaterialOwnerObject;
        floor.kind = FloorObject;
        stairs.kind = StairsObject;
        stairs.id = 7;
        stairs.stairs = Design(LShaped).record;
    }
    int fillStore()
    {
        // Emptied first, since a test may build several times. The calls nest from the inside: the
        // house goes below 0, the floor below the house, the stairs below the floor.
        store.ClearPlanObjects();
        return store.AddPlanObject(store.AddPlanObject(store.AddPlanObject(0, house), floor), stairs);
    }
    /// The new part.
    int build(int parent = 0)
    {
        fillStore();
        EXPECT_EQ(Qbi_BuildUpStairs(store, 7), 0);
        return newest(parent);
    }
    // Builds add to the parent's children instead of replacing them, so the latest is the last
    // one.
    static int newest(int parent) { return Qmi_GetChildPartsIndex(parent, Qmi_GetChildPartsNum(parent) - 1); }
    /// The names of the pieces in their order, each run of them once.
    static std::vector<std::string> names(int part)
    {
        // Only neighbours are merged; a name comes again when another stood between, as the frame
        // does in FamiliesComeInTheirOrder.
        std::vector<std::string> runs;
        for (const Piece &piece : piecesOf(part))
            if (const std::string name = piece.name + " " + std::to_string(piece.kind);
                runs.empty() || runs.back() != name)
                runs.push_back(name);
        return runs;
    }
    static int colourOf(int part, const std::string &name)
    {
        // A piece's position is its shape number. The result -2 tells a missing piece from one
        // without a colour, which gives -1.
        const std::vector<Piece> pieces = piecesOf(part);
        const auto found = std::ranges::find(pieces, name, &Piece::name);
        return found == pieces.end() ? -2
                                     : Qmi_GetShapeColor(Qmi_GetPartsModelIndex(part), int(found - pieces.begin()));
    }
    QString picture() const
    {
        QImage image(8, 4, QImage::Format_RGB888);
        image.fill(Qt::darkYellow);
        image.save(folder.filePath(u"wood.png"_s));
        return folder.filePath(u"wood.png"_s);
    }
    int runTool(const QByteArray &description, const QString &design)
    {
        replaceFile(folder.filePath(u"stairs.ini"_s), description);
        QProcess tool;
        tool.start(QCoreApplication::applicationDirPath() + u"/build-stairs"_s,
                   {folder.filePath(u"stairs.ini"_s), folder.filePath(design)});
        tool.waitForFinished(-1);
        // A crash gives -1, so it can't pass for the exit code 1 of a refusal.
        return tool.exitStatus() == QProcess::NormalExit ? tool.exitCode() : -1;
    }
};
} // namespace

TEST_F(Plan, StairsAreNamedAfterTheirFloor)
{
    // Floor names count from 1 while the index counts from 0, and -1 is the basement. The single
    // byte 1 makes the stairs outdoor ones; two such bytes leave the name as it is without the
    // block.
    const std::tuple<int, QByteArray, QString> cases[] = {
        {0, "", u"1階階段"_s}, {2, "\1", u"3階外階段"_s}, {-1, "\1\1", u"地下階段"_s}, {-1, "\1", u"地下外階段"_s}};
    for (const auto &[index, outdoor, name] : cases) {
        floor.floor.index = index;
        stairs.options[OutdoorBlock] = outdoor;
        EXPECT_EQ(Qmi_GetPartsName(build()), name);
    }
    EXPECT_EQ(Qmi_GetChildPartsNum(0), 4);
}

TEST_F(Plan, StairsStandBelowThePartOfTheirFloor)
{
    // The floor's part lies two levels down, so a build below the root would be noticed. Its block
    // 302 holds the bytes 2a 00 00 00, little-endian 42, the key that the floor gets below.
    const int parent = Qmi_CreateChildParts(Qmi_CreateChildParts(0));
    Qmi_SetPartsExtendBlockDataEx(parent, 302, QByteArray("\x2a\0\0\0", 4));
    floor.key = 42;
    stairs.stairs = {5, 0x10000003, 8, Straight, 100, 200, 30, 450, 2800, 1, 800, 20};
    const int part = build(parent);

    Placement placement;
    Qmi_GetPartsOffset(part, placement);
    EXPECT_TRUE(placement == Placement({100, 200, 450}, {0, 0, 30}));
    int id = 0, flags = 0;
    Qmi_GetWorkPartsID(part, id, flags);
    EXPECT_EQ(std::pair(id, flags), std::pair(0x10000003, 8));
    EXPECT_THAT(names(part), testing::ElementsAre("階段踏み面 22", "階段蹴込板 24", "階段手すり(側桁) 23"));
}

TEST_F(Plan, OtherObjectsBuildNothing)
{
    stairs.kind = FloorObject;
    // The object with id 7 is there but isn't stairs, and 99 isn't the id of any object. Neither
    // adds a part, and build still expects 0 as the result.
    build();
    Qbi_BuildUpStairs(store, 99);
    EXPECT_EQ(Qmi_GetChildPartsNum(0), 0);
}

TEST_F(Plan, FamiliesComeInTheirOrder)
{
    stairs.options[StairsOptionsBlock] = toBytes(Design(LShaped, EveryPart).options);
    EXPECT_THAT(names(build()),
                testing::ElementsAre("階段踏み面 22", "階段蹴込板 24", "階段フレーム 23", "階段手すり(側桁) 23",
                                     "階段フレーム 23", "階段パネル 23", "幅木 268435463", "笠木 13", "壁 4"));
}

TEST_F(Plan, StoredOptionsGoBeforeThoseOfAPreview)
{
    const Design preview(Straight, "", {flight(3)});
    stairs.options[StairsOptionsBlock] = toBytes(Design(Straight, "risersOn", {flight(9)}).options);
    Qbi_GetPreviewStairs(fillStore(), preview.record, preview.options, store);
    // Three treads and three risers: the stored options switch the risers on, while the plan stays
    // the preview's three, not the stored nine.
    EXPECT_EQ(piecesOf(newest(0)).size(), 6u);

    // One byte short, the block is no longer taken and the preview's options apply: three treads
    // without risers.
    stairs.options[StairsOptionsBlock].chop(1);
    Qbi_GetPreviewStairs(fillStore(), preview.record, preview.options, store);
    EXPECT_EQ(piecesOf(newest(0)).size(), 3u);
}

TEST_F(Plan, PiecesTakeTheFinishOfTheirKind)
{
    const int wood = Qmi_CreateColor(), plaster = Qmi_CreateColor(), steel = Qmi_CreateColor();
    house.finishes = {{KindSide, {wood, -1}}, {KindWall, {plaster, -1}}};
    // Side 1 stands against the wall and takes the finish of KindWall, side 2 that of KindSide,
    // and the frame has a colour of its own. Treads have no finish here, hence -1. This has to
    // hold in both directions.
    Design design(LShaped, "stringer#On handrail#On side1AgainstWall frame1On frameColourSet");
    design.options.frameColourId = steel;
    stairs.options[StairsOptionsBlock] = toBytes(design.options);
    for (const int direction : {1, 0}) {
        stairs.stairs.direction = direction;
        const int part = build();
        EXPECT_EQ(colourOf(part, "壁"), plaster);
        EXPECT_EQ(colourOf(part, "階段フレーム"), steel);
        EXPECT_EQ(colourOf(part, "階段手すり(側桁)"), wood);
        EXPECT_EQ(colourOf(part, "階段踏み面"), -1);
    }
}

TEST_F(Plan, TheGrainFollowsTheTreads)
{
    const int wood = Qmi_CreateTexture(picture());
    const TextureMapping original{.method = 7, .a = 900, .b = 300};
    Qmi_SetTextureInfo(wood, original);
    house.finishes[KindTread] = {-1, wood};
    stairs.stairs.stairType = KOShaped;
    for (const int direction : {1, 0}) {
        stairs.stairs.direction = direction;
        const int model = Qmi_GetPartsModelIndex(build());
        // Treads 0, 5 and 9 lie in the first, second and third flight; 4 and 8 are the turns. At
        // 90 degrees the picture's 900 and 300 change places, and 1200 - width gives the other
        // size.
        for (const auto &[tread, angle, width] : {std::tuple(0, 0, 900), {5, 90, 300}, {9, 180, 900}}) {
            TextureMapping mapping;
            Qmi_GetTextureInfo(Qmi_GetShapeTexture(model, tread), mapping);
            EXPECT_TRUE(mapping == TextureMapping(7, 0, width, 1200 - width, 1, 0, angle)) << tread;
        }
    }
    // The turned mappings belong to the treads' own textures; that of the finish has to stay
    // unchanged.
    TextureMapping after;
    Qmi_GetTextureInfo(wood, after);
    EXPECT_TRUE(after == original);
}

TEST(Records, AreReadFromTheirStoredForm)
{
    // Zeros but for a few numbers at fixed offsets, little-endian: a double at 56, a float at 3328
    // + 260 = 3588.
    QByteArray bytes(5424, 0);
    bytes[3623] = 2;
    qToLittleEndian(1, bytes.data() + 32);
    qToLittleEndian(240.0, bytes.data() + 56);
    qToLittleEndian(600.f, bytes.data() + 3328 + 260);
    const StairsOptions options = stairsOptionsFromBytes(bytes).value();
    EXPECT_TRUE(options.lowWall2 && !options.lowWall1);
    EXPECT_EQ(options.plan.at(0).length, 240);
    EXPECT_EQ(options.panelTextureHeight, 600);

    // The same bytes now serve as a record, whose width is the double at 80. A record of 112 bytes
    // is still accepted, one of 100 isn't.
    qToLittleEndian(910.0, bytes.data() + 80);
    EXPECT_EQ(stairsRecordFromBytes(bytes.left(116))->width, 910);
    EXPECT_TRUE(stairsRecordFromBytes(bytes.left(112)));
    EXPECT_FALSE(stairsRecordFromBytes(bytes.left(100)));
}

TEST_F(Plan, TheToolWritesDesignsAndScripts)
{
    // The description names wood.png, so the picture has to lie in the folder before the tool
    // runs.
    picture();
    const QByteArray description =
        "[Stairs]\nstairType=0\ntotalHeight=600\nwidth=800\nnosing=20\n[Segment0]\nsteps=3\nlength=250\n"
        "[Options]\nrisersOn=0\n[Floor]\nindex=1\n[Finishes]\ntread=wood.png\nside=#c8a070\n";
    ASSERT_EQ(runTool(description, u"a.q3d"_s), 0);
    ASSERT_EQ(runTool(description, u"a.rxs"_s), 0);

    for (const bool script : {false, true}) {
        SCOPED_TRACE(script ? "script" : "design");
        Qmi_Initialize();
        const QString path = folder.filePath(script ? u"a.rxs"_s : u"a.q3d"_s);
        ASSERT_GE(script ? Qmi_LoadScript(0, path) : Qmi_LoadFile(0, path), 0);
        int part = Qmi_GetTopPartsIndex();
        while (part >= 0 && Qmi_GetPartsName(part) != u"2階階段")
            part = Qmi_GetNextPartsIndex(part);
        ASSERT_THAT(names(part), testing::ElementsAre("階段踏み面 22", "階段手すり(側桁) 23"));
        // The upper rear corner of the first tread: 600 over 3 risers is 200, the going is 250,
        // and 800 - 15 = 785.
        EXPECT_THAT(piecesOf(part)[0].mesh.vertices, testing::Contains(Vec3(785, 250, 200)));
        EXPECT_GT(colourOf(part, "階段手すり(側桁)"), 0);
        TextureMapping mapping;
        Qmi_GetTextureInfo(Qmi_GetShapeTexture(Qmi_GetPartsModelIndex(part), 0), mapping);
        EXPECT_TRUE(mapping == TextureMapping(7, 0, 1000, 1000, 1, 0, 0));
    }
}

TEST_F(Plan, TheToolRefusesWhatItCannotBuild)
{
    // All cases but the empty one add a single fault to this text: a type, an unknown field, a
    // value that is no number, a picture that isn't there.
    const QByteArray sound = "[Stairs]\ntotalHeight=2800\nwidth=800\n";
    for (const QByteArray &description : {QByteArray(), sound + "stairType=6\n", sound + "hight=3\n",
                                          sound + "nosing=wide\n", sound + "[Finishes]\ntread=missing.png\n"}) {
        EXPECT_EQ(runTool(description, u"a.q3d"_s), 1) << description.data();
        EXPECT_FALSE(QFile::exists(folder.filePath(u"a.q3d"_s)));
    }
}
