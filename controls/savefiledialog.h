#pragma once
#include <QFileDialog>

/// Asks where a file is to be written.
class SaveFileDialog : public QFileDialog
{
public:
    /// It begins with `proposed`, a whole path, or where no file can be made there, with the same name elsewhere. The
    /// types are like "PNG (*.png)"; each has one ending.
    SaveFileDialog(QWidget *owner, const QString &title, const QString &proposed, const QStringList &types,
                   int type = 0);
    /// Empty after cancel. The name has an ending, and the user has agreed that an existing file is replaced.
    QString ask();

private:
    const QStringList m_types;
};

/// With Japanese quotes in its name: file dialogs end a name at the others. For each that a file dialog begins with.
QString asProposed(const QString &path);

/// A name that has the ending of none of the types, as "家1.2", gets that of the chosen one.
QString withEnding(const QString &path, const QStringList &types, const QString &chosen);
