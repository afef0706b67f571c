/*
 * Asks before work is lost, and treats closing the question like the careful answer.
 */
#include "controls/maylose.h"

#include <QMessageBox>

using namespace Qt::StringLiterals;

bool mayLose(QWidget *owner, const QString &title, const QString &question)
{
    QMessageBox box(QMessageBox::Question, title, question, QMessageBox::Yes | QMessageBox::No, owner);
    box.setTextFormat(Qt::PlainText); // names may look like HTML
    box.setDefaultButton(QMessageBox::No);
    return box.exec() == QMessageBox::Yes;
}

void closeAfterQuestion(QDialog &window)
{
    const auto answer =
        QMessageBox::question(&window, u"設定保存確認"_s, u"設定は変更されています。設定を保存しますか？"_s,
                              QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel);
    // On Cancel the window stays open; otherwise its result tells the caller whether to save, as
    // nothing is stored here.
    if (answer != QMessageBox::Cancel)
        window.done(answer == QMessageBox::Yes ? QDialog::Accepted : QDialog::Rejected);
}
