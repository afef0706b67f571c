#pragma once
#include <QWidget>

class QPushButton;

namespace proppane
{

/// A card without a title bar above all other windows. Neither it nor its buttons ever take the keyboard.
class FloatingWindow : public QWidget
{
    Q_OBJECT
public:
    explicit FloatingWindow(const QString &title, QWidget *parent = nullptr);

protected:
    QPushButton *newButton(const QString &caption, const std::function<void()> &command);
    /// With this bottom left corner, but moved as far as it takes to lie wholly on a screen.
    void place(QPoint corner, QSize size);
    void paintEvent(QPaintEvent *) override;
};

/// Moved onto the screen that holds its corner, else onto one that it touches, else to the middle of the first.
QRect FitToMonitors(QRect window, const QList<QRect> &screens);

} // namespace proppane
