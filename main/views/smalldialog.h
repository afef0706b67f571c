#pragma once

#include <QBoxLayout>
#include <QDialog>
#include <QDialogButtonBox>
#include <QPushButton>

/// A column of widgets above a row of buttons.
struct SmallDialog : QDialog {
    SmallDialog(QWidget *owner, const QString &title, const QList<QWidget *> &content, const QString &accept,
                const QString &reject = QStringLiteral("キャンセル"))
        : QDialog(owner), buttons(new QDialogButtonBox), ok(buttons->addButton(accept, QDialogButtonBox::AcceptRole))
    {
        setWindowTitle(title);
        buttons->addButton(reject, QDialogButtonBox::RejectRole);
        auto *column = new QVBoxLayout(this);
        for (QWidget *widget : content)
            column->addWidget(widget);
        column->addSpacing(6);
        column->addWidget(buttons);
        ok->setDefault(true);
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    }
    /// Where the first button takes something away, it has to be chosen: Enter leaves all as it is.
    void leaveByEnter()
    {
        ok->setDefault(false);
        static_cast<QPushButton *>(buttons->buttons().last())->setDefault(true);
    }

    QDialogButtonBox *buttons;
    QPushButton *ok;
};
