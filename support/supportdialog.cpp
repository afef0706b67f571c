/*
 * Builds the support tool's window and fills it in two steps: the constructor puts up a waiting
 * text, and a timer has the real report made once the event loop runs. The text box is where the
 * report is kept, and an inquiry takes over what stands in it. The choice of logging is read from
 * the settings at the start and written back on acceptance.
 */
#include "support/supportdialog.h"

#include "platform/folders.h"
#include "platform/usersettings.h"
#include "support/association.h"
#include "support/inquirydialog.h"
#include "support/report.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

CSupportDeskDlg::CSupportDeskDlg() : m_report(new QPlainTextEdit), m_logging(new QCheckBox(u"ログ取得(&E)"_s))
{
    setWindowTitle(u"３ＤドミバデザイナーVE4 サポートツール"_s);
    m_report->setReadOnly(true);
    // setReadOnly sets these flags as well, so this has to follow it.
    m_report->setTextInteractionFlags(Qt::TextBrowserInteraction);
    m_logging->setChecked(storedNumber("Environment", "Logging").value_or(0));

    auto *side = new QVBoxLayout;
    const auto button = [this, side](const QString &caption, void (CSupportDeskDlg::*action)()) {
        auto *made = new QPushButton(caption);
        // An auto-default button becomes the default when it gets the focus, and Enter would then
        // press it instead of the close button.
        made->setAutoDefault(false);
        connect(made, &QPushButton::clicked, this, action);
        side->addWidget(made);
        return made;
    };
    side->addWidget(m_logging);
    button(u"情報をサポートセンターに送信(&I)..."_s, &CSupportDeskDlg::send);
    button(u"動作環境チェック(&C)..."_s, &CSupportDeskDlg::checkEnvironment);
    m_associate = button(u"Q3D関連付け(&M)..."_s, &CSupportDeskDlg::associate);
    side->addStretch();
    button(u"バージョン情報(&A)..."_s, &CSupportDeskDlg::about);
    QPushButton *close = button(u"閉じる(&X)"_s, &CSupportDeskDlg::accept);

    auto *layout = new QGridLayout(this);
    layout->addWidget(new QLabel(u"システムの情報:"_s), 0, 0);
    layout->addWidget(m_report, 1, 0);
    layout->addLayout(side, 1, 1);
    layout->setColumnStretch(0, 1);
    close->setDefault(true);
    resize(860, 560);

    // Printers and network drives can be slow to answer: the window comes first.
    m_report->setPlainText(u"しばらくお待ちください..."_s);
    // With the window as context, the call is dropped if the window is destroyed first.
    QTimer::singleShot(50, this, &CSupportDeskDlg::showReport);
}

void CSupportDeskDlg::showReport()
{
    m_report->setPlainText(FormatSystemReport());
    m_associate->setHidden(designsAreAssociated());
}

void CSupportDeskDlg::accept()
{
    setSetting("Environment", "Logging", m_logging->isChecked());
    QDialog::accept();
}

void CSupportDeskDlg::send() { CPersonalInfoDialog(m_report->toPlainText(), m_logging->isChecked(), this).exec(); }

void CSupportDeskDlg::checkEnvironment()
{
    const QString checker = findProgram(u"envcheck/QmEnvChecker"_s);
    // An empty path is never started, and a failed start gives the same message. Being detached,
    // the checker outlives this tool.
    if (checker.isEmpty() || !QProcess::startDetached(checker, {}))
        QMessageBox::warning(
            this, windowTitle(),
            u"動作チェックウィザードプログラムが見つかりませんでした。インストールをしなおしてください。"_s);
}

void CSupportDeskDlg::associate()
{
    if (QMessageBox::question(this, windowTitle(),
                              u"拡張子が「.q3d」のファイルを 3D ドミバデザイナー VE4 に関連付けますか?"_s) !=
        QMessageBox::Yes)
        return;
    m_report->setPlainText(u"しばらくお待ちください..."_s);
    // An empty result means success; otherwise it names what is missing.
    if (const QString missing = associateDesigns(); !missing.isEmpty())
        QMessageBox::critical(
            this, u"q3dファイルの関連付け"_s,
            u"拡張子の関連付けに失敗しました。\n\n拡張子の関連付けに必要なモジュールが見つかりません。 (%1)\n"_s.arg(
                missing));
    // Needed after a failure too, as the waiting text has taken the report's place.
    showReport();
}

void CSupportDeskDlg::about() { QMessageBox::about(this, u"バージョン情報"_s, u"ドミバデザイナー サポートツール"_s); }
