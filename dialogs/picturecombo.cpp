#include "dialogs/picturecombo.h"

#include <QAbstractItemView>
#include <QPainter>

bool CCustomCombo::SetPicture(int state, const QString &path)
{
    if (state < Closed || state > Disabled)
        return false;
    m_pictures[state] = QPixmap(path);
    return true;
}

void CCustomCombo::paintEvent(QPaintEvent *event)
{
    QComboBox::paintEvent(event);
    const QPixmap &picture = m_pictures[!isEnabled() ? Disabled : view()->isVisible() ? Dropped : Closed];
    if (picture.isNull())
        return;
    QRect button = rect().adjusted(2, 2, -2, -2);
    button.setLeft(button.right() + 1 - picture.width());
    QPainter(this).drawPixmap(button, picture);
}
