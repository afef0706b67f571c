#pragma once
// The method "-lh5-" of LHA archives, which libarchive reads but cannot write.

#include <QByteArray>

/// Repeats within 8 KB become references, and all is coded by Huffman tables, block by block.
QByteArray packLh5(QByteArrayView content);
