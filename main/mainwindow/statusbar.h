#pragma once
// The status bar: guidance at the left, what the user works on at the right.

#include <QIcon>
#include <QStatusBar>
#include <array>

class QLabel;

enum class StatusPanel { Message, CurrentParts, Selection, GridInterval, BaseSize };

class MainStatusBar : public QStatusBar
{
    Q_OBJECT
public:
    explicit MainStatusBar(QWidget *parent);

    QString text(StatusPanel panel) const;
    /// A panel without text and picture takes no room.
    void setText(StatusPanel panel, const QString &text, const QIcon &icon = {});

private:
    struct Panel {
        QLabel *picture, *text;
    };
    std::array<Panel, 5> m_panels;
};
