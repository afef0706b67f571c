// make-library FOLDER [PICTURES]: writes the library, the sample houses and the other generated data into the folder,
// in place of what it held. With a second folder, the houses are photographed from all their viewpoints.

#include "catalog/indexer.h"
#include "engine/materials.h"
#include "engine/session.h"
#include "library/houses.h"
#include "library/output.h"
#include "library/packs.h"
#include "library/products.h"
#include "library/samplelist.h"
#include "library/scenery.h"
#include "platform/library.h"

#include <QCoreApplication>
#include <QDir>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;
using namespace workshop;

namespace
{
void writeSmallThings(const QString &data, const QString &library)
{
    for (const QString &folder : u"COLOR/99MYCOL TEXTURE/99MYTX PARTS/Door/19ﾄﾞｱ/99MYPRTS PARTS/Window/20窓/99MYPRTS "
                                 u"Changer/内装/99MyStyle Changer/外装/99MyStyle"_s.split(u' '))
        QDir(library).mkpath(folder);
    for (const QString &folder : {u"/COLOR/99MYCOL"_s, u"/TEXTURE/99MYTX"_s}) // so that items can be moved there
        writeText(library + folder + u"/tabname.txt"_s, {u"お気に入り"_s});
    QImage blank(102, 64, QImage::Format_RGB32); // stands for a hit on the web that has no picture
    blank.fill(QColor(222, 219, 213));
    for (const QString &folder : {u"/TEXTURE"_s, u"/PARTS"_s})
        writeFile(library + folder + u"/-.BMP"_s, encoded(blank, "bmp"));
    const QString path = u"%1/%2.rxc"_s.arg(data, DefaultColourName);
    writeFile(path, encoded(Qmi_DrawColorSample(DefaultColour, {64, 64}, Qt::white), "bmp"));
    if (Qmi_SaveColorFile(path, DefaultColour, DefaultColourName) < 0)
        throw LibraryFault(path + u" cannot be written"_s);
}

void writeAll(const QString &data, const QString &pictures)
{
    const Engine engine;
    const QString library = data + u"/library"_s;
    writeFinishes(library);
    writeScenery(library);
    writeSounds(library);
    writeProducts(library);
    writePacks(library);
    writeHouses(data + u"/samples"_s, library, pictures);
    writeSampleList(data + u"/samples"_s);
    writeSmallThings(data, library);
    if (!indexLibrary(library, library + u"/PARTS/index.mdb"_s))
        throw LibraryFault(u"The catalogue cannot be written"_s);
    writeFile(data + u"/library.txt"_s, listOfLibrary(library));
}
} // namespace

int main(int argc, char **argv)
try {
    const QCoreApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    const QString target = QFileInfo(arguments.value(1)).absoluteFilePath();
    if (arguments.size() < 2 || (!QDir(target).isEmpty() && !QFile::exists(target + u"/library.txt"_s)))
        throw LibraryFault(
            u"usage: make-library FOLDER [PICTURES]; the folder is new, or was written by this program"_s);
    // Written beside its place, so that a failure leaves the former one whole.
    const QTemporaryDir work(target + u"-XXXXXX"_s);
    const QString data = work.filePath(u"data"_s);
    if (!work.isValid())
        throw LibraryFault(target + u": "_s + work.errorString());
    writeAll(data, arguments.value(2));
    QDir().rename(target, work.filePath(u"former"_s));
    if (!QDir().rename(data, target))
        throw LibraryFault(target + u" cannot be replaced"_s);
} catch (const std::exception &fault) {
    fprintf(stderr, "%s\n", fault.what());
    return 1;
}
