#pragma once
#include <QString>

class QDialog;
class QWidget;

/// Asks before something goes that somebody has worked for. Enter and Esc keep it.
bool mayLose(QWidget *owner, const QString &title, const QString &question);

/// By the close box or Esc of a window in which somebody has worked: that is kept or dropped as he says, or he goes on.
void closeAfterQuestion(QDialog &window);
