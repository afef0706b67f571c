#pragma once
// The maker's page about a catalogue product, opened in the browser.

#include <QString>

struct ProductQuery {
    QString maker, number, series, name;
    QString file; // name of the part or material file, without ending
};

/// False in installations that have no such page; its buttons are off then.
bool hasProductPage();
bool openProductPage(const ProductQuery &product);

/// A text as the maker's page reads it: Japanese in EUC, katakana in full width.
QByteArray queryText(const QString &text);
