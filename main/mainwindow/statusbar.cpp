/*
 * Gives each value of StatusPanel a frame with a picture label and a text label, made once in the
 * constructor and afterwards only refilled, shown or hidden by setText(). The number of the
 * enumerator is the index into m_panels, so the array needs one entry for each enumerator.
 */
#include "main/mainwindow/statusbar.h"

#include <QHBoxLayout>
#include <QLabel>

MainStatusBar::MainStatusBar(QWidget *parent) : QStatusBar(parent)
{
    setSizeGripEnabled(false);
    for (int i = 0; i < int(m_panels.size()); ++i) {
        auto *frame = new QWidget(this);
        auto *row = new QHBoxLayout(frame);
        row->setContentsMargins(8, 0, 8, 0);
        row->setSpacing(4);
        m_panels[i] = {new QLabel(frame), new QLabel(frame)};
        row->addWidget(m_panels[i].picture);
        row->addWidget(m_panels[i].text, 1);
        m_panels[i].text->setTextFormat(Qt::PlainText); // names come from files
        const bool guidance = StatusPanel(i) == StatusPanel::Message;
        m_panels[i].text->setMinimumWidth(1); // a long text must not widen the window
        addWidget(frame, guidance ? 1 : 0);
        setText(StatusPanel(i), {});
    }
}

QString MainStatusBar::text(StatusPanel panel) const { return m_panels[int(panel)].text->text(); }

void MainStatusBar::setText(StatusPanel panel, const QString &text, const QIcon &icon)
{
    const Panel &labels = m_panels[int(panel)];
    labels.text->setText(text);
    labels.picture->setPixmap(icon.pixmap(16, 16));
    labels.picture->setVisible(!icon.isNull());
    // The whole frame is hidden, not just its labels, so that its margins take no room either. The
    // message panel stays even when empty, as it is the one that stretches.
    labels.text->parentWidget()->setVisible(panel == StatusPanel::Message || !text.isEmpty() || !icon.isNull());
}
