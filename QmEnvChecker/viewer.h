#pragma once
#include "QmEnvChecker/qmif.h"

#include <QDialog>

class PaneView;
class QLabel;

/// The sample of a test beside what this machine draws of the test's model.
class CQmEnvViewerDlg : public QDialog
{
public:
    CQmEnvViewerDlg();
    ~CQmEnvViewerDlg() override;

    /// Prepares the ordered test. A failure is in the result file then; success gets there by `OnReportResult`.
    TestResult start(const QString &orderFile);
    /// Takes a `TestMessage`.
    int answer(quint32 kind, const QByteArray &content);
    /// Tells the checker that the test is on the screen.
    void OnReportResult();

private:
    TestResult prepare();
    void LayoutPanes();
    void WriteResultFile(TestResult result);

    TestPatternIni m_test;
    RunLog m_log;
    CQmIf m_engine{m_log};
    QLabel *m_sample;
    std::unique_ptr<PaneView> m_pane; // ends before the engine
};

/// The viewer's whole run; gives the `TestResult`. A checker's second viewer only brings its first to the front.
int runViewer(const QString &orderFile);
