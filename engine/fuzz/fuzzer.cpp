// libFuzzer's way into the reader that the variable READER names. Its sample goes into the folder CORPUS.

#include "engine/files/modelfile.h"
#include "engine/fuzz/readers.h"
#include "engine/session.h"

using namespace engine;

namespace
{
// Points into the static list that readers() returns, so it stays valid for the whole run.
const Reader *chosen = nullptr;
}

extern "C" int LLVMFuzzerInitialize(int *, char ***)
{
    qInstallMessageHandler([](QtMsgType, const QMessageLogContext &, const QString &) {});
    for (const Reader &reader : readers())
        if (reader.name == qgetenv("READER").constData())
            chosen = &reader;
    // Without a match the known names are printed and the run ends.
    if (!chosen) {
        for (const Reader &reader : readers())
            std::puts(reader.name.data());
        std::exit(2);
    }
    Engine engine;
    const EngineScope scope(engine);
    writeFile(qEnvironmentVariable("CORPUS") + QStringLiteral("/sample"), chosen->sample());
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const char *data, size_t size)
{
    // A new engine for each input keeps the scene of one from changing the outcome of the next.
    Engine engine;
    const EngineScope scope(engine);
    chosen->read(QByteArray(data, qsizetype(size)));
    return 0;
}
