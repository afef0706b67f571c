#pragma once
#include <QString>

class QWidget;

/// Asks before something goes that somebody has worked for. Enter and Esc keep it.
bool mayLose(QWidget *owner, const QString &title, const QString &question);
