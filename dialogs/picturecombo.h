#pragma once
#include <QComboBox>

/// A drop-down list whose button shows a picture. In a state without one it has the usual arrow.
class CCustomCombo : public QComboBox
{
public:
    enum State { Closed = 0, Dropped = 1, Disabled = 2 };
    /// False for a number that is no state.
    bool SetPicture(int state, const QString &path);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QPixmap m_pictures[3];
};
