/*
 * Loads model files into the scene and saves the scene or one of its parts. Loading goes from
 * readModelFile, which fills a SceneFile of its own, to Qmi_TakeFile, which is where the scene
 * changes. Saving goes through Qmi_PrepareSave, which makes a copy and completes its pictures, and
 * then to writeModelFile, which works on that copy. Faults and lack of memory end in guarded,
 * which turns them into codes.
 */
#include "engine/loadsave.h"

#include "engine/core/state.h"
#include "engine/files/modelfile.h"
#include "engine/pictures.h"
#include "engine/scene/tree.h"
#include "platform/overwriting.h"

#include <QBuffer>
#include <QFile>
#include <QFileInfo>
#include <QtEndian>

using namespace engine;

namespace
{
constexpr QSize UsualPicture(200, 150);

// The list is in ascending order, which the set difference in Qmi_TakeFile relies on.
std::vector<int> texturesWithoutPicture(const SceneData &scene)
{
    std::vector<int> textures;
    for (int index = scene.textures.next(0); index >= 0; index = scene.textures.next(index + 1))
        if (!scene.textures.get(index)->picture)
            textures.push_back(index);
    return textures;
}

// A texture is const once it is in a scene, so a changed copy takes its place. The path may belong
// to the old texture, hence it is copied before that one is replaced.
void setPicture(SceneData &scene, int texture, const Ref<Picture> &picture, const QString &path)
{
    TextureData changed = *scene.textures.get(texture);
    changed.picture = picture;
    changed.path = path;
    changed.pathSize = QFileInfo(path).size();
    scene.textures.set(texture, std::make_shared<const TextureData>(std::move(changed)));
}

/// Looks along the search paths for the pictures that the scene only names.
void findPictures(SceneData &scene, const QString &folder)
{
    for (const int index : texturesWithoutPicture(scene)) {
        const TextureData &texture = *scene.textures.get(index);
        QFile file(findSceneFile(texture.path.isEmpty() ? texture.name : texture.path, folder));
        if (file.fileName().isEmpty() || !file.open(QIODevice::ReadOnly))
            continue;
        const auto picture = std::make_shared<const Picture>(texture.name, file.readAll());
        // A file that holds no readable picture is passed over, and the texture still counts as
        // one without a picture.
        if (!picture->image().isNull())
            setPicture(scene, index, picture, file.fileName());
    }
}

/// Textures that show the same picture hold it once.
void sharePictures(SceneData &scene, const SceneData &present)
{
    std::map<QByteArray, Ref<Picture>> known;
    for (int index = present.textures.next(0); index >= 0; index = present.textures.next(index + 1))
        if (const Ref<Picture> &picture = present.textures.get(index)->picture)
            known.try_emplace(picture->digest, picture);
    for (int index = scene.textures.next(0); index >= 0; index = scene.textures.next(index + 1)) {
        const TextureData &texture = *scene.textures.get(index);
        if (!texture.picture)
            continue;
        // The name has to agree too, because it belongs to the picture: the same bytes under
        // another name stay separate.
        if (const auto same = known.find(texture.picture->digest);
            same != known.end() && same->second->name == texture.picture->name)
            setPicture(scene, index, same->second, texture.path);
    }
}

/// The file as the whole scene. What it does not hold, because it is the file of a part, stays as it is.
SceneData wholeScene(SceneFile file, const SceneData &present)
{
    SceneData scene = std::move(file.scene);
    // The file of a part brings no document of its own worth taking, so the present one goes on.
    // The draw options are those of the present scene in both cases.
    DocumentData document = file.whole ? *scene.document : *present.document;
    document.drawOptions = present.document->drawOptions;
    document.currentColor = 0; // the numbers stand for other colours now
    scene.document = std::make_shared<const DocumentData>(std::move(document));
    // Without a light at index 0 the scene takes over the lights of a new one.
    if (scene.lights.next(0) != 0)
        scene.lights = newScene().lights;
    return scene;
}

/// What the work answers, or the code of its fault.
int guarded(auto &&work)
{
    try {
        return work();
    } catch (const FileFault &fault) {
        return fault.code;
    } catch (const std::bad_alloc &) {
        return FileNoMemory;
    }
}

/// The part from the front right, in an engine of its own, so that camera and display of the user's stay.
QImage pictureOfPart(const SceneData &content, int part)
{
    // Fetched before the scope begins, because from then on state() means the new engine. The
    // scope is declared after the engine and so ends before it.
    const auto rays = state().draw.rays;
    Engine engine;
    const EngineScope scope(engine);
    state().open(content);
    state().draw.rays = rays; // what it knows of unchanged models is taken over
    Qmi_SetCurrentParts(part);
    Qmi_SetScreenSize(3, UsualPicture.width(), UsualPicture.height());
    Qmi_ViewInitialize();
    Qmi_ViewWholePerspective(1, 0.95);
    return Qmi_RenderPicture(3, UsualPicture);
}

QByteArray pngTrailer(const QImage &picture)
{
    QBuffer bytes;
    if (picture.isNull() || !bytes.open(QIODevice::WriteOnly) || !picture.save(&bytes, "PNG"))
        return {};
    // The second number is the length of the whole trailer: the picture, these 8 bytes and the 4
    // of the mark. It is worked out before anything is added, so a PNG of 1000 bytes gives 1012,
    // and a reader can find the start from the end of the file.
    const qint32_le numbers[] = {qint32_le(0), qint32_le(qint32(bytes.size() + 12))};
    bytes.write(reinterpret_cast<const char *>(numbers), sizeof numbers);
    bytes.write("PNG", 4);
    return bytes.data();
}
} // namespace

