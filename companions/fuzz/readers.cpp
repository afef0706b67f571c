// Gives any bytes, as a file, to the readers of archives and of catalogue texts. See `run`.

#include "companions/archives.h"
#include "companions/partattributes.h"

#include <QDir>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

extern "C" int LLVMFuzzerTestOneInput(const char *data, size_t size)
{
    qInstallMessageHandler([](QtMsgType, const QMessageLogContext &, const QString &) {});
    const QTemporaryDir work;
    const QString path = work.filePath(u"input"_s), out = work.filePath(u"out"_s);
    QFile file(path);
    if (!QDir().mkdir(out) || !file.open(QFile::WriteOnly) || file.write(data, qint64(size)) < 0 || !file.flush())
        return 0;

    PartAttributes attributes;
    ReadPartAttributes(path, attributes);
    ReadPictureAttributes(path, attributes);

    // Nothing lands outside the folder, and nothing at all after a failure.
    QStringList files;
    const bool unpacked = UnlhaExtract(path, out, &files) == 0;
    const auto entries = [](const QString &folder) {
        return QDir(folder).entryList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot).size();
    };
    if (entries(work.path()) != 2 || entries(out) != (unpacked ? files.size() : 0))
        std::abort();
    return 0;
}
