// Walks any bytes as a received stream, with the reader that each block's type names.

#include "exchange/dataanalyzer.h"

static bool readLightTable(DataAnalyzer &stream)
{
    // A light count that can't be read becomes 0, so the loop is skipped and the result is false.
    const auto lights = stream.FindNextDataLightTableNum();
    for (int light = lights.value_or(0); light > 0; --light)
        for (int part = stream.FindNextDataLightDataNum().value_or(LightTableHead()).count; part > 0; --part)
            stream.FindNextDataLightData().value();
    // `value()` above throws on an empty optional. That holds the reader to its word: a number of
    // parts that it has accepted must be backed by that many readable values.
    return lights.has_value();
}

// False ends the walk, also for an empty script or a block without content.
static bool readBlock(DataAnalyzer &stream, int type)
{
    switch (type) {
    case BlockCommand:
        return stream.FindNextDataCommand().has_value();
    case BlockWinParam:
        return stream.FindNextDataWinParam().has_value();
    case BlockString:
        return stream.FindNextDataStringLen() && stream.FindNextDataStringVB();
    case BlockScript:
        return !stream.FindNextDataScript().value_or("").toByteArray().isEmpty();
    case BlockCommon:
        return stream.FindNextDataCommon().has_value();
    case BlockWizIDTable:
        return stream.FindNextDataWizIDTableNum() && stream.FindNextDataWizIDTableData();
    case BlockLightTable:
        return readLightTable(stream);
    default:
        return !stream.FindNextDataBlock().value().toByteArray().isEmpty();
    }
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    // Drops Qt's messages, which would otherwise be printed for run after run.
    qInstallMessageHandler([](QtMsgType, const QMessageLogContext &, const QString &) {});
    DataAnalyzer stream;
    // `fromRawData` doesn't copy, so `data` must outlive the use of `stream`; both last until the
    // return.
    stream.SetData(QByteArray::fromRawData(reinterpret_cast<const char *>(data), qsizetype(size)));
    for (auto header = stream.FindFirstHeader(); header && readBlock(stream, header->type);)
        header = stream.FindNextHeader();
    return 0;
}
