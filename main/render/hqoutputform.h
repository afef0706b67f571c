#pragma once
// The dialog before a high-quality image: its size, and a sound for its end.

#include <QSize>
#include <QString>
#include <optional>

class QWidget;

namespace HQOutputForm
{
constexpr QSize Smallest(16, 16), Largest(800, 600);

struct Choice {
    QSize size;
    bool playSound = false;
    QString soundFile;
};

/// The size that is offered for a pane: no larger than the largest, in the same proportions.
QSize limited(QSize pane);
/// Nothing after cancel.
std::optional<Choice> Execute(QWidget *owner, QSize pane);
} // namespace HQOutputForm
