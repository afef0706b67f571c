/*
 * Renders a picture on a worker thread and shows it growing in a window, where it can be stopped
 * and saved. The worker never touches a widget: progress, interim pictures and the end reach the
 * window's thread as queued calls, in the order of their posting. The other way goes one atomic
 * flag, which the stop button and the destructor set and the renderer is given. A completed
 * picture is written to a provisional file before its end is reported; that file goes when the
 * user saves elsewhere or declines to save.
 */
#include "qmrender/resultwindow.h"

#include "controls/savefiledialog.h"
#include "formats/picturetype.h"
#include "platform/newfile.h"
#include "platform/system.h"
#include "platform/threads.h"
#include "platform/usersettings.h"
#include "qmrender/picturefile.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace qmrender
{

namespace
{
constexpr int ProgressSteps = 1000;

QString durationText(double seconds)
{
    // Never shows 0 seconds. Rounding comes before the split, so 59.6 becomes 60 and reads as 1
    // minute 0 seconds, and 125.2 as 2 minutes 5 seconds.
    const int whole = std::max(int(std::lround(seconds)), 1);
    return whole < 60 ? u"%1秒"_s.arg(whole) : u"%1分%2秒"_s.arg(whole / 60).arg(whole % 60);
}

/// The seconds of an estimate would only jump about.
QString estimateText(double seconds)
{
    // The limit is where rounding would give 60 seconds: 59.4 still reads as 59 seconds, 59.5
    // already as 1 minute.
    return seconds < 59.5 ? durationText(seconds) : u"%1分"_s.arg(std::lround(seconds / 60));
}

QString pictureFolder()
{
    return folderToSaveIn(
        {storedText("Directories", "ImageDir"), QStandardPaths::writableLocation(QStandardPaths::PicturesLocation)});
}

/// Where the user saves his pictures, for there he finds it. Empty when it can't be written.
QString keep(const QImage &picture)
{
    // The ending also makes packPicture encode as PNG, whatever ending the user prefers for his
    // own files.
    const QString path = pictureFolder() + u"/高画質イメージ（未保存）.png"_s;
    const QByteArray content = packPicture(picture, path);
    return content.isEmpty() ? QString() : addFile(path, content);
}
} // namespace

/// Shows the picture in its own size, or smaller where there is no room.
class ResultWindow::Canvas : public QWidget
{
public:
    explicit Canvas(QSize size) : m_size(size) { setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding); }
    QSize sizeHint() const override { return fitted(screen()->availableSize() * 0.8).expandedTo({480, 240}); }
    QImage picture;

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.fillRect(rect(), QColor(48, 52, 58));
        QRect area({}, fitted(size()));
        area.moveCenter(rect().center());
        // Scaled to device pixels, but not beyond the picture's own: an area of 400×300 at a ratio
        // of 2 gets 800×600 pixels, so it stays sharp on a dense screen.
        if (!picture.isNull())
            painter.drawImage(area, picture.scaled((area.size() * devicePixelRatio()).boundedTo(m_size),
                                                   Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    }

private:
    // Bounding the room first keeps a small picture from being enlarged. 4000×3000 in a room of
    // 1000×900 becomes 1000×750.
    QSize fitted(QSize room) const { return m_size.scaled(room.boundedTo(m_size), Qt::KeepAspectRatio); }
    const QSize m_size;
};

// The widgets are made without a parent; the layouts put them under this window, which then
// deletes them.
ResultWindow::ResultWindow(engine::RenderScene scene, const Order &order, const QString &sound)
    : m_scene(std::move(scene)), m_sound(sound), m_canvas(new Canvas(order.size)),
      m_status(new QLabel(u"準備しています…"_s)), m_progress(new QProgressBar),
      m_stopButton(new QPushButton(u"中止(&A)"_s)), m_saveButton(new QPushButton(u"保存(&S)..."_s))
{
    setWindowTitle(u"高画質イメージ (%1×%2)"_s.arg(order.size.width()).arg(order.size.height()));
    m_progress->setRange(0, ProgressSteps);
    m_progress->setValue(0);
    m_progress->setTextVisible(false);
    m_progress->setFixedWidth(140);
    m_saveButton->setEnabled(false);
    auto *closeButton = new QPushButton(u"閉じる(&C)"_s);
    auto *bar = new QHBoxLayout;
    bar->setContentsMargins(10, 2, 10, 8);
    bar->addWidget(m_progress);
    bar->addWidget(m_status, 1);
    for (QPushButton *button : {m_stopButton, m_saveButton, closeButton}) {
        button->setAutoDefault(true); // outside a dialog, Enter would not press it
        bar->addWidget(button);
    }
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_canvas);
    layout->addLayout(bar);
    resize(sizeHint());

    connect(m_stopButton, &QPushButton::clicked, this, [this] { m_stop = true; });
    connect(m_saveButton, &QPushButton::clicked, this, &ResultWindow::save);
    connect(closeButton, &QPushButton::clicked, this, &QWidget::close);
    new QShortcut(QKeySequence::Save, this, [this] { m_saveButton->click(); });
    // Escape stops while the render runs. Once finish has disabled the stop button, the same key
    // closes the window.
    new QShortcut(QKeySequence::Cancel, this,
                  [=, this] { (m_stopButton->isEnabled() ? m_stopButton : closeButton)->click(); });
    m_clock.start();
    // Comes last, when all that the worker's calls will use exists. The order is copied, for the
    // caller's may be gone while the thread still runs. The stop token is ignored, since the
    // renderer watches m_stop.
    m_worker = startThread([this, order](std::stop_token) { work(order); });
}

