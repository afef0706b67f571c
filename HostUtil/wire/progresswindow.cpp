#include "HostUtil/wire/progresswindow.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

class CProgressThreadDlg : public QDialog
{
public:
    CProgressThreadDlg()
    {
        setWindowTitle(u"隠線消去中です…"_s);
        setWindowModality(Qt::ApplicationModal);
        m_text->setAlignment(Qt::AlignCenter);
        m_bar->setTextVisible(false);
        m_bar->setMinimumWidth(340);
        connect(m_cancel, &QPushButton::clicked, this, &QDialog::reject);
        auto *column = new QVBoxLayout(this);
        column->setSizeConstraint(QLayout::SetFixedSize);
        column->addWidget(m_text);
        column->addWidget(m_bar);
        column->addWidget(m_cancel, 0, Qt::AlignHCenter);
        setProgress(0, 100);
    }

    bool isCancelled() const { return !m_cancel->isEnabled(); }

    void setProgress(int done, int total)
    {
        if (isCancelled())
            return;
        const int percent = total > 0 ? int(qint64(done) * 100 / total) : 0;
        m_bar->setValue(percent);
        m_text->setText(QString::number(percent) + u" %"_s);
    }

    /// The window stays until the work has ended.
    void reject() override
    {
        m_cancel->setEnabled(false);
        m_bar->setEnabled(false);
        m_text->setText(u"キャンセルしています…"_s);
        repaint();
    }

private:
    QLabel *m_text = new QLabel;
    QProgressBar *m_bar = new QProgressBar;
    QPushButton *m_cancel = new QPushButton(u"キャンセル"_s);
};

bool BeginProgressThreadVB(ProgressWindow &window)
{
    if (!qobject_cast<QApplication *>(QCoreApplication::instance()) || QThread::currentThread() != qApp->thread())
        return false;
    window = std::make_shared<CProgressThreadDlg>();
    return true;
}

bool ShowProgressThreadVB(const ProgressWindow &window)
{
    if (window)
        window->show();
    return window != nullptr;
}

void EndProgressThreadVB(ProgressWindow &window) { window.reset(); }

bool QMWireCallBackVB(const ProgressWindow &window, int done, int total)
{
    if (!window)
        return false;
    window->setProgress(done, total);
    QCoreApplication::processEvents(window->isVisible() ? QEventLoop::AllEvents : QEventLoop::ExcludeUserInputEvents);
    return !window->isCancelled();
}
