#include "dialogs/renamedialog.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>

using namespace Qt::StringLiterals;

CRenameDialog::CRenameDialog(const QString &oldName, QWidget *parent) : QDialog(parent), m_name(new QLineEdit(oldName))
{
    setWindowTitle(u"名前の変更"_s);
    auto *old = new QLabel(oldName);
    old->setTextFormat(Qt::PlainText);
    m_name->setMinimumWidth(280);
    m_name->selectAll();
    auto *buttons = new QDialogButtonBox;
    buttons->addButton(u"OK"_s, QDialogButtonBox::AcceptRole);
    buttons->addButton(u"キャンセル"_s, QDialogButtonBox::RejectRole);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto *form = new QFormLayout(this);
    form->addRow(u"元の名前:"_s, old);
    form->addRow(u"新しい名前(&N):"_s, m_name);
    form->addRow(buttons);
}

QString CRenameDialog::newName() const { return m_name->text(); }
