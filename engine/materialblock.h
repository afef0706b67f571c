#pragma once
// The attributes behind the bitmap of a material file: product information, surface values, a colour.
// The same bytes are the material data of colours and textures in the scene.

#include "engine/materials.h"

#include <QByteArrayView>
#include <QIODevice>

/// Textures that show eight tatami tell the side of half a mat, in mm.
inline const QString HalfMat = QStringLiteral("半畳");

class MaterialBlock
{
public:
    enum Class { Product = 1, Surface = 2 };
    enum Kind { Text = 1, Integer = 2, Binary = 4 };

    /// Empty when the bytes hold no sound block. Bytes behind it don't matter.
    static std::optional<MaterialBlock> read(QByteArrayView bytes);
    /// What every file has: no price, counted in tallies.
    static MaterialBlock standard();
    QByteArray bytes() const;

    std::optional<QString> text(const QString &name) const;
    std::optional<int> integer(const QString &name) const;
    /// Picture files that show the material in use, as many as the block counts; a damaged one is empty.
    QList<QByteArray> photos() const;

    /// An empty text is not stored.
    void setText(const QString &name, const QString &text);
    void setInteger(const QString &name, int number);
    /// A picture file that shows the material in use.
    void addPhoto(const QByteArray &file);

    bool isColor() const;
    /// The colour of a colour file; a texture's surface values make one too.
    ColorRecord color() const;
    QString name() const;
    void setColor(const ColorRecord &record, const QString &name);

    std::optional<TextureFileMapping> mapping() const;
    std::optional<TextureSurface> surface() const;
    bool highlight(Color3 &specular, Color3 &emission, double &sharpness) const;
    void setMapping(const TextureFileMapping &mapping);
    void setSurface(const TextureSurface &surface);
    void setHighlight(const Color3 &specular, const Color3 &emission, double sharpness);

private:
    struct Tag {
        int tagClass = Product, kind = Text;
        QString name;
        int number = 0;
        QByteArray value;
    };
    const Tag *find(int tagClass, int kind, const QString &name) const;
    void set(Tag tag);

    std::vector<Tag> m_tags; // a later one of the same name counts
    QByteArray m_stored;     // the block as it was read, until something changes
};

/// What follows a file's bitmap. Behind a picture of another kind, it is followed by its length and a mark.
QByteArray materialDataOf(QIODevice &file);
QByteArray withMaterialData(const QByteArray &picture, const QByteArray &data);

/// The layout in which files and scripts keep a colour, 68 bytes.
QByteArray packColor(const ColorRecord &record);
