/*
 * Turns picture bytes into images, carries a bitmap's attribute block through loading and saving,
 * and reduces a picture to a palette. Decoding goes through decode, which bounds the size, and the
 * loading methods change the object only when it succeeded. For eight bits, Save has Quantize feed
 * every pixel to the Octree and uses the colours that it ends with.
 */
#include "catalog/pictures.h"

#include "engine/materialblock.h"
#include "platform/filecontent.h"
#include "platform/files.h"

#include <QBuffer>
#include <QFile>
#include <QImageReader>
#include <QMessageBox>
#include <QtEndian>
#include <deque>

using namespace Qt::StringLiterals;

namespace
{
constexpr int LongestSide = 4096, MostColours = 236;

QImage decode(QByteArray bytes, const QByteArray &format, bool warn = false)
{
    QBuffer buffer(&bytes);
    QImageReader reader(&buffer, format);
    reader.setAutoDetectImageFormat(false);
    // Asked before the pixels are read, so that a picture over 4096 either way is turned away
    // without decoding it.
    const QSize size = reader.size();
    if (size.width() <= LongestSide && size.height() <= LongestSide)
        return reader.read().convertToFormat(QImage::Format_RGB32);
    if (warn)
        QMessageBox::warning(nullptr, u"エラー"_s, u"4096x4096より大きいサイズは扱えません。"_s);
    return {};
}

// A tree of colours that goes down one bit of red, green and blue per level, to leaves at level 8.
// When there are more than MostColours leaves, the deepest branches are merged into averages.
class Octree
{
public:
    void add(QRgb colour)
    {
        Node *node = m_root;
        for (int bit = 7; !node->isLeaf; --bit) {
            // The bits weigh 4, 2 and 1: for hex 80 00 FF the top bits 1, 0, 1 lead to child 5,
            // the next ones 0, 0, 1 to child 1.
            Node *&child = node->children[(qRed(colour) >> bit & 1) * 4 + (qGreen(colour) >> bit & 1) * 2 +
                                          (qBlue(colour) >> bit & 1)];
            node = child ? child : child = newNode(8 - bit);
        }
        node->sums += glm::i64vec4(qRed(colour), qGreen(colour), qBlue(colour), 1);
        while (m_leaves > MostColours)
            reduce();
    }

    QList<QRgb> palette() const { return coloursOf(*m_root); }

private:
    struct Node {
        bool isLeaf = false;
        glm::i64vec4 sums{0}; // red, green, blue, pixels
        Node *children[8] = {};
    };

    Node *newNode(int level)
    {
        Node &node = m_nodes.emplace_back();
        node.isLeaf = level == 8;
        if (node.isLeaf)
            ++m_leaves;
        else
            m_reducible[level].append(&node);
        return &node;
    }

    // Makes a node of the deepest level a leaf. Starting from the deepest ensures that its
    // children are all leaves with complete sums. A node with one child saves nothing, hence the
    // loop in add.
    void reduce()
    {
        int level = 7;
        while (m_reducible[level].isEmpty())
            --level;
        Node &node = *m_reducible[level].takeLast();
        for (const Node *child : node.children)
            if (child) {
                node.sums += child->sums;
                --m_leaves;
            }
        node.isLeaf = true;
        ++m_leaves;
    }

    static QList<QRgb> coloursOf(const Node &node)
    {
        if (node.isLeaf)
            return {
                qRgb(int(node.sums.x / node.sums.w), int(node.sums.y / node.sums.w), int(node.sums.z / node.sums.w))};
        QList<QRgb> colours;
        for (const Node *child : node.children)
            if (child)
                colours += coloursOf(*child);
        return colours;
    }

    // A deque, since the pointers to nodes must hold while it grows.
    std::deque<Node> m_nodes;
    QList<Node *> m_reducible[8];
    int m_leaves = 0;
    // Must stay behind the members above: newNode uses them, and they are set up in the order of
    // declaration.
    Node *m_root = newNode(0);
};
} // namespace

QImage decodePicture(const QByteArray &bytes, const QString &ending)
{
    const QByteArray format = ending.toLower().toLatin1();
    return QByteArrayList{"bmp", "gif", "jpg", "jpeg"}.contains(format) ? decode(bytes, format) : QImage();
}

bool CDib::Load(const QString &path)
{
    const QByteArray bytes = contentOf(path);
    const QImage loaded = decode(bytes, "bmp");
    if (loaded.isNull())
        return false;
    // The four bytes at offset 2 are the bitmap's own size from its header; what lies behind that
    // many bytes is the attribute block, which Save appends there.
    const auto block = MaterialBlock::read(bytes.mid(qFromLittleEndian<quint32>(bytes.constData() + 2)));
    *this = {loaded, block ? block->bytes() : QByteArray()};
    return true;
}

bool CDib::LoadPackedDib(const QByteArray &bytes, bool warn)
{
    const QImage loaded = decode(bytes, "dib", warn);
    if (!loaded.isNull())
        *this = {loaded};
    return !loaded.isNull();
}

QList<QRgb> CDib::Quantize() const
{
    Octree tree;
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            tree.add(picture.pixel(x, y));
    QList<QRgb> colours = tree.palette();
    // Black is added if there is room: 235 colours become 236, while 236 stay as they are.
    if (!colours.isEmpty() && colours.size() < MostColours)
        colours += qRgb(0, 0, 0);
    return colours;
}

bool CDib::Save(const QString &path, bool eightBits) const
{
    QImage saved = picture.convertToFormat(QImage::Format_RGB32);
    if (eightBits) {
        saved = saved.convertToFormat(QImage::Format_Indexed8, Quantize());
        saved.setColorCount(std::max(saved.colorCount(), 17)); // with fewer, Qt writes 4 bits
    }
    QBuffer bitmap;
    return saved.save(&bitmap, "BMP") && replaceFile(path, bitmap.data() + attributeBlock) == WriteResult::Done;
}
