#pragma once
// A dialog of bound fields with its row of buttons: commands at the left, OK and cancel at the right.

#include "controls/fieldset.h"

#include <QDialog>

class QDialogButtonBox;
class QPushButton;
class QVBoxLayout;

class FieldDialog : public QDialog
{
public:
    explicit FieldDialog(QWidget *parent);

    FieldSet &fields() { return m_fields; }
    QPushButton *addButton(const QString &caption, std::function<void()> command);
    /// The last step of building: the fields show their values, and Tab goes through them as they are laid out.
    /// Without `enterCloses`, Enter in a number field only takes the number.
    void setContent(QVBoxLayout *content, bool enterCloses);
    /// The upper left corner without the window's frame, whose size is unknown before it is shown.
    void putAt(QPoint corner) { setGeometry({corner, sizeHint()}); }

    /// Shows it modally. True after OK, which closes only when every number was right.
    bool Execute() { return exec() == Accepted; }
    void done(int result) override;

protected:
    /// Whether the user has drawn something here that belongs to nothing else yet. Esc and the close box then ask
    /// before it goes; only the cancel button doesn't.
    virtual bool holdsWork() const { return false; }
    bool eventFilter(QObject *watched, QEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

    FieldSet m_fields;

private:
    QDialogButtonBox *m_buttons;
    QPushButton *m_ok;
    bool m_enterCloses = true;
};
