#pragma once
// A tree of the folders on this computer.

#include <QTreeWidget>

/// Begins with the user's own folders, the computer with its drives, and the shares of the network. Of the system's
/// folders it shows only those that were asked for. Folders are read on other threads, whenever they are unfolded.
class dir3dkv : public QTreeWidget
{
    Q_OBJECT
public:
    explicit dir3dkv(QWidget *parent = nullptr);

    QString folder() const;
    void setFolder(const QString &path); ///< a folder that doesn't exist changes nothing
    /// One more place where paths begin, behind the user's own folders.
    QTreeWidgetItem *addPlace(const QString &name, const QString &path);

signals:
    void SelChange(const QString &folder); ///< another folder was chosen, by the user or by the program

private:
    QTreeWidgetItem *addNode(QTreeWidgetItem *parent, const QString &name, const QString &path, int row = -1);
    QTreeWidgetItem *nodeBelow(QTreeWidgetItem *parent, const QString &name);
    void read(QTreeWidgetItem *node);
    void fill(QTreeWidgetItem *node, const QStringList &names);

    QList<QTreeWidgetItem *> m_places; // where paths begin
    QTreeWidgetItem *m_computer;
    QIcon m_picture;
};
