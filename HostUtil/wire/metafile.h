#pragma once
// Writes an enhanced metafile (EMF) of lines, circles, texts and pictures. Places are logical units with y upwards.

#include "HostUtil/wire/wire.h"

#include <QImage>
#include <QRect>

class Metafile
{
public:
    struct Mapping {
        int logical, dots;  ///< so many logical units make so many dots
        QPoint upperLeft;   ///< the logical place of dot 0, 0
        double dotsPerInch; ///< of the device that the file names
    };
    explicit Metafile(const Mapping &mapping);

    /// Makes the file's bounds reach the places, as all that is drawn does by itself. Gives their box in dots.
    QRect cover(std::initializer_list<QPoint> places);
    void setPen(int width, WireColour colour);
    void line(QPoint from, QPoint to);
    void ellipse(QPoint corner, QPoint opposite);
    void picture(const QImage &image, QPoint lowerLeft, QPoint upperRight);
    /// One line from its upper left corner; each byte of code page 932 takes half the font's height.
    void text(const QString &line, QPoint corner, const WireFont &font, WireColour colour);

    /// In dots, both ends included.
    QRect bounds() const { return m_bounds; }
    QByteArray bytes() const;

private:
    /// With -1 y runs downwards.
    void setSenseOfY(int sense);
    void record(quint32 type, std::initializer_list<qint32> numbers, const QByteArray &rest = {});
    /// Makes an object, selects it and deletes the former one of its kind.
    void replace(int &current, int first, quint32 type, const QByteArray &description);

    const Mapping m_mapping;
    QByteArray m_records;
    int m_count = 0, m_sense = 1;
    QRect m_bounds;
    int m_pen = 0, m_font = 0; // numbers of the selected objects
    QByteArray m_fontRecord;
};
