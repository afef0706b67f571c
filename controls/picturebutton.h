#pragma once
// Buttons that show a picture, alone or as a group with a rule of selection.

#include <QToolButton>
#include <QVariant>

/// A push button reports Click after a click; a two-state button reports it at the press and leaves it to its host
/// to flip the pressed state. With the keyboard: Tab and Space.
class PictureButton : public QToolButton
{
    Q_OBJECT
public:
    /// The name is also the tool tip, and the text where the picture is missing.
    explicit PictureButton(const QString &picture, const QString &name, QWidget *parent = nullptr);

    void setTwoState(bool on) { setCheckable(on); }
    bool isTwoState() const { return isCheckable(); }
    void setPressed(bool on) { setChecked(on); } ///< raises no Click
    bool isPressed() const { return isChecked(); }

signals:
    void Click();

protected:
    void nextCheckState() override {}
};

/// Turns buttons into a group of push buttons, check buttons with a limit, or buttons of which only one is checked.
/// Entries are numbered from 0 in the order in which they are added; calls with other numbers change nothing.
class ImageBtnImp : public QObject
{
    Q_OBJECT
public:
    enum Type { Push = 0, Check = 1, Radio = 2 };
    enum State { Off = 0, On = 1, Disabled = 2 };

    using QObject::QObject;

    int Add(QAbstractButton *button, int command);
    void Clear();
    int Count() const { return int(m_entries.size()); }
    int Find(const QAbstractButton *button) const; ///< -1 for none
    int FindByID(int command) const;
    QAbstractButton *Control(int index) const;
    int CmdID(int index) const;

    void SetButtonType(Type type); ///< a new type unchecks all; Check allows unchecking by a click, Radio does not
    Type ButtonType() const { return m_type; }
    void SetSelectLimit(int limit); ///< most buttons that may be checked, 0 for no limit
    int SelectLimit() const { return m_limit; }
    void SetCancelabled(bool on) { m_cancelable = on; } ///< a click on a checked button unchecks it
    bool Cancelabled() const { return m_cancelable; }

    int GetState(int index) const;
    void SetState(int index, int state); ///< raises no signal
    void ClearAllStates();
    int Checked(int start = 0) const; ///< the first checked button from there on, -1 for none

signals:
    void ButtonClicked(int index, int command, int state); ///< a click changed a button's state

private:
    struct Entry {
        QAbstractButton *button;
        int command;
        int state = Off;
    };
    void click(QAbstractButton *button);
    void refresh();

    std::vector<Entry> m_entries;
    Type m_type = Push;
    int m_limit = 0;
    bool m_cancelable = true;
};
