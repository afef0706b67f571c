#pragma once
// A small library for the tests of the palette, in the place of the test user's own.

#include "main/palette/libraryfolders.h"
#include "platform/library.h"

#include <QDir>
#include <QImage>

class SmallLibrary
{
public:
    /// The user's library is set aside meanwhile.
    SmallLibrary() { QDir().rename(m_root, m_root + QLatin1String("-aside")); }
    ~SmallLibrary()
    {
        QDir(m_root).removeRecursively();
        QDir().rename(m_root + QLatin1String("-aside"), m_root);
    }

    QString path(const QString &name) const { return m_root + u'/' + name; }
    QString write(const QString &name, const QByteArray &content = {}) const
    {
        QDir().mkpath(path(name).section(u'/', 0, -2));
        QFile file(path(name));
        if (file.open(QFile::WriteOnly))
            file.write(content);
        return path(name);
    }
    /// A file that begins with a picture of one colour, as all files of the palette do.
    QString picture(const QString &name, const QColor &color = Qt::red) const
    {
        QImage image(8, 8, QImage::Format_RGB32);
        image.fill(color);
        image.save(write(name), "BMP");
        return path(name);
    }

private:
    QString m_root = libraryFolder();
};
