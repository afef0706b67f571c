#pragma once
// Everyday words for what the catalogue's texts call otherwise. All are in search form.

#include <QStringList>

/// What the texts may say for this word, besides itself; null when it is none that is known here.
const QStringList *meaningsOf(const QString &word);
