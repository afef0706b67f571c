#include "main/walk/video.h"

#include "companions/videoprofile.h"
#include "engine/motion.h"
#include "engine/scene.h"
#include "engine/snapshot.h"
#include "engine/video.h"
#include "main/core/palettepages.h"
#include "main/core/placement.h"
#include "main/core/viewgesture.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/mainwindow/statusbar.h"
#include "main/uistate/modeset.h"
#include "main/uistate/uictl.h"
#include "main/views/actionview.h"
#include "main/views/displaymodes.h"
#include "main/walk/paths.h"
#include "main/walk/playback.h"
#include "main/walk/rotation.h"
#include "main/walk/walking.h"
#include "platform/folders.h"
#include "platform/replacedfile.h"
#include "platform/stayawake.h"
#include "platform/threads.h"

#include <QtWidgets>
#include <thread>

using namespace Qt::StringLiterals;

namespace Walk
{
namespace
{

bool isWmv(const VideoOrder &order) { return order.file.endsWith(u".wmv", Qt::CaseInsensitive); }

/// The handle of the recording, negative when it cannot be opened.
int BeginVideoRecording(const VideoOrder &order, const QString &file, QWidget *owner)
{
    const QSize size = order.size;
    if (!isWmv(order))
        return Qmi_BeginAVIRecording(file, size.width(), size.height(), order.framesPerSecond);
    const QString folder = userDataFolder() + u"/wmv"_s, profile = folder + u"/user.prx"_s;
    QDir().mkpath(folder);
    if (QFile standard(dataFolder() + u"/default.prx"_s); !QFile::exists(profile) && standard.open(QIODevice::ReadOnly))
        replaceFile(profile, standard.readAll());
    if (QmWMProf_GetProfile(profile, size, order.framesPerSecond, order.bitRate, owner) < 0)
        return -1;
    return Qmi_BeginWMVRecording(file, size.width(), size.height(), order.framesPerSecond, profile);
}

/// Writes the frames while it is open, and shows the latest. Accepted after the last one or a failure.
class AVIOutputForm : public QDialog
{
public:
    AVIOutputForm(QWidget *owner, const VideoOrder &order, int handle)
        : QDialog(owner), m_order(order), m_handle(handle),
          m_count(std::max(int(std::nearbyint((order.end - order.start) * order.framesPerSecond)), 1))
    {
        setWindowTitle(u"動画ファイル出力"_s);
        m_picture->setFixedSize(order.size.scaled(480, 300, Qt::KeepAspectRatio));
        m_progress->setRange(0, m_count);
        m_progress->setTextVisible(false);
        m_progress->setMinimumWidth(320);
        auto *buttons = new QDialogButtonBox(QDialogButtonBox::Cancel);
        buttons->button(QDialogButtonBox::Cancel)->setAutoDefault(false); // a second Enter must not end it
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        auto *column = new QVBoxLayout(this);
        column->setSizeConstraint(QLayout::SetFixedSize);
        column->addWidget(m_picture, 0, Qt::AlignHCenter);
        column->addWidget(m_progress);
        column->addWidget(m_text);
        column->addWidget(buttons);
        m_clock.start();
        QTimer::singleShot(0, this, &AVIOutputForm::drawFrame);
    }

    int written() const { return m_frame; }
    bool isWhole() const { return m_frame == m_count; }

private:
    void drawFrame()
    {
        if (!isVisible()) // cancelled before the first one
            return;
        // The panes keep their camera, and so have nothing to draw meanwhile.
        const Camera own = cameraOf();
        Qmi_SetProjectionMode(CurrentView, 0, PerspectiveView);
        applyPathTime(m_order.lead, m_order.start + double(m_frame) / m_order.framesPerSecond, m_frame == 0);
        RX_MAIN::SetWallDisplayAttributes();
        const PictureSnapshot snapshot(PanePerspective, m_order.size, {}, m_drawn ? &*m_drawn : nullptr);
        setCamera(own);
        if (std::exchange(m_drawn, snapshot) == snapshot) { // the visitor stands still
            QMetaObject::invokeMethod(this, [this] { take(m_latest); }, Qt::QueuedConnection);
            return;
        }
        m_worker = startThread([this, snapshot](std::stop_token stop) {
            const QImage picture = snapshot.render(stop);
            QMetaObject::invokeMethod(this, [this, picture] { take(picture); }, Qt::QueuedConnection);
        });
    }

