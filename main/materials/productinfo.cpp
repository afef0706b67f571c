#include "main/materials/productinfo.h"

#include "engine/materialblock.h"
#include "main/materials/textures.h"

#include <QLocale>

using namespace Qt::StringLiterals;

static QString joined(QStringList texts, QChar between)
{
    texts.removeAll(QString());
    return texts.join(between);
}

QString TextureProductInfo::name() const { return joined({query.series, query.name}, u' '); }

TextureProductInfo ReadProductInfo(const QString &path)
{
    const std::optional<QtbFile> file = path.isEmpty() ? std::nullopt : OpenQTB(path);
    if (!file)
        return {};
    const auto text = [&](const QString &key) { return file->block().text(key).value_or(QString()).trimmed(); };
    const auto side = [&](const QString &word, const QString &key) {
        return text(key).isEmpty() ? QString() : word + text(key);
    };
    TextureProductInfo info;
    info.query = {text(u"メーカー名"_s), text(u"型番"_s), text(u"シリーズ"_s), text(u"品名"_s), pictureName(path)};
    info.color = text(u"色"_s);
    if (const int price = file->block().integer(u"金額"_s).value_or(0); price > 0)
        info.price = QLocale(QLocale::Japanese).toString(price) +
                     (text(u"価格単位"_s).isEmpty() ? u"円"_s : text(u"価格単位"_s));
    info.size = joined({side(u"厚さ"_s, u"サイズD"_s), side(u"縦"_s, u"サイズT"_s), side(u"横"_s, u"サイズW"_s)}, u'×');
    info.remarks = joined({text(u"特徴"_s), text(u"材質"_s), text(u"備考"_s)}, u' ');
    return info;
}

QString textureComment(const QString &path)
{
    const std::optional<QtbFile> file = OpenQTB(path);
    if (!file)
        return {};
    QStringList product;
    for (const QString &key : {u"メーカー名"_s, u"名称"_s, u"型番"_s, u"金額"_s, u"備考"_s})
        product << file->block().text(key).value_or(QString());
    product.removeAll(u"0"_s);
    const TextureFileMapping mapping = file->block().mapping().value_or(TextureFileMapping());
    const QString laid =
        (mapping.realSize ? u"サイズ（%1×%2mm）"_s : u"反復回数（%1×%2）"_s).arg(mapping.width).arg(mapping.height);
    return joined({joined(product, u'　'), laid}, u'\n');
}
