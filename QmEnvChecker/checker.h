#pragma once
#include "platform/childprocess.h"
#include "platform/messages.h"

#include <QDialog>
#include <QTemporaryDir>

class QDialogButtonBox;
class QLabel;

/// Starts the viewer for one test after the other, asks whether its two pictures look alike, and sums up.
class Checker : public QDialog
{
public:
    Checker();
    void done(int result) override;

private:
    void startTest();
    int answer(quint32 kind);
    void judge(const QString &verdict);
    void viewerEnded();
    void sumUp();
    void offerAnswers(bool on);

    const int m_number;
    QTemporaryDir m_folder;
    MessageReceiver m_receiver;
    ChildProcess m_viewer;
    bool m_viewerIsUp = false, m_ended = false;
    size_t m_test = 0;
    QStringList m_verdicts; // of the tests so far
    QLabel *m_text;
    QDialogButtonBox *m_buttons;
};
