#pragma once
// What a texture file tells about the product that it shows.

#include "main/foundation/productpage.h"

struct TextureProductInfo {
    ProductQuery query; // maker, number, series and product name
    QString color, price, size, remarks;

    QString name() const;
};

/// All empty for a plain picture. The price has its separators and its unit.
TextureProductInfo ReadProductInfo(const QString &path);

/// In two lines, for the browser: the product, and how it is laid.
QString textureComment(const QString &path);
