/*
 * Makes sure that the preview folder exists and removes old print pictures from it, giving up
 * silently without a work folder.
 */
#include "main/output/outputrange.h"

#include "main/foundation/workfolder.h"

#include <QDir>

using namespace Qt::StringLiterals;

void OutPutRange::Reset()
{
    const QString work = workFolder();
    QDir folder(work + u"/RangePreview"_s);
    if (work.isEmpty() || !folder.mkpath(u"."_s))
        return;
    for (const QString &file : folder.entryList({u"~PrintImage*.bmp"_s}, QDir::Files))
        folder.remove(file);
}
