#pragma once
// The parts of the library: tables/products.txt gives each design a name, a style, a price and a folder.

#include "library/assembly.h"

namespace workshop
{
struct Product {
    QString name, path; // of its file in the library
    QString about;      // a sentence for customers
    Line line, folder;
    QStringList formerNames;
    bool flipped = false; // the second one of twins

    Assembly assemble() const;
    /// As the program gives it to a part that is dropped from this folder.
    int displayGroup() const;
    /// A new part of the current engine, with all that the file carries.
    int build(int parent, SceneFinishes &finishes) const;
};
const Product &productNamed(const QString &name);

void writeProducts(const QString &library);
} // namespace workshop
