#pragma once

#include <QBoxLayout>
#include <QListWidget>
#include <QPushButton>

/// A list with a column of commands beside it. The widgets belong to the window that takes `layout`.
struct ListButtons {
    ListButtons(QListWidget *entries, QSize least) : list(entries)
    {
        list->setMinimumSize(least);
        layout->addWidget(list, 1);
        layout->addLayout(buttons);
        buttons->addStretch();
    }
    QPushButton *add(const QString &caption, const std::function<void()> &command) const
    {
        auto *button = new QPushButton(caption);
        button->setAutoDefault(false);
        buttons->insertWidget(buttons->count() - 1, button);
        QObject::connect(button, &QPushButton::clicked, button, command);
        return button;
    }
    /// Usable while a line is chosen.
    void addForRow(const QString &caption, const std::function<void()> &command) const
    {
        QPushButton *button = add(caption, command);
        button->setEnabled(false);
        QObject::connect(list, &QListWidget::itemSelectionChanged, button,
                         [button, entries = list] { button->setEnabled(entries->selectionModel()->hasSelection()); });
    }

    QListWidget *list;
    QHBoxLayout *layout = new QHBoxLayout;
    QVBoxLayout *buttons = new QVBoxLayout;
};
