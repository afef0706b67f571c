// The readers of outside data above the engine that have no fuzzer of their own. See `run`.
#include "engine/fuzz/readers.h"

#include "HostUtil/extendblocks.h"
#include "HostUtil/partsattributes.h"
#include "HostUtil/pngthumb.h"
#include "HostUtil/scenerecords.h"
#include "HostUtil/sectioninfo.h"
#include "HostUtil/shellservices.h"
#include "HostUtil/walldisplay.h"
#include "HostUtil/wire/wire.h"
#include "catalog/pictures.h"
#include "companions/families.h"
#include "dialogs/samples.h"
#include "engine/blocks.h"
#include "engine/files.h"
#include "engine/packed.h"
#include "engine/script/scenescript.h"
#include "main/lights/presets.h"
#include "main/output/arrange.h"
#include "main/palette/customtabs.h"
#include "main/palette/listfiles.h"
#include "office/workbook.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/settingsfile.h"
#include "proppane/record.h"
#include "text3d/textsettings.h"

#include <QBuffer>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace
{

QString folder()
{
    // Made on first use and removed when the process ends. All readers share it, so a file name
    // used again replaces the earlier input instead of adding to the folder.
    static const QTemporaryDir own;
    return own.path();
}

QString inFolder(const char *name) { return folder() + u'/' + QLatin1String(name); }

QByteArray bytesOf(const QString &path)
{
    QFile file(path);
    // A file that cannot be opened counts as empty.
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

QString fileOf(const QByteArray &bytes, const char *name = "input")
{
    // Opening for writing empties the file, so no tail of a longer earlier input remains. The file
    // is closed at the end of this statement, before anyone gets the path.
    if (QFile file(inFolder(name)); file.open(QFile::WriteOnly))
        file.write(bytes);
    return inFolder(name);
}

auto text(const char *sample)
{
    // Keeps only the pointer, so the sample must be a literal or live as long as the function
    // returned here.
    return [sample] { return toStoredText(QString::fromUtf8(sample)); };
}

auto written(auto write)
{
    // Nothing is written until the sample is asked for, so a writer that needs the engine finds
    // the one in force at that time.
    return [write] {
        write(inFolder("sample"));
        return bytesOf(inFolder("sample"));
    };
}

// Turns a reader of paths into a reader of bytes: each input is first stored under the given name,
// then read from there.
auto asFile(const char *name, auto read)
{
    return [=](const QByteArray &bytes) -> bool { return read(fileOf(bytes, name)); };
}

QImage smallPicture()
{
    QImage picture(8, 8, QImage::Format_RGB32);
    picture.fill(Qt::red);
    return picture;
}

/// Loads a box whose part and shape hold these bytes in every block, and gives its part.
int boxWithBlocks(const QByteArray &bytes)
{
    RXFrame part(u"壁"_s);
    RXPrimitiveShape &box = part.shapes.emplace_back();
    box.parameters = BoxParameter();
    // These two blocks travel inside the script and so pass through its writer and parser; the
    // others are set directly further down.
    box.blocks[ShapeInfoBlock] = box.blocks[WallBlock] = bytes;
    RXScene script;
    script.SetRoot(part);
    Qmi_LoadScriptFromMemory(-1, *script.Write(true));
    // Takes the first child of part 0 for the part just loaded, so the scene must hold no other
    // child before it.
    const int loaded = Qmi_GetChildPartsIndex(0, 0);
    for (const int id :
         {PartNetworkIdBlock, PartsViewBlock, ShasenScriptBlock, OutputRangesBlock, PhotoBlock, PartsInfoBlock,
          PartsFixedBlock, PartLightBlock, PartShadowBlock, SunnyInfoBlock, BackImageBlock, WidePartsInfoBlock})
        for (const int owner : {0, loaded})
            Qmi_SetPartsExtendBlockDataEx(owner, id, bytes);
    return loaded;
}

bool readBlocks(const QByteArray &bytes)
{
    // Most results below are dropped: the calls are there to drive the readers through the bytes,
    // and only the last line decides whether the input was taken.
    const int part = boxWithBlocks(bytes);
    GetPartsNWID(part);
    GetPartsView(part);
    LoadExtendShasenScript(part, 0);
    GetExtendSunnyInfo();
    // The picture is removed at once, so that runs in great number do not fill the folder.
    QFile::remove(GetExtendBackImage(folder()));
    ExtendSectionInfo range;
    // A result of 0 gives the index -1, so the getter meets one below the range as well.
    HUTIL_GetExtendSectionInfo(HUTIL_LoadExtendSectionInfo() - 1, range, {});
    PartsLightInfo lamp;
    Qmi_GetExtendLightInfoEx(part, lamp);
    PartsRenderInfo shadows;
    Qmi_GetExtendRenderInfoEx(part, shadows);
    SetDispAttrToWalls(0, -1, 0x1000000, FacingWalls | InnerWalls | WithOpenings);
    for (const PartsAttributeBlock &block : CollectPartsAttributeBlocks(0, MergeIdentical)) {
        // Asks for 17 numbers in each of two kinds, 34 for every block, before the block is
        // written back.
        for (int n = 0; n <= 16; ++n)
            for (const int kind : {PartsInfoBlock, PartsFixedBlock})
                GetPartsAttribute(block, PartsAttributeId(kind, n));
        UpdatePartsAttributeBlock(block);
    }
    // Saving comes after the update, so the file holds the attributes as rewritten. The details
    // are read only if saving worked.
    return Qmi_SaveFile(part, inFolder("part.q3d"), {}) >= 0 && proppane::readPartDetails(inFolder("part.q3d"));
}

bool readDimensions(const QByteArray &bytes)
{
    // The box brings no blocks of its own; the bytes under test come in as dimensions only.
    boxWithBlocks({});
    bool taken = false;
    for (const int view : {WireFromAbove, WireFromFront}) {
        int drawing = 0;
        CreateWireData(0, -1, view, 0, 0, drawing);
        // The second entry names a view other than the drawing's and has no bytes, so the list
        // also holds one that does not fit.
        const WireDimensionEntry entries[] = {{view, bytes}, {WireFromBack, {}}};
        AttachAllDimensionData(drawing, entries);
        // One view that takes the bytes is enough. The call is made for both views all the same,
        // as |= does not stop early.
        taken |= AttachDimensionData(drawing, view, bytes) == WireDone;
        DeleteWireData(drawing);
    }
    return taken;
}

QByteArray sampleDimensions()
{
    // Six whole numbers come first, then eight doubles. readDimensions must accept the result, so
    // the two lists have to be changed together.
    PackedWriter block;
    for (const int count : {3, 0, 2, 1, 0, 0})
        block.number(count);
    for (const double value : {0, 910, 1820, 0, 2400, 100, 200, 4})
        block.number<double>(value);
    return block.bytes;
}

bool readPreset(const QString &path)
{
    ScenePreset preset;
    preset.North = 30;
    // Each step runs only if the one before succeeded, so the input must load and then be applied
    // both ways.
    return preset.Load(path) && preset.apply(false) && preset.apply(true);
}

QByteArray samplePreset()
{
    // Starts from a light file that the engine saves, slips three entries in behind its [QLT] line
    // and appends a section. Without that line in the saved file the three entries would be
    // missing, with no error.
    return written(Qmi_SaveLightFile)().replace("[QLT]", "[QLT]\r\nName=a\r\nPartslight=2\r\nBackground=1") +
           "\r\n[Background]\r\nColor=0.1,0.5,1\r\nFilename=back/a.jpg\r\nDisplayMode=3\r\n";
}

bool readEffects(const QString &path)
{
    const ArrangeCatalog catalog = LoadArrangeIni(path);
    // The line from (1, 1) to (6, 5) stays inside the picture of 8 × 8 pixels.
    const QLineF outline[] = {{1, 1, 6, 5}};
    for (const ArtEffectType art : {PaintEffect, PencilEffect, StippleEffect})
        ILUtil::ILUTL_ArrangeImage(UpdateSelectedArrange(catalog, {.artEffect = art, .outlineLevel = 1, .contrast = 1}),
                                   smallPicture(), outline);
    return !catalog.empty();
}

bool readPicture(const QByteArray &bytes)
{
    int value = 0;
    HUTIL_GetPNGThumbImage(fileOf(bytes), inFolder("trailer.png"), value);
    proppane::readPictureDetails(fileOf(bytes, "picture.qtb"));
    CDib dib;
    // A packed bitmap is a BMP file without its file header of 14 bytes. An input of 14 bytes or
    // fewer leaves nothing to load.
    dib.LoadPackedDib(bytes.mid(14), false);
    // Only this reader decides the verdict; the results of the three before it are ignored.
    return dib.Load(fileOf(bytes)) && !dib.Quantize().isEmpty();
}

void writePicture(const QString &path)
{
    // The format is named because the sample's file name has no ending to tell it by. Both
    // pictures must be saved before the next call puts them together.
    smallPicture().save(path, "BMP");
    smallPicture().save(inFolder("trailer.png"));
    HUTIL_SetPNGThumbImage(path, inFolder("trailer.png"), 1);
}

/// One text under the names of all small lists.
bool readLists(const QByteArray &bytes)
{
    // Loaders that are given just the folder look for file names of their own in it, so the same
    // bytes lie under each of these.
    for (const char *name : {"Sample.csv", "SampleCombo.ini", "stylewith.qwm", "family.ini"})
        fileOf(bytes, name);
    SearchSampleList(LoadSampleList(folder()), {1, 2});
    GetStyleFileName(folder(), u"a"_s);
    qdHouseholdWiz(folder()).FindProfile(u"花子"_s);
    // Writes the file "input" that the next two calls read, so it has to stay ahead of them.
    Pal_Custom::GetTabNameForPath(Pal_Custom::LoadCustomTabs(fileOf(bytes)), u"/a/b"_s);
    Pal_ListFilesFromListFile(inFolder("input"));
    Pal_ReadSearchHeader(inFolder("input"));
    return !LoadComboLayout(folder()).isEmpty();
}

bool readSettings(const QString &path)
{
    SettingsFile settings(path, SettingsFile::Access::ReadOnly);
    settings.subKeys(u"A"_s);
    settings.texts(u"A"_s);
    // Taken before the two writes, so it tells what the file itself held.
    const bool found = settings.value(u"A"_s, u"n"_s).has_value();
    settings.setValue(u"A\\b"_s, u"n"_s, 1);
    settings.setValue(u"A"_s, u"t"_s, {});
    return found;
}

} // namespace

const std::vector<Reader> &readers()
{
    // Built once, at the first call. Each entry has a name, a maker of a sample and a reader, and
    // the reader must return true for its own sample.
    static const std::vector<Reader> all = {
        {"preset", samplePreset, asFile("preset.ini", readPreset)},
        {"blocks", [] { return PackedWriter().countedText(u"椅子"_s).counted(QByteArray(400, 1)).block(); },
         readBlocks},
        {"dimensions", sampleDimensions, readDimensions},
        {"picture", written(writePicture), readPicture},
        {"effects", [] { return bytesOf(dataFolder() + u"/Arrange/arrange.ini"_s); }, asFile("input", readEffects)},
        {"workbook", written(office::writePartsListForm),
         [](const QByteArray &form) {
             // One cell gets a text, the other an empty text and the number 1, so both kinds are
             // put into the form.
             return !office::filledWorkbook(form, {{10, 2, u"椅子"_s}, {7, 4, {}, 1}}).isEmpty();
         }},
        {"letters", written([](const QString &path) { SaveSettings(path, {}); }),
         asFile("input", [](const QString &path) { return LoadSettings(path).has_value(); })},
        {"lists",
         text("[Bitmap]\nDefault=a\n\n[Combo.0]\nx=1\ny=2\nWidth=3\nHeight=4\nItems=a,b\n\na b\n"
              "s,1,2,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0\n[Family.0]\nName=花子\nStyle=モダン\nChoice=1,2\n"
              "[RENAME]\nCount=1\nFolder0=a\nRename0=b\n[BG_PNG]\nCount=1\nBackcolor0=1,2,3\n"),
         readLists},
        {"settings", [] { return QByteArray(R"({"A": {"n": 1, "t": "x"}, "A\\b": {"n": 2.5}})"); },
         asFile("input", readSettings)},
    };
    return all;
}
