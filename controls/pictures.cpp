/*
 * Finds SVG drawings by name, recolours them for the palette and hands them out as icons that are
 * painted on demand. An icon holds just its name and text; at painting, drawing() resolves the
 * name through table(), reads the file once and keeps its bytes. Finished pixmaps go to the
 * application's pixmap cache. Where no drawing is found, up to four characters of the text are
 * painted instead.
 */
#include "controls/pictures.h"

#include <QApplication>
#include <QDirIterator>
#include <QFile>
#include <QIconEngine>
#include <QPainter>
#include <QPalette>
#include <QPixmapCache>
#include <QSvgRenderer>
#include <map>

using namespace Qt::StringLiterals;

namespace
{

const QString folder = u":/pictures/"_s;

/// Drawings are written in these two colours, which become those of the palette in use.
constexpr char ownInk[] = "#333c47", ownAccent[] = "#2f74b5";
constexpr char breezeInk[] = "#232629", breezeAccent[] = "#3daee9";

QString breezeFile(const QString &name)
{
    // The order decides: an earlier search path wins over a later one, then the group, then the
    // size. So an icon of 32 in actions is preferred to one of 22 in places.
    static const QStringList groups = {u"actions"_s, u"places"_s,      u"devices"_s,
                                       u"status"_s,  u"preferences"_s, u"apps"_s};
    QStringList folders = QIcon::themeSearchPaths();
    folders << u"/usr/share/icons"_s;
    for (const QString &place : std::as_const(folders))
        for (const QString &group : groups)
            for (const char *size : {"22", "32", "16"}) {
                const QString path = u"%1/breeze/%2/%3/%4.svg"_s.arg(place, group, QLatin1String(size), name);
                if (QFile::exists(path))
                    return path;
            }
    return {};
}

/// Every known name with its target: a drawing's name, or that of a Breeze icon.
const std::map<QString, QString> &table()
{
    // Filled at the first call and kept until the program ends.
    static const std::map<QString, QString> entries = [] {
        std::map<QString, QString> found;
        QFile list(folder + u"names.txt"_s);
        if (list.open(QIODevice::ReadOnly | QIODevice::Text)) {
            for (const QString &line : QString::fromUtf8(list.readAll()).split(u'\n')) {
                // The line "Open = document-open" is stored as "open" with the target
                // "document-open". Lines without a name before the sign are skipped, and of two
                // lines with the same name the later one counts.
                const qsizetype equals = line.indexOf(u'=');
                if (equals > 0 && !line.startsWith(u'#'))
                    found[line.left(equals).trimmed().toLower()] = line.mid(equals + 1).trimmed();
            }
        }
        // Comes after the list, so that an own drawing replaces an entry of the same name.
        QDirIterator files(folder, {u"*.svg"_s}, QDir::Files, QDirIterator::Subdirectories);
        while (files.hasNext()) {
            // ":/pictures/toolbar/htop.svg" loses the folder and the four characters of ".svg",
            // which leaves "toolbar/htop". The target keeps its letter case, because the file is
            // opened by it.
            const QString name = files.next().mid(folder.size()).chopped(4);
            found[name.toLower()] = name;
        }
        return found;
    }();
    return entries;
}

QByteArray drawing(const QString &name)
{
    static std::map<QString, QByteArray> read;
    const QString key = name.toLower();
    if (const auto known = read.find(key); known != read.end())
        return known->second;
    QByteArray content;
    const auto entry = table().find(key);
    // A name that isn't in the table is tried in lower case as a file name.
    const QString target = entry == table().end() ? key : entry->second;
    QFile file(folder + target + u".svg"_s);
    // The file name becomes empty when Breeze has no such icon either, and the content then stays
    // empty.
    if (!file.exists())
        file.setFileName(breezeFile(target));
    if (!file.fileName().isEmpty() && file.open(QIODevice::ReadOnly))
        content = file.readAll();
    // Empty results are kept as well, so a missing picture isn't searched for again at each
    // painting.
    return read[key] = content;
}

class PictureEngine : public QIconEngine
{
public:
    PictureEngine(const QString &name, const QString &text) : m_name(name), m_text(text) {}

