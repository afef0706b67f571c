#pragma once
#include <QDialog>

class QLineEdit;

/// Asks for the new name of a file. It only edits the text: the caller checks it and renames.
class CRenameDialog : public QDialog
{
public:
    CRenameDialog(const QString &oldName, QWidget *parent);
    QString newName() const;

private:
    QLineEdit *m_name;
};
