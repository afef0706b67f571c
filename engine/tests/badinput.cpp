/*
 * Feeds the file readers bytes that they have to refuse or at least survive: files cut short,
 * files with one bit turned, and well-formed files with impossible contents. A reader is found by
 * its name; its sample() gives sound bytes, and read() tells whether bytes were taken. The first
 * test also checks that all this reading leaves the open scene as it was.
 */
#include "engine/core/state.h"
#include "engine/files/container.h"
#include "engine/files/recordfields.h"
#include "engine/fuzz/readers.h"
#include "engine/packed.h"
#include "engine/tests/inengine.h"

using namespace engine;

namespace
{
class BadInput : public InEngine
{
protected:
    // Refused bytes may be logged again and again, so messages go nowhere until the destructor
    // puts the former handler back.
    BadInput() : m_handler(qInstallMessageHandler([](QtMsgType, const QMessageLogContext &, const QString &) {})) {}
    ~BadInput() override { qInstallMessageHandler(m_handler); }

    // The name has to be one of readers(), since the place found is dereferenced as it is.
    static const Reader &reader(std::string_view name)
    {
        return *std::find_if(readers().begin(), readers().end(), [&](const Reader &r) { return r.name == name; });
    }

private:
    QtMessageHandler m_handler;
};

TEST_F(BadInput, EveryCutAndEveryFlippedBitOfAModelFileIsRefused)
{
    const QByteArray sound = reader("model").sample();
    const qsizetype container = sound.indexOf("Q3DSCENE");
    const SceneData before = scene();
    for (qsizetype at = 0; at < sound.size(); ++at) {
        ASSERT_FALSE(reader("model").read(sound.left(at))) << at;
        QByteArray flipped = sound;
        // One bit of each byte is turned, its number being the place modulo 8: in byte 10 it is
        // bit 2.
        flipped[at] = char(flipped[at] ^ 1 << at % 8);
        const bool unchecked =
            at < container || at - container == 8 || (at - container) / 4 == 7; // picture, version, reserve
        ASSERT_TRUE(unchecked || !reader("model").read(flipped)) << at;
    }
    EXPECT_TRUE(scene().isSame(before));
}

QByteArray triangleOnFace(int face)
{
    PackedWriter mesh;
    for (const int number : {5, 3, 1, 3, 0, 0})
        mesh.int32(number);
    for (const Vec3 &vertex : {Vec3(0), Vec3(1, 0, 0), Vec3(0, 1, 0)})
        mesh.float32(vertex);
    for (const int number : {face, 0, 1, 1})
        mesh.int32(number);
    return mesh.bytes;
}

// All parts begin before the first one ends, so they lie `depth` deep in each other. The sevens of
// the view are marks that a case can replace by another number.
QByteArray nestedParts(int depth, const Vec3 &looking = {0, 1, 0})
{
    RecordWriter out;
    out.begin("COLR");
    out.end();
    for (int i = 0; i < depth; ++i)
        out.begin("PART");
    for (int i = 0; i < depth; ++i)
        out.end();
    out.begin("VIEW");
    out(false, Vec3(7), looking);
    out.end();
    return out.bytes();
}

TEST_F(BadInput, InventedFilesWithRightCheckSumsAreRefused)
{
    const auto bytesOf = [](double number) { return QByteArray(reinterpret_cast<const char *>(&number), 8); };
    const struct {
        const char *what, *reader;
        QByteArray bytes;
        bool taken;
    } cases[] = {
        {"no sections at all", "render", packContainer(RenderContainer, std::vector<FileSection>()), false},
        {"the last face", "MESH", triangleOnFace(65535), true},
        {"a list of faces that fills the memory", "MESH", triangleOnFace(INT_MAX), false},
        {"a deep tree", "SCEN", nestedParts(2000), true},
        {"a tree too deep for the stack", "SCEN", nestedParts(200'000), false},
        {"a camera that looks nowhere", "SCEN", nestedParts(1, Vec3(0)), false},
        {"a length whose square is infinite", "SCEN", nestedParts(1).replace(bytesOf(7), bytesOf(1e300)), false},
    };
    for (const auto &[what, name, bytes, taken] : cases)
        EXPECT_EQ(reader(name).read(bytes), taken) << what;
}

TEST_F(BadInput, NoReaderStumblesOverADamagedSample)
{
    for (const Reader &reader : readers()) {
        SCOPED_TRACE(reader.name);
        const QByteArray sound = reader.sample();
        EXPECT_TRUE(reader.read(sound));
        // At most 60 places are tried whatever the size: 600 bytes give steps of 11. What read()
        // answers does not count here.
        for (qsizetype at = 0; at < sound.size(); at += sound.size() / 60 + 1) {
            Qmi_Initialize();
            reader.read(sound.left(at));
            reader.read(QByteArray(sound).replace(at, 1, "\xFF"));
        }
    }
}
} // namespace
