#pragma once
// What the open and the save dialog share: the folder tree, the path, and a folder's designs as pictures.

#include "dialogs/designfiles.h"

#include <QFutureWatcher>
#include <QWidget>

class QBoxLayout;
class QLabel;
class QLineEdit;
class ThumbnailGrid;
class dir3dkv;
class QTreeWidgetItem;

/// Folders are read on another thread, so that thousands of files or a slow network keep nobody waiting.
/// Files are renamed and deleted by their context menu.
class DesignBrowser : public QWidget
{
    Q_OBJECT
public:
    /// The size of the pictures is kept under the settings key.
    DesignBrowser(const QString &folder, const QString &settingsKey, QWidget *parent);

    void focusPictures();
    QString folder() const { return m_folder; }
    void setFolder(const QString &folder);
    /// Shows only files of these kinds beside the folders.
    void showOnly(const QList<CFileItem::Kind> &kinds);
    /// Folders can be made, and nothing is selected by itself: a marked folder would look like the place to save in.
    void setForSaving();
    /// Goes where a path that is still being typed leads; `open` also activates a file that it names.
    void followTypedPath(bool open);

    /// The selected file; empty while a folder or nothing is selected.
    QString currentFile() const;
    /// As a double click on the selected item, or Enter on a path that was typed.
    void activate();

signals:
    void currentChanged(bool byUser);
    void fileActivated(const QString &path);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QWidget *sizeChoice(const QString &settingsKey);
    void addButton(const QString &picture, const QString &tip, std::function<void()> command);
    void setPictureSize(int pixels);
    /// Afterwards the file is selected, or where it is not there the item of this number.
    void list(const QString &select = {}, int number = 0);
    void fillGrid();
    void showCurrent(bool byUser);
    void makeFolder();
    bool mayChange(const QString &path, const QString &title, const QString &refusal);
    void renameFile();
    void deleteFile();

    dir3dkv *m_tree;
    QTreeWidgetItem *m_samples = nullptr;
    QLineEdit *m_path;
    QBoxLayout *m_bar;
    ThumbnailGrid *m_grid;
    QLabel *m_notice;

    QString m_folder;
    QList<CFileItem::Kind> m_kinds;
    QFutureWatcher<std::vector<CFileItem>> m_listing;
    std::vector<CFileItem> m_items; // those in the grid
    QString m_select;
    int m_selectNumber = 0;
    bool m_saving = false;
};
