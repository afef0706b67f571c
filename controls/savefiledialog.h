#pragma once
#include <QFileDialog>

/// Asks where a file is to be written.
class SaveFileDialog : public QFileDialog
{
public:
    /// It begins with `proposed`, a whole path. The types are like "PNG (*.png)"; each has one ending.
    SaveFileDialog(QWidget *owner, const QString &title, const QString &proposed, const QStringList &types,
                   int type = 0);
    /// Empty after cancel. The name has the ending of one of the types: where it was typed without one, as "家1.2",
    /// it gets that of the chosen type. The user has agreed that an existing file is replaced.
    QString ask();

private:
    const QStringList m_types;
};
