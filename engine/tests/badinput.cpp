#include "engine/fuzz/readers.h"
#include "engine/state.h"
#include "engine/tests/inengine.h"

namespace
{
class BadInput : public InEngine
{
protected:
    BadInput() : m_handler(qInstallMessageHandler([](QtMsgType, const QMessageLogContext &, const QString &) {})) {}
    ~BadInput() override { qInstallMessageHandler(m_handler); }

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
        flipped[at] = char(flipped[at] ^ 1 << at % 8);
        const bool unchecked =
            at < container || at - container == 8 || (at - container) / 4 == 7; // picture, version, reserve
        ASSERT_TRUE(unchecked || !reader("model").read(flipped)) << at;
    }
    EXPECT_TRUE(scene().isSame(before));
}

TEST_F(BadInput, NoReaderStumblesOverADamagedSample)
{
    for (const Reader &reader : readers()) {
        SCOPED_TRACE(reader.name);
        const QByteArray sound = reader.sample();
        EXPECT_TRUE(reader.read(sound));
        for (qsizetype at = 0; at < sound.size(); at += sound.size() / 60 + 1) {
            Qmi_Initialize();
            reader.read(sound.left(at));
            reader.read(QByteArray(sound).replace(at, 1, "\xFF"));
        }
    }
}
} // namespace