    void paint(QPainter *painter, const QRect &rect, QIcon::Mode mode, QIcon::State) override
    {
        const QPalette colours = QApplication::palette();
        const QColor ink = colours.color(QPalette::WindowText);
        // Lightness runs from 0 to 255; light text means a dark palette.
        const bool dark = ink.lightness() > 128;
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        // Multiplied, so that an opacity already set on the painter still counts: 0.5 becomes
        // 0.16.
        if (mode == QIcon::Disabled)
            painter->setOpacity(painter->opacity() * 0.32);
        if (mode == QIcon::Selected) { // a selected row has the accent colour, in which the drawing would vanish
            painter->setPen(Qt::NoPen);
            painter->setBrush(colours.base());
            painter->drawRoundedRect(rect, 20, 20, Qt::RelativeSize);
        }
        QByteArray svg = drawing(m_name);
        if (svg.isEmpty()) {
            paintText(*painter, rect, ink);
        } else {
            // On a light palette the two Breeze colours become those of the own drawings, so both
            // kinds look alike.
            const QByteArray accent = dark ? "#7dbcf2" : ownAccent;
            for (const char *old : {ownInk, breezeInk})
                svg.replace(old, dark ? ink.name().toLatin1() : QByteArray(ownInk));
            for (const char *old : {ownAccent, breezeAccent})
                svg.replace(old, accent);
            if (dark)
                svg.replace("#ffffff", colours.color(QPalette::Base).name().toLatin1());
            QSvgRenderer renderer(svg);
            renderer.setAspectRatioMode(Qt::KeepAspectRatio);
            renderer.render(painter, rect);
        }
        painter->restore();
    }

    QPixmap pixmap(const QSize &size, QIcon::Mode mode, QIcon::State state) override
    {
        // Holds what tells two results apart, among it the text colour, so a change of palette
        // from dark to light doesn't bring back old pixmaps. The icon state is left out because
        // paint() ignores it.
        const QString key = u"picture %1 %2 %3x%4 %5 %6"_s.arg(m_name, m_text)
                                .arg(size.width())
                                .arg(size.height())
                                .arg(int(mode))
                                .arg(QApplication::palette().color(QPalette::WindowText).name());
        QPixmap picture;
        if (!QPixmapCache::find(key, &picture)) {
            picture = QPixmap(size);
            // A new pixmap has undefined content, which would show through around the drawing.
            picture.fill(Qt::transparent);
            QPainter painter(&picture);
            paint(&painter, {{}, size}, mode, state);
            QPixmapCache::insert(key, picture);
        }
        return picture;
    }

    QPixmap scaledPixmap(const QSize &size, QIcon::Mode mode, QIcon::State state, qreal) override
    {
        return pixmap(size, mode, state);
    }

    QIconEngine *clone() const override { return new PictureEngine(*this); }
    QString key() const override { return u"picture"_s; }
    QString iconName() override { return m_name; }

private:
    /// At most four characters in two rows, which is what can be read in the size of a button.
    void paintText(QPainter &painter, const QRect &rect, const QColor &ink) const
    {
        // Without a text, "toolbar/htop" gives "htop", drawn as "ht" above "op".
        QString text = m_text.isEmpty() ? m_name.section(u'/', -1) : m_text;
        text.remove(u'&').remove(u' ');
        QFont font = QApplication::font();
        // A height of 24 gives 10 pixels, which fits a row of 12. The lower bound of 1 is there
        // because a font can't have a pixel size of 0.
        font.setPixelSize(qMax(1, rect.height() * 9 / 20));
        painter.setFont(font);
        painter.setPen(ink);
        const QRect half(rect.left(), rect.top(), rect.width(), rect.height() / 2);
        // One or two characters are centred in the whole area; more of them need the upper half,
        // and the rest goes below.
        painter.drawText(text.size() > 2 ? half : rect, Qt::AlignCenter, text.left(2));
        if (text.size() > 2)
            painter.drawText(half.translated(0, half.height()), Qt::AlignCenter, text.mid(2, 2));
    }

    QString m_name, m_text;
};

} // namespace

QIcon Pictures::icon(const QString &name, const QString &text) { return QIcon(new PictureEngine(name, text)); }

// Reads the drawing into the cache, so painting it later needs no file.
bool Pictures::exists(const QString &name) { return !drawing(name).isEmpty(); }

// The names come in lower case and sorted, as the map keeps them.
QStringList Pictures::names()
{
    QStringList all;
    for (const auto &[name, target] : table())
        all << name;
    return all;
}
