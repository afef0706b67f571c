/*
 * Leads the user through the display tests, one viewer process at a time. `startTest` writes an
 * order file and starts the viewer, whose message then unlocks the answers. An answer is only
 * recorded and the viewer asked to close; it is the end of that process that leads to the next
 * test or to the summary. So a viewer that fails or is closed by hand moves the sequence on in the
 * same way.
 */
#include "QmEnvChecker/checker.h"

#include "QmEnvChecker/samples.h"
#include "platform/folders.h"
#include "platform/library.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
const QString Alike = u"正常"_s, Unlike = u"見本と異なる"_s, ResultName = u"result.ini"_s;

// For a test whose viewer ended before the user answered. Any result not listed counts as a viewer
// that could not be started.
QString verdictWithoutAnswer(int result)
{
    switch (result) {
    case TestShown:
        return u"未確認"_s;
    case TestFilesMissing:
        return u"テスト用のファイルがありません"_s;
    case TestEngineFailed:
        return u"描画を開始できません"_s;
    case TestModelFailed:
        return u"テスト用のモデルを開けません"_s;
    default:
        return u"表示プログラムを起動できません"_s;
    }
}
} // namespace

// The process id goes into the names of both message receivers, so two running checkers do not get
// each other's messages. `m_number` must stay declared before `m_receiver`, which uses it.
Checker::Checker()
    : m_number(int(QCoreApplication::applicationPid())),
      m_receiver(checkerName(m_number), [this](quint32 kind, const QByteArray &) { return answer(kind); }),
      m_text(new QLabel), m_buttons(new QDialogButtonBox)
{
    using enum QDialogButtonBox::StandardButton;
    setWindowTitle(u"動作環境チェック"_s);
    m_text->setWordWrap(true);
    m_text->setAlignment(Qt::AlignTop);
    connect(m_buttons->addButton(Yes), &QPushButton::clicked, this, [this] { judge(Alike); });
    connect(m_buttons->addButton(No), &QPushButton::clicked, this, [this] { judge(Unlike); });
    connect(m_buttons->addButton(Close), &QPushButton::clicked, this, &QDialog::reject);
    connect(&m_viewer, &ChildProcess::ended, this, &Checker::viewerEnded);

    auto *layout = new QVBoxLayout(this);
    layout->addWidget(m_text, 1);
    layout->addWidget(m_buttons);
    resize(2 * TestPictureSize, 190);
    const QRect area = screen()->availableGeometry();
    // Leaves room below for the viewer. In an area of 1080 rows from 0 the centre is 539 and the
    // top 219; in one of 600 rows, 299 - 320 is negative and the top edge is used.
    move(area.center().x() - width() / 2, std::max(area.top(), area.center().y() - 320));
    startTest();
}

void Checker::offerAnswers(bool on)
{
    for (const auto button : {QDialogButtonBox::Yes, QDialogButtonBox::No})
        m_buttons->button(button)->setEnabled(on);
    if (on)
        m_buttons->button(QDialogButtonBox::Yes)->setFocus();
}

void Checker::startTest()
{
    const DisplayTest &test = displayTests()[m_test];
    // Name and hint go in with one call, so that a percent sign in the name is not taken for a
    // place to fill.
    m_text->setText(u"<b>%1 / %2　%3</b><p>下のウィンドウの左は見本、右はこのコンピューターでの表示です。<br>"
                    "%4は、同じように見えますか？</p>"_s.arg(m_test + 1)
                        .arg(displayTests().size())
                        .arg(test.name, test.lookAt));
    offerAnswers(false);

    const QDir samples(generatedFolder() + u"/envcheck"_s);
    const TestPatternIni order{.BmpFile = samples.filePath(test.sampleFile),
                               .Q3dFile = samples.filePath(TestModelFile),
                               .ResultFile = m_folder.filePath(ResultName),
                               .LogFile = userDataFolder() + u"/envcheck_<DATE>.log"_s,
                               .flags = test.flags,
                               .hwnd = m_number,
                               .CheckerBottom = frameGeometry().bottom()};
    const QString orderFile = m_folder.filePath(u"order.ini"_s);
    // All tests share this path. A result left from the previous test would be read as this one's
    // if the viewer ended without writing any.
    QFile::remove(order.ResultFile);
    order.write(orderFile);
    m_viewer.start(0, findProgram(ViewerProgram), {orderFile});
}

int Checker::answer(quint32 kind)
{
    if (kind == ViewerStarted) {
        m_viewerIsUp = true;
        offerAnswers(true);
        // The viewer's new window may have taken the keyboard.
        activateWindow();
    }
    return 0;
}

void Checker::judge(const QString &verdict)
{
    // Recorded before the viewer is asked to close, since `viewerEnded` looks for it. Locking the
    // buttons prevents a second verdict for the same test.
    m_verdicts += verdict;
    offerAnswers(false);
    sendMessage(viewerName(m_number), CloseViewer, QByteArray::number(m_number));
}

void Checker::viewerEnded()
{
    m_viewerIsUp = false;
    if (m_ended)
        return;
    // Keeps exactly one verdict for each test: at index 2, two verdicts mean that this test has
    // none yet, three that it was answered.
    if (size_t(m_verdicts.size()) == m_test)
        m_verdicts += verdictWithoutAnswer(readResult(m_folder.filePath(ResultName)));
    if (++m_test < displayTests().size())
        startTest();
    else
        sumUp();
}

void Checker::sumUp()
{
    QStringList lines;
    // The number of lines so far is the index of the current test, as it is read before the line
    // is appended.
    for (const DisplayTest &test : displayTests())
        lines += test.name + u"： "_s + m_verdicts[lines.size()];
    const QString sum = m_verdicts.count(Alike) == m_verdicts.size()
                            ? u"このコンピューターでは、すべて正しく表示できます。"_s
                            : u"正しい表示を確認できない項目がありました。サポートツールからお問い合わせください。"_s;
    m_text->setText(u"<b>%1</b><p>%2</p>"_s.arg(sum, lines.join(u"<br>")));
    for (const auto button : {QDialogButtonBox::Yes, QDialogButtonBox::No})
        m_buttons->button(button)->hide();
}

void Checker::done(int result)
{
    // Set first, so that the viewer's end does not start another test while the dialog closes.
    m_ended = true;
    if (m_viewerIsUp)
        sendMessage(viewerName(m_number), CloseViewer, {});
    QDialog::done(result);
}
