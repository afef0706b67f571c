/*
 * Makes the parts of the library from the product tables. The tables are read once into a list;
 * each product is then assembled from its design and style, built as a part of the engine together
 * with its fittings, described, photographed and saved. Engine and finishes are set up anew for
 * each product, and the description needs the finished part, as it measures it. Faults are
 * gathered over the whole list, and the files that cover several products are written only if
 * there were none.
 */
#include "library/products.h"

#include "HostUtil/extendblocks.h"
#include "HostUtil/partsinfo.h"
#include "engine/elementflag.h"
#include "engine/packed.h"
#include "engine/scene.h"
#include "engine/session.h"
#include "library/openings.h"
#include "library/output.h"
#include "library/studio.h"
#include "platform/codepage.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace workshop
{
namespace
{
struct Category {
    QString name, maker, prefix;
    int displayGroup;
};
const std::map<QString, Category> categories = {{u"Kagu"_s, {u"家具"_s, u"ドミバ家具"_s, u"KG"_s, 2}},
                                                {u"Setsubi"_s, {u"設備"_s, u"ドミバ建材"_s, u"ST"_s, 1}},
                                                {u"Komono"_s, {u"小物"_s, u"ドミバ家具"_s, u"KM"_s, 3}},
                                                {u"Tenjo"_s, {u"天井"_s, u"ドミバ建材"_s, u"TJ"_s, 4}},
                                                {u"Shomei"_s, {u"照明"_s, u"ドミバ照明"_s, u"SM"_s, 0}},
                                                {u"Door"_s, {u"ドア"_s, u"ドミバ建材"_s, u"DR"_s, 0}},
                                                {u"Window"_s, {u"窓"_s, u"ドミバ建材"_s, u"WN"_s, 0}},
                                                {u"Stairs"_s, {u"階段"_s, u"ドミバ建材"_s, u"KD"_s, 0}},
                                                {u"Exterior"_s, {u"エクステリア"_s, u"ドミバ園芸"_s, u"EX"_s, 5}}};
const QString CareSheet = u"documents/お手入れのしかた.txt"_s;

// The first step of the folder's path decides: `Kagu/...` is furniture. A name that is not in the
// map throws std::out_of_range.
const Category &categoryOf(const Product &product) { return categories.at(product.folder.word(1).section(u'/', 0, 0)); }
QString setting(const Product &product, QStringView key, const QString &missing = {})
{
    // The product's own line goes first, then its folder line, then the default. So a folder can
    // set what its products share.
    return product.line.option(key, product.folder.option(key, missing));
}

/// Nobody makes people, animals and plants.
QString makerOf(const Product &product)
{
    const QString maker = setting(product, u"maker", categoryOf(product).maker);
    return maker == u"なし" ? QString() : maker;
}

/// Lines read "name design style price sentence". A name that ends in "LR" gives twins, of which the first is hinged on
/// the side that `hinged` tells, as seen by who pulls it open: so carpenters say it.
const std::vector<Product> &allProducts()
{
    // Filled at the first call and unchanged afterwards. Callers may therefore keep references,
    // and writeProduct() can compare addresses.
    static const std::vector<Product> products = [] {
        std::vector<Product> all;
        Line folder;
        for (const Line &line : readTables(u"products*"_s)) {
            const auto add = [&](const QString &name, const QString &about, bool flipped = false) {
                QStringList formerNames = line.formerNames();
                // Former names of twins are split in the same way as the present one, but with L
                // for the one built as designed and R for the flipped one.
                for (QString &former : formerNames)
                    if (former.endsWith(u"LR"))
                        former = former.chopped(2) + (flipped ? u'R' : u'L');
                all.push_back(
                    {name, u"PARTS/%1/%2.q3d"_s.arg(folder.word(1), name), about, line, folder, formerNames, flipped});
            };
            const QString &name = line.word(0);
            if (name == u"folder") {
                // Holds for the lines below it until the next folder line.
                folder = line;
            } else if (name.endsWith(u"LR")) {
                // With hinged=右 the product "…右吊元" is built as designed and "…左吊元" is flipped.
                // Both keep the same table line.
                const QString first = line.option(u"hinged", folder.option(u"hinged"));
                for (const QString &side : {u"右"_s, u"左"_s})
                    add(name.chopped(2) + side + u"吊元"_s,
                        line.word(4) + u"引いて開ける側から見て、%1に丁番があります。"_s.arg(side), side != first);
            } else {
                add(name, line.word(4));
            }
        }
        return all;
    }();
    return products;
}

/// `watts` is one number, or three for spring and autumn, summer and winter.
QByteArray powerRecord(const Product &product)
{
    constexpr int Length = 232, UnitLength = 32;
    // Splitting gives at least one part, so `watts[0]` exists. It also fills in for seasons
    // without a number: "800" counts three times.
    const QStringList watts = setting(product, u"watts").split(u',');
    const QByteArray unit = QByteArray("W").leftJustified(UnitLength, '\0');
    PackedWriter record;
    record.int32(1);
    record.int32(0);
    for (int season = 0; season < 3; ++season)
        record.float64(watts.value(season, watts[0]).toDouble());
    record.bytes += unit;
    record.float64(setting(product, u"generates").toDouble());
    record.bytes += unit;
    record.float64(setting(product, u"standby").toDouble());
    // The fields take 112 bytes: two integers, five numbers and two units of 32. Zeros fill the
    // rest up to the fixed length.
    return record.bytes.leftJustified(Length, '\0');
}

/// What its surfaces are made of, the largest first.
QString substancesOf(const Product &product, const QStringList &finishes)
{
    // Takes the first three finishes, then drops paint, empty names and repeats: wood, paint and
    // wood leave "wood". If nothing remains it is natural wood, and `made` in the tables overrides
    // it all.
    QStringList substances;
    for (const QString &finish : finishes.mid(0, 3))
        substances += finishNamed(finish).substance;
    substances.removeAll(QString());
    substances.removeAll(u"塗装"_s);
    substances.removeDuplicates();
    return setting(product, u"made", substances.isEmpty() ? u"天然木"_s : substances.join(u'・'));
}

/// For customers, but for the product's second name: the search reads that alone.
void describe(const Product &product, const Assembly &assembly, int part)
{
    const Category &category = categoryOf(product);
    const QString &style = product.line.word(2);
    const QString maker = makerOf(product), price = product.line.word(3) == u"0" ? QString() : product.line.word(3);
    // Without a maker the number, series, colour and substance stay empty. A price of 0 is treated
    // as no price.
    const bool made = !maker.isEmpty();
    const QString number = made ? productNumber(category.prefix, product.name) : QString();
    const int model = modelFor(part), attribute = Qmi_CreateAttribute();
    Qmi_SetModelName(model, product.name);
    Qmi_AddAttribute(model, attribute);
    Qmi_SetAttribute(attribute, {product.name, number, price, {}}, !price.isEmpty());
    if (product.line.has(u"careSheet"))
        Qmi_SetObject(attribute, 0, CareSheet);

    // The size is measured on the part itself, so its shapes and fittings must be there already.
    // It is rounded to whole units.
    Box3 box;
    Qmi_GetPartsDefBoundary(part, box);
    const auto size = [&](int axis) { return QString::number(qRound(box.max[axis] - box.min[axis])); };
    const QStringList finishes = assembly.mainFinishes();
    const Color3 largest = finishNamed(finishes.front()).color.base;
    const QString words = product.folder.option(u"words") + u',' + product.line.option(u"words");
    Dice dice(0);
    SetExtendPartsInfo(part, {product.name, made ? scopeOfStyle(style, dice).value(u"series"_s) : QString(),
                              made ? product.line.option(u"tint", colourWord(largest)) : QString(),
                              product.line.option(u"unit", u"円"_s), size(0), size(1), size(2), product.about,
                              made ? substancesOf(product, finishes) : QString(), style, maker,
                              words.split(u',', Qt::SkipEmptyParts).join(u'　'), number, price, QString()});
    if (!setting(product, u"watts").isEmpty())
        Qmi_SetPartsExtendBlockDataEx(part, PartsFixedBlock, powerRecord(product));
    // Comes last, when both blocks have their content.
    for (const int block : {PartsInfoBlock, PartsFixedBlock})
        copyExPartsInfoToHeadEx(part, block);
}

void writeProduct(const Product &product, const QString &library)
{
    bool storable = false;
    toCp932(product.path, &storable);
    // productNamed() returns the first product of that name. If this is another one, the name
    // occurs twice, and the later file would overwrite the earlier.
    if (!storable || &productNamed(product.name) != &product)
        product.line.fail(u"the name is taken, or not of code page 932"_s);
    Qmi_Initialize();
    SceneFinishes finishes;
    const int part = product.build(0, finishes);
    if (product.line.has(u"reflects"))
        Qmi_SetEnvironmentMap(
            part, Qmi_CreateTexture(u"%1/Environment/%2.bmp"_s.arg(library, product.line.option(u"reflects"))));
    const QStringList angles = setting(product, u"view", u"20,-62"_s).split(u',');
    const Color3 tone = finishNamed(product.assemble().mainFinishes().front()).color.base;
    // Pale means that even the weakest channel is above 0.72: grey of 0.8 is, but (0.9, 0.8, 0.6)
    // is not.
    const bool pale = std::min({tone.r, tone.g, tone.b}) > 0.72;
    const QImage thumbnail =
        photographPart(part, pale, angles.first().toDouble(), angles.last().toDouble(), {204, 128});
    writeModel(library + u'/' + product.path, part, product.name + u'　' + product.about, thumbnail);
}
} // namespace

Assembly Product::assemble() const
{
    // A copy of the table line that keeps its options but has only the design as its words, so the
    // options reach the design as settings.
    Line call = line;
    call.words = QStringList{line.word(1)};
    if (flipped)
        call.options.emplace_back(u"flip"_s, u"1"_s);
    // The seed comes from the name in the table, so a product looks the same in each run. Twins
    // share that name and thus their finishes; they differ only in `flip`.
    Dice dice(qChecksum(line.word(0).toUtf8()));
    Assembly assembly;
    assembly.add(call, scopeOfStyle(line.word(2), dice));
    assembly.standOnFloor();
    return assembly;
}

int Product::displayGroup() const { return categoryOf(*this).displayGroup; }

int Product::build(int parent, SceneFinishes &finishes) const
{
    const Assembly assembly = assemble();
    const int part = Qmi_CreateChildParts(parent);
    Qmi_SetPartsName(part, name);
    Qmi_SetPartsVisibleGroup(part, displayGroup());
    assembly.build(part, finishes);
    // A fitting is a product of its own, built here by the same method as a child of this part.
    // Tables must not let a product contain itself, even through others, or this would not end.
    // `name` here is the fitting's, not the member.
    for (const auto &[name, placement] : assembly.fittings) {
        const int fitting = productNamed(name).build(part, finishes);
        Qmi_SetPartsOffset(fitting, placement);
        Qmi_SetWorkPartsID(fitting, -1, FittingFlag);
        // Openings are cut once the fitting is built and stands in its place.
        cutOpenings(part, fitting);
    }
    // Pieces of the ceiling go into a child part of their own, so that it can be named and
    // switched apart from the rest.
    if (!assembly.ceiling.empty()) {
        const int ceiling = Qmi_CreateChildParts(part);
        Qmi_SetPartsName(ceiling, u"天井"_s);
        Qmi_SetPartsDisp(ceiling, 0);
        Qmi_SetWorkPartsID(ceiling, -1, ElementFlag);
        Assembly slab;
        slab.pieces = assembly.ceiling;
        slab.build(ceiling, finishes);
    }
    // After fittings and ceiling, since the description reads the boundary of the part.
    describe(*this, assembly, part);
    return part;
}

const Product &productNamed(const QString &name)
{
    // Present names are searched through the whole list before former ones. So a name that was
    // given to another product leads to the one that has it now.
    auto found = std::ranges::find(allProducts(), name, &Product::name);
    if (found == allProducts().end())
        found = std::ranges::find_if(allProducts(),
                                     [&](const Product &product) { return product.formerNames.contains(name); });
    if (found == allProducts().end())
        throw LibraryFault(u"unknown part: "_s + name);
    return *found;
}

void writeProducts(const QString &library)
{
    // One faulty product does not stop the others, but the throw below keeps the former names, tab
    // names and care sheet from being written.
    QStringList faults; // all of them in one run
    for (const Product &product : allProducts())
        try {
            writeProduct(product, library);
        } catch (const LibraryFault &fault) {
            faults += QString::fromUtf8(fault.what());
        }
    if (!faults.isEmpty())
        throw LibraryFault(faults.join(u'\n'));
    std::map<QString, QStringList> formerNames;
    // The path is the key, and the lists may be empty, so products without former names are passed
    // on too.
    for (const Product &product : allProducts())
        formerNames[product.path] = product.formerNames;
    writeFormerNames(library, formerNames);
    for (const auto &[folder, category] : categories) {
        writeText(u"%1/PARTS/%2/tabname.txt"_s.arg(library, folder), {category.name});
        if (folder != u"Tenjo")
            QDir(library).mkpath(u"PARTS/%1/99MYPRTS"_s.arg(folder));
    }
    writeText(library + u'/' + CareSheet, {u"木の家具のお手入れ"_s,
                                           {},
                                           u"・ふだんは、やわらかい布でから拭きしてください。"_s,
                                           u"・水や油がついたときは、すぐに拭き取ってください。"_s,
                                           u"・直射日光や冷暖房の風が当たる場所は避けてください。"_s,
                                           u"・年に一、二度、家具用のオイルを薄く塗ると長持ちします。"_s});
}
} // namespace workshop
