#include "controls/maylose.h"

#include <QMessageBox>

bool mayLose(QWidget *owner, const QString &title, const QString &question)
{
    QMessageBox box(QMessageBox::Question, title, question, QMessageBox::Yes | QMessageBox::No, owner);
    box.setTextFormat(Qt::PlainText); // names may look like HTML
    box.setDefaultButton(QMessageBox::No);
    return box.exec() == QMessageBox::Yes;
}
