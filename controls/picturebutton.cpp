/*
 * Sets up flat picture buttons and rules the selection in groups of buttons. A group keeps the
 * states in its own entries: a click goes through click() to SetState(), which applies the rule of
 * the type and the limit, and refresh() then copies the states to the buttons. The group doesn't
 * own its buttons, so they must stay alive while they are in it.
 */
#include "controls/picturebutton.h"

#include "controls/pictures.h"

#include <QSignalBlocker>

PictureButton::PictureButton(const QString &picture, const QString &name, QWidget *parent) : QToolButton(parent)
{
    setIcon(Pictures::icon(picture, name));
    setIconSize({24, 24});
    setAutoRaise(true);
    setToolTip(name);
    setAccessibleName(name);
    setFocusPolicy(Qt::TabFocus);
    // The host flips the state at the press, and the empty nextCheckState() keeps the release from
    // flipping it back.
    connect(this, &QToolButton::pressed, this, [this] {
        if (isTwoState())
            emit Click();
    });
    connect(this, &QToolButton::clicked, this, [this] {
        if (!isTwoState())
            emit Click();
    });
}

int ImageBtnImp::Add(QAbstractButton *button, int command)
{
    m_entries.push_back({button, command});
    connect(button, &QAbstractButton::clicked, this, [this, button] { click(button); });
    refresh();
    return Count() - 1;
}

void ImageBtnImp::Clear()
{
    // Otherwise a click on a removed button could still be reported, with index -1.
    for (const Entry &entry : m_entries)
        disconnect(entry.button, nullptr, this, nullptr);
    m_entries.clear();
}

int ImageBtnImp::Find(const QAbstractButton *button) const
{
    const auto found = std::ranges::find(m_entries, button, &Entry::button);
    return found == m_entries.end() ? -1 : int(found - m_entries.begin());
}

int ImageBtnImp::FindByID(int command) const
{
    const auto found = std::ranges::find(m_entries, command, &Entry::command);
    return found == m_entries.end() ? -1 : int(found - m_entries.begin());
}

QAbstractButton *ImageBtnImp::Control(int index) const
{
    return index >= 0 && index < Count() ? m_entries[index].button : nullptr;
}

int ImageBtnImp::CmdID(int index) const { return index >= 0 && index < Count() ? m_entries[index].command : 0; }

void ImageBtnImp::SetButtonType(Type type)
{
    if (type == m_type)
        return;
    m_type = type;
    // Push leaves the former setting as it was.
    if (type != Push)
        m_cancelable = type == Check;
    ClearAllStates();
}

void ImageBtnImp::SetSelectLimit(int limit)
{
    if (limit < 0)
        return;
    // Going from 3 to 2 unchecks all, as three may be checked by now.
    const bool lower = m_type == Check && limit > 0 && limit < m_limit;
    m_limit = limit;
    if (lower)
        ClearAllStates();
}

int ImageBtnImp::GetState(int index) const { return index >= 0 && index < Count() ? m_entries[index].state : int(Off); }

int ImageBtnImp::Checked(int start) const
{
    if (m_type == Push || start < 0)
        return -1;
    for (int i = start; i < Count(); ++i)
        if (m_entries[i].state == On)
            return i;
    return -1;
}

void ImageBtnImp::ClearAllStates()
{
    for (Entry &entry : m_entries)
        entry.state = Off;
    refresh();
}

void ImageBtnImp::SetState(int index, int state)
{
    if (index < 0 || index >= Count() || state < Off || state > Disabled || (m_type == Push && state == On))
        return;
    // Disabled entries stay disabled when another radio button is checked.
    if (m_type == Radio && state == On)
        for (Entry &entry : m_entries)
            if (entry.state != Disabled)
                entry.state = Off;
    m_entries[index].state = state;
    if (m_type == Check && m_limit > 0) {
        // With a limit of 2, checking the second button disables the rest, and unchecking one of
        // the two sets the rest to Off again.
        const bool full = std::ranges::count(m_entries, int(On), &Entry::state) == m_limit;
        for (Entry &entry : m_entries)
            if (entry.state != On)
                entry.state = full ? Disabled : Off;
    }
    refresh();
}

void ImageBtnImp::click(QAbstractButton *button)
{
    const int index = Find(button);
    const int before = GetState(index);
    // A push button stays Off, and a checked button that can't be unchecked stays On; neither case
    // raises ButtonClicked.
    const int after = m_type == Push ? Off : m_cancelable && before == On ? Off : On;
    if (after != before) {
        SetState(index, after);
        emit ButtonClicked(index, CmdID(index), GetState(index));
    }
    // Needed without a change too, to put back a button that flipped itself.
    refresh();
}

/// The buttons only show the states that are kept here; a click may already have toggled one.
void ImageBtnImp::refresh()
{
    for (const Entry &entry : m_entries) {
        const QSignalBlocker quiet(entry.button);
        // Must come before setChecked(), which does nothing to a button that isn't checkable.
        entry.button->setCheckable(m_type != Push);
        entry.button->setChecked(entry.state == On);
        entry.button->setEnabled(entry.state != Disabled);
    }
}