int readModelFile(const QString &path, SceneFile &file)
{
    return guarded([&]() -> int {
        QFile device(wholeVersionOf(path));
        if (!device.open(QIODevice::ReadOnly))
            return FileUnreadable;
        // Assigned after the reading has succeeded, so a fault leaves the caller's file as it was.
        file = readModelFile(device);
        return 0;
    });
}

// A parent of -1 replaces the whole scene and answers 0; otherwise the tree of the file is copied
// below the parent and the index of the new part is the answer.
int Qmi_TakeFile(int parent, SceneFile file, const QString &folder)
{
    if (parent != -1 && !scene().parts.get(parent))
        return FileFailed;
    return guarded([&] {
        findPictures(file.scene, folder);
        SessionState &session = state().session;
        session.fileVersion = int(file.version);
        if (parent == -1) {
            state().open(wholeScene(std::move(file), scene()));
            session.unloadedTextures = texturesWithoutPicture(scene());
            return 0;
        }
        sharePictures(file.scene, scene());
        // Textures that already lacked their picture must not be reported again. With 2 and 5
        // before and 2, 5 and 7 afterwards, 7 is added to the list.
        const std::vector<int> before = texturesWithoutPicture(scene());
        const int part = copyTree(state().history, file.scene, 0, parent);
        const std::vector<int> after = texturesWithoutPicture(scene());
        std::set_difference(after.begin(), after.end(), before.begin(), before.end(),
                            std::back_inserter(session.unloadedTextures));
        return part < 0 ? int(FileFailed) : part;
    });
}

int Qmi_LoadFile(int parent, const QString &path, LoadInfo *info)
{
    SceneFile file;
    if (const int result = readModelFile(path, file); result < 0)
        return result;
    // Filled in before the file is moved away below.
    if (info)
        *info = {file.head.name, file.head.comment, file.head.saveOption};
    return Qmi_TakeFile(parent, std::move(file), QFileInfo(path).path());
}

// Completes the pictures in a copy, so the scene itself stays unchanged. Answers 0, or a code when
// the part is missing or needs a picture that can't be found.
int Qmi_PrepareSave(int part, const QString &folder, bool force, SceneData &content)
{
    if (!scene().parts.get(part))
        return FileFailed;
    return guarded([&]() -> int {
        content = scene();
        findPictures(content, folder);
        const std::vector<int> missing = texturesWithoutPicture(content);
        // With force the file is written in spite of missing pictures.
        if (force || missing.empty())
            return 0;
        const SceneContents contents = contentsOf(content, part);
        // A missing picture matters only if the part uses its texture. The first one found is
        // named in the session for the message to the user.
        for (const int texture : missing)
            if (contents.textures.of(texture) >= 0) {
                state().session.missingPicture = content.textures.get(texture)->name;
                return FileTextureMissing;
            }
        return 0;
    });
}

int writeModelFile(const SceneData &content, int part, const QString &path, const SaveOptions &options,
                   const QImage &cutOut)
{
    return guarded([&] {
        QImage picture = options.thumbnail;
        // A plain grey picture stands in when the caller gives none.
        if (picture.isNull()) {
            picture = QImage(UsualPicture, QImage::Format_RGB888);
            picture.fill(Qt::lightGray);
        }
        QByteArray file = packModelFile(content, part, picture, options.comment, options.saveOption);
        // The trailer is empty when there is no cut-out, and the file then ends with the model.
        return writeFile(path, file += pngTrailer(cutOut));
    });
}

int Qmi_SaveFile(int part, const QString &path, const SaveOptions &options)
{
    // A negative part means the whole scene, like part 0.
    part = std::max(part, 0);
    SceneData content;
    const int result = Qmi_PrepareSave(part, QFileInfo(path).path(), options.force, content);
    if (result < 0)
        return result;
    SaveOptions complete = options;
    if (complete.thumbnail.isNull())
        complete.thumbnail = pictureOfPart(content, part);
    return writeModelFile(content, part, path, complete);
}

// Takes the scene as it is: missing pictures are neither searched for nor reported, and a grey
// picture of one pixel replaces the thumbnail.
int Qmi_SaveFileToMemory(int part, QByteArray &out)
{
    part = std::max(part, 0);
    if (!scene().parts.get(part))
        return FileFailed;
    return guarded([&] {
        QImage picture(1, 1, QImage::Format_RGB888);
        picture.fill(Qt::lightGray);
        out = packModelFile(scene(), part, picture, {}, SaveOptions().saveOption);
        return 0;
    });
}

// Set by Qmi_TakeFile, so a file that could not be read leaves the earlier version here.
int Qmi_GetLastFileVersion() { return state().session.fileVersion; }
