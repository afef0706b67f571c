#pragma once
// A tree of the folders on this computer.

#include <QTreeView>

/// Shows the user's own folders and other disks; of the system's folders only those that were asked for.
class dir3dkv : public QTreeView
{
    Q_OBJECT
public:
    explicit dir3dkv(QWidget *parent = nullptr);

    QString folder() const;
    void setFolder(const QString &path); ///< a folder that doesn't exist changes nothing

signals:
    void SelChange(const QString &folder); ///< another folder was chosen, by the user or by the program

private:
    class Folders;
    Folders *m_folders;
};
