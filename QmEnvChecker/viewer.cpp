/*
 * Shows the sample picture of a test beside the one this computer draws, and reports to the
 * checker. runViewer first takes the name under which messages arrive, then lets start read the
 * order and prepare engine, sample and model. If that fails, the code goes to the result file and
 * the run ends without the window. Otherwise the window is shown, and OnReportResult writes and
 * sends the success from the event loop.
 */
#include "QmEnvChecker/viewer.h"

#include "engine/options.h"
#include "engine/pictures.h"
#include "panes/paneview.h"
#include "platform/folders.h"
#include "platform/inifile.h"
#include "platform/messages.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
constexpr int Separator = 2;

QString ReadViewerTitle()
{
    const QString title = IniFile(programFolder() + u"/QmEnvSettings.ini"_s).text(u"Settings"_s, u"ViewerTitle"_s);
    return title.isEmpty() ? u"ドミバデザイナー動作チェック"_s : title;
}

void addCaption(QWidget *picture, const QString &text)
{
    auto *caption = new QLabel(text, picture);
    caption->setAutoFillBackground(true);
    caption->setBackgroundRole(QPalette::Base);
    caption->setForegroundRole(QPalette::Text);
    caption->setContentsMargins(8, 2, 8, 2);
}

std::unique_ptr<QWidget> ShowSplash()
{
    auto splash = std::make_unique<QLabel>(u"起動中です"_s, nullptr, Qt::SplashScreen | Qt::WindowStaysOnTopHint);
    splash->setWindowTitle(u"動作チェック"_s);
    splash->setAlignment(Qt::AlignCenter);
    splash->resize(220, 70);
    splash->move(splash->screen()->geometry().center() - splash->rect().center());
    splash->show();
    // The event loop does not run until exec, so without this the splash would not be painted
    // while start is working.
    QCoreApplication::processEvents();
    return splash;
}
} // namespace

CQmEnvViewerDlg::CQmEnvViewerDlg()
    : m_sample(new QLabel(this)), m_pane(std::make_unique<PaneView>(PanePerspective, this))
{
    setWindowTitle(ReadViewerTitle());
    setAttribute(Qt::WA_ShowWithoutActivating); // the checker asks the question
    setBackgroundRole(QPalette::WindowText);    // seen as the line between the pictures
    setAutoFillBackground(true);
    m_sample->setScaledContents(true);
    addCaption(m_sample, u"見本"_s);
    addCaption(m_pane.get(), u"このコンピューターでの表示"_s);
}

// Defined here because the header only declares PaneView, and its unique_ptr needs the whole type
// to delete it.
CQmEnvViewerDlg::~CQmEnvViewerDlg() = default;

TestResult CQmEnvViewerDlg::start(const QString &orderFile)
{
    m_test = TestPatternIni::read(orderFile);
    m_log.Open(m_test.LogFile, RunLog::Append);
    m_log.Write(QString(35, u'-'));
    const TestResult result = prepare();
    if (result != TestShown) {
        WriteResultFile(result);
        m_log.Write(u"起動中のエラー終了。 結果コード: %1"_s.arg(result));
    }
    return result;
}

TestResult CQmEnvViewerDlg::prepare()
{
    if (!QFileInfo(m_test.BmpFile).isFile() || !QFileInfo(m_test.Q3dFile).isFile()) {
        m_log.Write(u"表示すべきbmp or q3dファイルが見つからない"_s);
        return TestFilesMissing;
    }
    m_log.Write(u"設定ファイルのロード終了"_s);
    // Gives the pane its size before the engine gets hold of it.
    LayoutPanes();
    m_engine.SetOptions(m_test.flags);
    if (!m_engine.Initialize(m_pane.get()))
        return TestEngineFailed;
    m_log.Write(u"エンジン初期化終了"_s);
    m_sample->setPixmap(QPixmap::fromImage(readPicture(m_test.BmpFile)));
    m_log.Write(u"サンプルビットマップのロード終了"_s);
    const bool opened = m_engine.OpenModelFile(m_test.Q3dFile, m_test.DivMode, m_test.DivSize);
    m_log.Write(u"q3dファイルのロード終了"_s);
    if (!opened)
        return TestModelFailed;
    m_log.Write(u"ファイル読込み終了"_s);
    m_log.Write(u"初期処理終了"_s);
    return TestShown;
}

void CQmEnvViewerDlg::LayoutPanes()
{
    m_sample->setGeometry(0, 0, TestPictureSize, TestPictureSize);
    // The sample covers x from 0 to 319 and the pane begins at 322; the window's background shows
    // in the 2 pixels between.
    m_pane->setGeometry(m_sample->geometry().translated(TestPictureSize + Separator, 0));
    setFixedSize(2 * TestPictureSize + Separator, TestPictureSize);

    constexpr int titleBar = 32; // not known before the window is shown
    const QRect area = screen()->availableGeometry();
    const int lowest = area.bottom() - height() - titleBar;
    // Centres the window in the space below the checker, but never lower than fits. With an area
    // of 1920 x 1040, lowest is 1039 - 320 - 32 = 687. A checker that ends at 400 gives (687 +
    // 400) / 2 = 543; one that ends at 900 would give 793, so 687 is taken.
    move(area.center().x() - width() / 2, std::min(lowest, (lowest + m_test.CheckerBottom) / 2));
}

void CQmEnvViewerDlg::OnReportResult()
{
    // The file is written before the message goes out, so a checker that gets the message can
    // already read the result.
    WriteResultFile(TestShown);
    sendMessage(checkerName(m_test.hwnd), ViewerStarted, QByteArray::number(TestShown));
}

void CQmEnvViewerDlg::WriteResultFile(TestResult result)
{
    if (writeResult(m_test.ResultFile, result))
        m_log.Write(u"結果ファイルに処理結果を保存終了 Code=%1"_s.arg(result));
}

int CQmEnvViewerDlg::answer(quint32 kind, const QByteArray &content)
{
    if (kind == CloseViewer) {
        // Runs only after answer has returned, so the message is dealt with before the dialog
        // closes. Content that is empty or no number gives 0, and then nobody is told.
        QTimer::singleShot(0, this, [this, asker = content.toInt()] {
            if (asker != 0)
                sendMessage(checkerName(asker), ViewerClosed, {});
            accept();
        });
    } else if (kind == ViewerToFront) {
        raise();
        activateWindow();
    }
    return 0;
}

int runViewer(const QString &orderFile)
{
    // Read here just for hwnd, since the name must be taken before start, which reads the file
    // again.
    const QString name = viewerName(TestPatternIni::read(orderFile).hwnd);
    CQmEnvViewerDlg viewer;
    // Declared after the viewer and so destroyed before it; a message can't reach a viewer that is
    // gone.
    const MessageReceiver receiver(name, std::bind_front(&CQmEnvViewerDlg::answer, &viewer));
    if (!receiver.isListening()) {
        sendMessage(name, ViewerToFront, {});
        return TestShown;
    }
    auto splash = ShowSplash();
    if (const TestResult result = viewer.start(orderFile); result != TestShown)
        return result;
    viewer.show();
    splash.reset();
    QTimer::singleShot(0, &viewer, &CQmEnvViewerDlg::OnReportResult); // once, while Qt may show a window twice
    viewer.exec();
    return TestShown;
}
