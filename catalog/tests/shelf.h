#pragma once
// A small library of the test's own, with the catalogue started on it.

#include "catalog/qx_lib.h"
#include "catalog/settings.h"
#include "platform/codepage.h"
#include "platform/files.h"
#include "platform/usersettings.h"
#include "tests/harness/answers.h"
#include "tests/harness/libraryitems.h"

using namespace Qt::StringLiterals;

inline void PrintTo(const QString &text, std::ostream *out) { *out << qUtf8Printable(text); }

class Shelf : public testing::Test
{
protected:
    Shelf()
    {
        setSetting("Shelf\\Directories", "CommonDataDir", m_folder.path());
        QDir().mkpath(parts);
        QX_InitEx(u"265"_s, database, nullptr, u"Shelf"_s);
    }
    ~Shelf() override { QX_Terminate(); }

    QString path(const QString &below) const { return m_folder.filePath(below); }
    /// The texts are written "メーカー名=ドミバ家具;スタイル=モダン".
    QString part(const QString &below, const QString &texts = {}) const { return writePart(parts + below, texts); }
    void write(const QString &below, const QString &text) const { replaceFile(path(below), toStoredText(text)); }

    /// The names of a list's files without their endings, with blanks between them.
    static QString names(int count, CatalogueResultList list = CatalogueResultList::Selection)
    {
        QStringList all;
        for (int index = 0; index < count; ++index)
            all += QX_GetAt(index, list).FileName.section(u'.', 0, 0);
        return all.join(u' ');
    }
    QString hits(const QString &keyword) const
    {
        return names(QX_FindDB(keyword, parts, SearchKind::Parts, true), CatalogueResultList::Hits);
    }

private:
    const QTemporaryDir m_folder;

protected:
    const QString parts = path(u"PARTS/"_s), database = parts + u"index.mdb"_s;
};
