/*
 * Shows a perspective pane in a modal window without a frame and waits until it is closed.
 * ShowForFullScreen() shows the window, lets OnCreate set it up and then runs the dialog's loop.
 * Closing goes through done(), which calls OnClose and leaves the result to be read.
 */
#include "main/views/renderform.h"

#include "main/foundation/state.h"

#include <QBoxLayout>
#include <QGuiApplication>
#include <QLabel>
#include <QScreen>

static QRect placed(QRect area, RenderPlacement placement, const QWidget *reference)
{
    using enum RenderPlacement;
    const bool byReference = reference && (placement == OverReference || placement == AsReference);
    const QRect around = byReference ? QRect(reference->mapToGlobal(QPoint()), reference->size())
                                     : QGuiApplication::primaryScreen()->geometry();
    if (placement == AsReference || placement == WholeScreen)
        return around;
    if (placement != AsGiven)
        area.moveCenter(around.center());
    return area;
}

RenderForm::RenderForm(const QRect &area, RenderPlacement placement, bool topmost, QWidget *owner, QWidget *reference)
    : QDialog(owner, Qt::Dialog | Qt::FramelessWindowHint), m_view(new PaneView(PanePerspective)),
      m_message(new QLabel(m_view))
{
    setWindowFlag(Qt::WindowStaysOnTopHint, topmost);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(m_view);
    m_message->setAutoFillBackground(true);
    m_message->setMargin(6);
    m_message->move(16, 16);
    m_message->hide();
    setGeometry(placed(area, placement, reference ? reference : owner));
    setModal(true);
}

RenderForm::Result RenderForm::ShowForFullScreen()
{
    show();
    // OnCreate runs with the window already shown. If it refuses, or closes the window itself,
    // m_closed is set and exec() is skipped, which would otherwise show the window again and wait.
    if (OnCreate && !OnCreate())
        done(Ended);
    return (m_closed ? result() : exec()) == Escaped ? Escaped : Ended;
}

void RenderForm::showMessage(const QString &text)
{
    m_message->setText(text);
    m_message->adjustSize();
    m_message->setVisible(!text.isEmpty());
}

void RenderForm::keyReleaseEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape && !event->modifiers().testFlag(Qt::ShiftModifier))
        done(Escaped);
}

void RenderForm::done(int result)
{
    // A second call is ignored, so OnClose runs once and the first result stands.
    if (std::exchange(m_closed, true))
        return;
    QDialog::done(result);
    if (OnClose)
        OnClose();
}
