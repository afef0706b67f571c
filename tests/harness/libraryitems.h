/*
 * Builds a part file with the engine itself: the texts are packed by hand into a little-endian
 * block, which goes to a new part as block 321, in its own data and in its header data, before the
 * save.
 */
#pragma once
// Part files for tests of the catalogue.

#include "engine/files.h"
#include "engine/scene.h"
#include "engine/session.h"
#include "platform/codepage.h"

#include <QDataStream>
#include <QDir>

/// An empty part with catalogue texts, which are written "メーカー名=ドミバ家具;スタイル=モダン". Gives the path.
inline QString writePart(const QString &path, const QString &texts = {})
{
    QHash<QString, QString> given;
    for (const QString &text : texts.split(u';'))
        given[text.section(u'=', 0, 0)] = text.section(u'=', 1);
    QByteArray block;
    QDataStream out(&block, QIODevice::WriteOnly);
    out.setByteOrder(QDataStream::LittleEndian);
    out << 1 << 0;
    const QString names = QStringLiteral(
        "シリーズ 品名 色 価格単位 サイズW サイズD サイズT 特徴 材質 スタイル メーカー名 名称 型番 価格 備考");
    // The place of a text tells which it is, so a name that wasn't given still writes an empty
    // text with its zero.
    for (const QString &name : names.split(u' '))
        out << toStoredText(given.value(name)) + '\0';
    // The size is known only now. It replaces the 0 at byte 4, behind the 4-byte 1, and counts
    // these eight bytes too.
    out.device()->seek(4);
    out << qint32(block.size());

    Engine engine;
    const EngineScope scope(engine);
    Qmi_Initialize();
    const int part = Qmi_CreateChildParts(0);
    Qmi_SetPartsExtendBlockDataEx(part, 321, block);
    Qmi_SetPartsHeaderExtendBlockDataEx(part, 321, block);
    QDir().mkpath(QFileInfo(path).path());
    Qmi_SaveFile(part, path, {});
    return path;
}