    void take(const QImage &picture)
    {
        if (!isVisible())
            return;
        m_latest = picture;
        if (writeVideoFrame(m_handle, picture, m_frame) < 0 || ++m_frame == m_count)
            return accept();
        drawFrame();
        m_progress->setValue(m_frame);
        m_text->setText(u"%1/%2フレーム"_s.arg(m_frame).arg(m_count) + timeLeft());
        MainWindow::instance()->status().setText(StatusPanel::Message,
                                                 u"ビデオ出力中 [%1] %2/%3フレーム   (ESC で中断)"_s.arg(
                                                     m_order.file, QString::number(m_frame), QString::number(m_count)));
        if (!m_sinceShown.isValid() || m_sinceShown.elapsed() > 250) {
            m_sinceShown.start();
            QPixmap small = QPixmap::fromImage(picture.scaled(m_picture->size() * devicePixelRatioF(),
                                                              Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
            small.setDevicePixelRatio(devicePixelRatioF());
            m_picture->setPixmap(small);
        }
    }

    /// Empty until it can be told.
    QString timeLeft() const
    {
        constexpr double Sure = 3;
        const double passed = double(m_clock.elapsed()) / 1000, left = passed / m_frame * (m_count - m_frame);
        if (passed < Sure)
            return {};
        return left > 90 ? u"　残り 約%1分"_s.arg(qRound(left / 60))
                         : u"　残り 約%1秒"_s.arg(std::max(qRound(left / 5) * 5, 5));
    }

    const VideoOrder m_order;
    const int m_handle, m_count;
    int m_frame = 0;
    std::optional<PictureSnapshot> m_drawn; // for the latest picture
    QImage m_latest;
    QLabel *m_picture = new QLabel, *m_text = new QLabel(u"準備しています"_s);
    QProgressBar *m_progress = new QProgressBar;
    QElapsedTimer m_clock, m_sinceShown;
    std::jthread m_worker; // the last member: it is stopped first
};

void report(MainWindow &window, VideoResult result, const QString &file)
{
    const QString done = u"ビデオ出力が終了しました。"_s;
    RX_UICTL::ShowStatusMessage(result == VideoResult::Written ? done : u"ビデオ出力を中断しました。"_s);
    if (result == VideoResult::Written)
        QMessageBox::information(&window, u"確認"_s, done);
    else if (result == VideoResult::NotOpened)
        QMessageBox::warning(&window, u"確認"_s,
                             u"「%1」を作成できません。\n保存先のフォルダーを確認してください。"_s.arg(file));
    else if (result == VideoResult::NotWritten)
        QMessageBox::warning(&window, u"確認"_s,
                             u"「%1」に書き込めませんでした。\nディスクの空き容量を確認してください。"_s.arg(file));
}

void outputVideo(MainWindow &window)
{
    if (!window.panes().isShown(PanePerspective)) {
        QMessageBox::critical(&window, u"確認"_s, u"パース図が表示されていないのでビデオ出力できません。"_s);
        return;
    }
    if (paletteType() == PaletteKind::Sunlight)
        returnToLibraryPalette();
    stopRotation();
    viewGesture().finish();
    emit events().cancelViewInputModes();
    PRT_ALOC::EndAllocation();
    const MainMode former = g_MainMode;
    RX_UICTL::ChangeMode(ModeVideoOutput);
    RX_MAIN::ShowCommandGuide("AviOutput");
    renewRoundPath();
    VideoOrder offer;
    offer.lead = currentPath();
    offer.size = window.panes().pane(PanePerspective)->size();
    const std::optional<VideoOrder> order = Etc_File::ShowVideoOutputDialog(&window, offer);
    if (order)
        report(window, writeVideo(&window, *order), order->file);
    else
        RX_UICTL::ShowStatusMessage({});
    RX_UICTL::ChangeMode(former);
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    actions.on("AVIOutputMenu", [&window] { outputVideo(window); });
});

} // namespace

VideoResult writeVideo(QWidget *owner, const VideoOrder &order)
{
    ReplacedFile film(order.file);
    const int handle = film.state() == WriteResult::Done ? BeginVideoRecording(order, film.name(), owner) : -1;
    if (handle < 0)
        return VideoResult::NotOpened;

    const StayAwake awake(u"ビデオ出力中"_s);
    ActionView::SwitchActionView(false, 0, true);
    Qmi_SetPanning(0, 0);
    AVIOutputForm form(owner, order, handle);
    const bool cancelled = form.exec() == QDialog::Rejected;
    const bool closed = (isWmv(order) ? Qmi_EndWMVRecording(handle) : Qmi_EndAVIRecording(handle)) >= 0;
    Qmi_StopAction(0);
    Qmi_SetPartsDisp(-1, -1);
    Qmi_CheckProfile();
    ActionView::SwitchActionView(!isWalking(), 0, true);
    RX_MAIN::RedrawAllPanes();

    if (cancelled) {
        if (closed && form.written() > 0 && !QFile::exists(order.file))
            film.putInPlace();
        return VideoResult::Cancelled;
    }
    return form.isWhole() && closed && film.putInPlace() == WriteResult::Done ? VideoResult::Written
                                                                              : VideoResult::NotWritten;
}

} // namespace Walk
