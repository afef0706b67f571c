#pragma once
#include <QByteArray>
#include <QString>

/// The whole file; empty when it can't be read.
QByteArray contentOf(const QString &path);
