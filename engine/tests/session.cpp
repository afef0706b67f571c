/*
 * Checks state that lasts beyond a single call: search paths, the temporary folder, wizard data
 * and the engine as a whole. The tests change this shared state through Qmi calls and read it back
 * after saving, loading, copying a part or leaving a scope, so their steps cannot be reordered
 * freely.
 */
#include "engine/core/state.h"
#include "engine/engineaside.h"
#include "engine/tests/inengine.h"

#include <QDir>

using namespace engine;

namespace
{
using Session = InEngine;

TEST_F(Session, AMissingPictureIsLookedForAlongTheSearchPaths)
{
    TextureData lost;
    // The file made further down is called wood.png, so the search must not depend on upper or
    // lower case.
    lost.name = u"WOOD.PNG"_s;
    const int part = addPart();
    Qmi_SetShapeTexture(modelOf(part), addBox(part, {0, 0, 0}, {1, 1, 1}), create(&SceneData::textures, lost));
    const QString file = folder.filePath(u"a.q3d"_s);
    EXPECT_EQ(Qmi_SaveFile(0, file, {}), FileTextureMissing);
    EXPECT_EQ(Qmi_GetExtEnvString(0x10000004), lost.name);
    EXPECT_FALSE(QFile::exists(file));
    // With true as its last option the save goes through although the picture is missing; the save
    // above wrote no file at all.
    ASSERT_EQ(Qmi_SaveFile(0, file, {{}, {}, 3, true}), 0);
    Qmi_LoadFile(-1, file);
    EXPECT_EQ(Qmi_GetUnloadedImages().at(0).file, lost.name);

    QDir(folder.path()).mkdir(u"素材"_s);
    pictureFile(u"素材/wood.png"_s, Qt::red);
    // Place 1 is refused while place 0 has not been set.
    EXPECT_LT(Qmi_SetSearchPath(1, 1, folder.filePath(u"素材/"_s)), 0);
    EXPECT_EQ(Qmi_SetSearchPath(1, 0, folder.filePath(u"素材/"_s)), 0);
    // The search path is set before this call and must survive it, as the next load finds the
    // picture through it.
    Qmi_Initialize();
    Qmi_LoadFile(-1, file);
    EXPECT_TRUE(Qmi_GetUnloadedImages().empty());
    EXPECT_GE(Qmi_GetImageIndex(Qmi_GetShapeTexture(modelOf(1), 0)), 0);
}

TEST_F(Session, ACopyOfTheEngineDrawsTheSameAndKeepsWhatIsDoneToIt)
{
    const int part = addPart();
    addBox(part, {0, 0, 0}, {1000, 1000, 1000});
    const QImage picture = Qmi_RenderPicture(3, {40, 30});
    {
        // The object needs a name: an unnamed one would end at once, and the changes below would
        // stay. Its end at the closing brace brings the former state back.
        const EngineAside aside;
        EXPECT_EQ(Qmi_RenderPicture(3, {40, 30}), picture);
        Qmi_SetPartsDispMode(HiddenLevelsDrawn);
        Qmi_SetBackColor(3, Qt::red);
        Qmi_DeleteParts(part);
        EXPECT_NE(Qmi_RenderPicture(3, {40, 30}), picture);
    }
    EXPECT_EQ(Qmi_RenderPicture(3, {40, 30}), picture);
    EXPECT_EQ(Qmi_GetPartsDispMode(), HiddenLevelsLeftOut);
}

TEST_F(Session, NoNameLeadsOutOfItsFolder)
{
    EXPECT_LT(Qmi_SetTempWork(u"../work"_s), 0);

    Qmi_SetTempWork(u"~own"_s);
    const int texture = Qmi_CreateTexture(pictureFile(u"a.png"_s, Qt::red));
    edit(&SceneData::textures, texture, [](TextureData &value) {
        value.name = u"../../evil.png"_s;
        // With the path gone, the file name has to be made from the texture's name. Of that just
        // "evil" is kept, and the file lands in the temporary folder.
        value.path.clear();
    });
    QString path;
    ASSERT_EQ(Qmi_GetTextureFilename(texture, path), 0);
    EXPECT_THAT(path.toStdString(), testing::HasSubstr("/~own/evil_"));
    Qmi_ReleaseTempWork();
    EXPECT_FALSE(QFile::exists(path));
}

TEST_F(Session, WizardDataTravelWithTheirPart)
{
    const int part = addPart();
    const WizardInfo stairs{7, u"階段"_s, u"stairs"_s};
    EXPECT_LT(Qmi_SetWizard(part, stairs, folder.filePath(u"none"_s)), 0);
    Qmi_SetWizard(part, stairs, write(u"~RXWIZ.RXP"_s, "steps"));
    WizardInfo info;
    EXPECT_TRUE(Qmi_GetWizard(Qmi_CopyParts(part), info, folder.filePath(u"back"_s)));
    EXPECT_EQ(info, stairs);
    EXPECT_EQ(contentOf(folder.filePath(u"back"_s)), "steps");
    Qmi_ClearWizard(part);
    // The copy keeps its wizard data when those of the original are cleared, hence 1 and not 0.
    EXPECT_EQ(Qmi_GetWizardPartsNumEx(7), 1);
    QString name;
    EXPECT_TRUE(Qmi_GetWizardName(2, name) && name == u"間取り"_s);
}
} // namespace
