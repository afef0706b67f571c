/*
 * Reads the size and layout of a bitmap from its first bytes and compares them with the length of
 * the device.
 */
#include "platform/bitmaphead.h"

#include <QtEndian>

std::optional<BitmapHead> bitmapHead(QByteArrayView start)
{
    const auto number = [&](int at) { return qFromLittleEndian<quint32>(start.data() + at); };
    // The length is checked first, because the last number read ends at byte 34.
    if (start.size() < BitmapHead::Length || !start.startsWith("BM") || number(14) < 40 || number(30) != 0)
        return {};
    // A negative height means lines from top to bottom; it is widened before std::abs, which the
    // smallest 32-bit number would overflow.
    BitmapHead head{qint32(number(18)), std::abs(qint64(qint32(number(22)))),
                    qFromLittleEndian<quint16>(start.data() + 28), number(10)};
    // Lines are filled up to 4 bytes: 10 pixels of 24 bits are 240 bits, thus 32 bytes.
    head.line = (head.width * head.bits + 31) / 32 * 4;
    return head;
}

bool isCutShort(QIODevice &device)
{
    const auto head = bitmapHead(device.peek(BitmapHead::Length));
    return head && !head->fits(device.size());
}
