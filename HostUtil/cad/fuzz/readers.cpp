// Gives any bytes to the readers, and what they make of them to the writers and the painter. See `run`.

#include "HostUtil/cad/dxffile.h"

#include <QBuffer>
#include <QDataStream>
#include <QGuiApplication>
#include <QImage>
#include <QPainter>

extern "C" int LLVMFuzzerInitialize(int *argc, char ***argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    new QGuiApplication(*argc, *argv);
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    const QByteArrayView bytes(data, qsizetype(size));
    CDxfFile drawing;
    if (drawing.ParseJwCad(bytes) != CadLoadResult::Read)
        drawing.ParseDxf(bytes);
    CDxfFile streamed;
    QDataStream stream(bytes.toByteArray());
    stream >> streamed;
    // What follows takes far longer than reading.
    if (drawing.GetEntities().isEmpty() || size % 16 != 0)
        return 0;
    for (CDxfEntity &entity : drawing.GetEntities())
        cad::common(entity).m_group = 1001;

    QBuffer dxf, jwCad, binary;
    for (QBuffer *file : {&dxf, &jwCad, &binary})
        file->open(QIODevice::WriteOnly);
    drawing.SaveDxf(dxf);
    drawing.SaveJwCad(jwCad);
    drawing.SaveBinary(binary, {}, 0, 1);
    CDxfFile again;
    if (again.ParseDxf(dxf.data()) != CadLoadResult::Read || again.GetEntities().size() != drawing.GetEntities().size())
        std::abort();

    QImage picture(64, 64, QImage::Format_RGB32);
    QPainter painter(&picture);
    drawing.Draw(painter);
    return 0;
}
