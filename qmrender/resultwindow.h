#pragma once
// The window in which the picture appears and refines, with progress, stop and save.

#include "qmrender/tracer/rendering.h"

#include <QElapsedTimer>
#include <QWidget>
#include <thread>

class QLabel;
class QProgressBar;
class QPushButton;

namespace qmrender
{

class ResultWindow : public QWidget
{
public:
    /// Begins at once. `sound` is played when the picture is done; it may be empty.
    ResultWindow(engine::RenderScene scene, const Order &order, const QString &sound);
    ~ResultWindow() override;

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    class Canvas;
    void work(const Order &order);
    void showProgress(double done);
    void showPicture(const QImage &picture);
    void finish(const QImage &picture);
    bool save();
    void dropKept();

    const engine::RenderScene m_scene;
    const QString m_sound;
    Canvas *m_canvas;
    QLabel *m_status;
    QProgressBar *m_progress;
    QPushButton *m_stopButton, *m_saveButton;
    QElapsedTimer m_clock;
    bool m_unsaved = false; // a finished picture that the user has not saved
    QString m_kept;         // its file until then: however the program ends, the work of an hour is not lost
    std::atomic<bool> m_stop = false;
    std::jthread m_worker;
};

} // namespace qmrender
