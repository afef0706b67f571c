// Reads any bytes as each kind of list; records that are taken can be written and read again.

#include "plslink/records.h"

#include <QtEndian>

template <class List> static void check(const QByteArray &buffer)
{
    List list, again;
    if (parseRecordData(buffer, list) && (!parseRecordData(recordData(list), again) || again.size() != list.size()))
        std::abort();
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    qInstallMessageHandler([](QtMsgType, const QMessageLogContext &, const QString &) {});
    QByteArray buffer(reinterpret_cast<const char *>(data), qsizetype(size));
    if (size >= 4 && buffer[0] == 0)
        qToLittleEndian(qint32(size), buffer.data()); // a length that fits is rare by chance
    check<CPLSPartsInfoList>(buffer);
    CPLS3DInfoReqList requests;
    parseRecordData(buffer, requests);
    CPLS3DInfoResList responses;
    parseRecordData(buffer, responses);
    return 0;
}
