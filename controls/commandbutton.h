#pragma once

#include <QPushButton>

/// A button among the fields of a dialog. Enter goes on meaning OK after it was clicked.
template <class Command> QPushButton *commandButton(const QString &caption, Command command)
{
    auto *button = new QPushButton(caption);
    button->setAutoDefault(false);
    QObject::connect(button, &QPushButton::clicked, button, [command] { command(); });
    return button;
}
