#pragma once
// A folder tree beside the small pictures of one kind of file: the heart of the windows that choose a texture, a
// model, a background or a reflection.

#include <QWidget>

class QLabel;
class ThumbnailGrid;
class dir3dkv;

/// Listing opens no file; the pictures in sight are read on other threads.
class PictureBrowser : public QWidget
{
    Q_OBJECT
public:
    /// `patterns` such as "*.qtb" ignore letter case.
    PictureBrowser(const QStringList &patterns, const QSize &cell, QWidget *parent = nullptr);

    void focusPictures();
    void setPatterns(const QStringList &patterns);
    void setCellSize(const QSize &cell);
    QString folder() const { return m_folder; }
    /// False, and no change, when there is no such folder.
    bool setFolder(const QString &folder);

    /// Empty while nothing is selected.
    QString selectedFile() const;
    /// Goes to the file's folder; with an empty path nothing is selected. Raises no signal.
    void selectFile(const QString &path);

signals:
    /// The user selected a file, or another list has taken the selection away.
    void selectionChanged();
    void activated();
    void dragged();

private:
    void list();
    void showPath();

    QStringList m_patterns;
    QString m_folder;
    dir3dkv *m_tree;
    QLabel *m_path;
    ThumbnailGrid *m_grid;
};

/// Longer pictures are not even read.
inline constexpr int LongestPictureSide = 16384;

/// A file's picture within the size, or that of its ready-made small copy (".qbs"); null when it has none.
QImage smallPicture(const QString &path, const QSize &size);
