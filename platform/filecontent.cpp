/*
 * Reads whole files, either strictly or with an empty result for every failure.
 */
#include "platform/filecontent.h"

#include <QFile>

QByteArray contentOf(const QString &path) { return wholeContentOf(path).value_or(QByteArray()); }

std::optional<QByteArray> wholeContentOf(const QString &path)
{
    QFile file(path);
    if (path.isEmpty() || !file.open(QFile::ReadOnly))
        return {};
    QByteArray content = file.readAll();
    // readAll() returns what it got before an error, so the error and the size are both checked.
    // More than the stated size is accepted.
    return file.error() == QFile::NoError && content.size() >= file.size() ? std::optional(std::move(content))
                                                                           : std::nullopt;
}
