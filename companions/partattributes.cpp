/*
 * Fills a map of named texts from a part file or a picture. ReadPartAttributes takes the first
 * source that can be read: the block with wide text, the narrow one, then the file's plain
 * attributes. ReadPictureAttributes reads a QTB file, or accepts a bitmap, which gets nothing but
 * a price of 0. Both clear the map first, so it is empty after they return false.
 */
#include "companions/partattributes.h"

#include "engine/files.h"
#include "engine/materials.h"
#include "engine/scene.h"
#include "platform/codepage.h"

#include <QFile>
#include <QtEndian>

using namespace Qt::StringLiterals;

namespace
{

/// In the order of the two blocks.
const QStringList names = {u"シリーズ"_s,   u"品名"_s,    u"色"_s,   u"価格単位"_s, u"サイズW"_s,
                           u"サイズD"_s,    u"サイズT"_s, u"特徴"_s, u"材質"_s,     u"スタイル"_s,
                           u"メーカー名"_s, u"名称"_s,    u"型番"_s, u"価格"_s,     u"備考"_s};

// An empty text leaves the map as it was, so a missing key stands for no text.
void put(PartAttributes &attributes, const QString &name, const QString &text)
{
    if (!text.isEmpty())
        attributes[name] = text;
}

QString wideText(const QByteArray &bytes)
{
    QString text(bytes.size() / 2, Qt::Uninitialized);
    qFromLittleEndian<char16_t>(bytes.constData(), text.size(), text.data());
    // Without a null, indexOf gives -1, and left then returns the whole text.
    return text.left(text.indexOf(QChar::Null));
}

bool readBlock(ExtendBlockFile &file, int id, PartAttributes &attributes)
{
    QByteArray block;
    if (file.data(0, id, block) < 0 && file.data(-1, id, block) < 0)
        return false;
    // Gives -1 beyond the end, so a block that is cut off ends the loop below as a bad length
    // does, and the texts read so far are kept.
    const auto numberAt = [&](qsizetype at) {
        return at + 4 <= block.size() ? qFromLittleEndian<qint32>(block.constData() + at) : -1;
    };
    if (numberAt(0) != 1)
        return false;
    qsizetype at = 8;
    for (const QString &name : names) {
        const int length = numberAt(at);
        if (length < 0 || length > block.size() - at - 4)
            break;
        const QByteArray bytes = block.mid(at + 4, length);
        put(attributes, name, id == WidePartsInfoBlock ? wideText(bytes) : fromStoredText(bytes.constData()));
        // The four bytes are the length itself: from 8 with length 6, the next length stands at
        // 18.
        at += 4 + length;
    }
    return true;
}

QString composedComment(const PartAttributes &attributes)
{
    QStringList sizes;
    // Sizes 900, 450 and 700 become W900×D450×H700; the third changes its letter from T to H.
    for (const auto &[name, letter] : {std::pair{u"サイズW"_s, u'W'}, {u"サイズD"_s, u'D'}, {u"サイズT"_s, u'H'}})
        if (attributes.contains(name))
            sizes += letter + attributes[name];
    const QString price = attributes.value(u"価格"_s);
    QStringList pieces{attributes.value(u"メーカー名"_s),
                       attributes.value(u"シリーズ"_s),
                       attributes.value(u"品名"_s),
                       attributes.value(u"型番"_s),
                       price.isEmpty() ? price : price + attributes.value(u"価格単位"_s, u"円"_s),
                       sizes.join(u'×')};
    pieces.removeAll(QString());
    return pieces.join(u' ');
}
} // namespace

bool ReadPartAttributes(const QString &path, PartAttributes &attributes)
{
    attributes.clear();
    std::optional<ExtendBlockFile> file = Qmi_OpenExtendBlock(path);
    if (!file)
        return false;
    // readBlock puts nothing into the map before it returns false, so each fallback starts from an
    // empty one.
    if (readBlock(*file, WidePartsInfoBlock, attributes)) {
        put(attributes, u"コメント"_s, composedComment(attributes));
    } else if (!readBlock(*file, PartsInfoBlock, attributes)) {
        QString maker;
        AttributeText text;
        Qmi_GetFileAttribute(path, maker, text);
        put(attributes, u"メーカー名"_s, maker);
        put(attributes, u"名称"_s, text.name);
        put(attributes, u"品名"_s, text.name);
        put(attributes, u"型番"_s, text.productNumber);
        put(attributes, u"価格"_s, text.price);
        put(attributes, u"備考"_s, text.remarks);
    }
    return true;
}

bool ReadPictureAttributes(const QString &path, PartAttributes &attributes)
{
    attributes.clear();
    int price = 0;
    if (const std::optional<QtbFile> file = OpenQTB(path)) {
        for (const QString &name : names + QStringList{u"コメント"_s}) {
            QString text;
            Qmi_QTBGetAttributeData(*file, name, text);
            put(attributes, name, text);
        }
        Qmi_QTBGetAttributeLong(*file, u"金額"_s, price);
    } else if (QFile picture(path); !picture.open(QFile::ReadOnly) || picture.read(2) != "BM") {
        return false;
    }
    // Set after the texts and without put, so this number replaces any price text read above.
    attributes[u"価格"_s] = QString::number(price);
    return true;
}
