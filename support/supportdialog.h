#pragma once
#include <QDialog>

class QCheckBox;
class QPlainTextEdit;

/// The support tool's window: the system report and what can be done about it.
class CSupportDeskDlg : public QDialog
{
public:
    CSupportDeskDlg();
    /// Only the close button keeps the choice of logging.
    void accept() override;

private:
    void showReport();
    void send();
    void checkEnvironment();
    void associate();
    void about();

    QPlainTextEdit *m_report;
    QCheckBox *m_logging;
    QPushButton *m_associate;
};