ResultWindow::~ResultWindow()
{
    // Must be set before the next line, which joins the thread and would otherwise wait for the
    // whole render. Calls still queued for this window are dropped by Qt.
    m_stop = true;
    m_worker = {}; // ends before the rest
}

/// On the worker's thread.
void ResultWindow::work(const Order &order)
{
    // With the window as context, the call runs in the window's thread. It runs after the callback
    // has returned, so what it needs is captured by value.
    const auto post = [this](auto call) { QMetaObject::invokeMethod(this, call, Qt::QueuedConnection); };
    // Stays null when memory runs out, which finish reports to the user.
    QImage result;
    try {
        result = qmrender::render(m_scene, order, m_stop,
                                  {[&](double done) { post([this, done] { showProgress(done); }); },
                                   [&](const QImage &picture) { post([this, picture] { showPicture(picture); }); }});
    } catch (const std::bad_alloc &) {
    }
    // Encoded and written here, so that the window stays responsive meanwhile. A stopped picture
    // is not kept.
    const QString kept = result.isNull() || m_stop ? QString() : keep(result);
    // m_kept is set in the window's thread, where save and closeEvent use it too, so it needs no
    // lock.
    post([this, result, kept] {
        m_kept = kept;
        finish(result);
    });
}

void ResultWindow::showProgress(double done)
{
    m_progress->setValue(int(done * ProgressSteps));
    // Assumes a steady pace: 30 s for the first quarter leave 30 * 0.75 / 0.25 = 90 s. At done = 0
    // this is no usable number, but it is read only from 0.04 on.
    const double left = double(m_clock.elapsed()) / 1000 * (1 - done) / done;
    m_status->setText(done < 0.04 ? u"レンダリング中"_s : u"レンダリング中　残り約%1"_s.arg(estimateText(left)));
}

void ResultWindow::showPicture(const QImage &picture)
{
    m_canvas->picture = picture;
    m_canvas->update();
    // Even an interim picture can be saved. finish sets m_unsaved anew, so the completed one still
    // counts as unsaved.
    m_saveButton->setEnabled(true);
}

void ResultWindow::finish(const QImage &picture)
{
    m_stopButton->setEnabled(false);
    m_progress->hide();
    if (picture.isNull())
        return m_status->setText(u"メモリが足りません。出力サイズを小さくしてください。"_s);
    showPicture(picture);
    m_saveButton->setFocus();
    // A stopped picture can still be saved, but closing the window will not ask about it.
    m_unsaved = !m_stop;
    const QString time = durationText(double(m_clock.elapsed()) / 1000);
    m_status->setText((m_stop ? u"中止しました（%1）"_s : u"完了しました（%1）"_s).arg(time));
    if (m_stop)
        return;
    QApplication::alert(this);
    if (!m_sound.isEmpty())
        Qmi_PlaySound(m_sound, 0);
}

bool ResultWindow::save()
{
    // The order must match that of the filters below, as the index preselects one of them.
    const int type = int(QStringList{u"png"_s, u"jpg"_s, u"bmp"_s}.indexOf(pictureEnding()));
    SaveFileDialog dialog(this, u"イメージの保存"_s, pictureFolder() + u"/高画質イメージ."_s + pictureEnding(),
                          {u"PNG (*.png)"_s, u"JPEG (*.jpg)"_s, u"ビットマップ (*.bmp)"_s}, type);
    // A failed write asks for another path; only an empty path, from a cancelled dialog, ends the
    // loop without a saved file.
    for (QString path; !(path = dialog.ask()).isEmpty();) {
        if (savePicture(m_canvas->picture, path)) {
            setSetting("Directories", "ImageDir", QFileInfo(path).path());
            keepPictureEnding(path);
            m_unsaved = false;
            // If the user chose the provisional file itself, it is now his saved picture and must
            // stay.
            if (path != m_kept)
                dropKept();
            m_status->setText(u"保存しました"_s);
            return true;
        }
        QMessageBox::warning(this, u"イメージの保存"_s, u"「%1」\nを保存できませんでした。"_s.arg(path));
    }
    return false;
}

void ResultWindow::dropKept()
{
    // The path is cleared along with the removal, so a second call does nothing.
    if (!m_kept.isEmpty())
        QFile::remove(std::exchange(m_kept, {}));
}

void ResultWindow::closeEvent(QCloseEvent *event)
{
    // The event is accepted by default, so the window closes without a question, also during a
    // render.
    if (!m_unsaved)
        return;
    const auto answer = QMessageBox::question(this, u"保存確認"_s, u"作成したイメージを保存しますか？"_s,
                                              QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel);
    if (answer == QMessageBox::No)
        dropKept();
    // Yes closes only if the save succeeded; a cancelled file dialog keeps the window open, with
    // the picture still unsaved.
    event->setAccepted(answer == QMessageBox::No || (answer == QMessageBox::Yes && save()));
}

} // namespace qmrender
