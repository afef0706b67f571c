#pragma once
// A tree of the folders on this computer.

#include <QTreeView>

class QFileSystemModel;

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
    QFileSystemModel *m_folders;
};
