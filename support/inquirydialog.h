#pragma once
#include <QDialog>

class QCheckBox;
class QLineEdit;
class QPlainTextEdit;

/// Asks for the user's name and message and hands the inquiry to the mail program. When that fails, it stays open.
class CPersonalInfoDialog : public QDialog
{
public:
    CPersonalInfoDialog(const QString &report, bool withLogs, QWidget *parent = nullptr);
    void accept() override;

private:
    bool check(QWidget *field, const QString &text);

    const QString m_report;
    QLineEdit *m_familyName, *m_givenName;
    QPlainTextEdit *m_message;
    QCheckBox *m_withLogs, *m_withCapture;
};
