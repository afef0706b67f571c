#include "catalog/windows/progressdialog.h"

using namespace Qt::StringLiterals;

qdProgressDialog::qdProgressDialog(QWidget *owner, const QString &text, int percent)
    : ProgressBox(owner, u"実行中・・・"_s, text)
{
    progress.step(percent, text);
    onCancel = [this] { progress.cancelled = true; };
}

void qdProgressDialog::showState()
{
    const Progress::State state = progress.state();
    setText(state.text);
    setPercent(state.percent > 0 ? state.percent : -1);
    if (m_detailed)
        setDetail(state.detail);
}

bool qdProgressDialog::goOn()
{
    showState();
    return ProgressBox::goOn();
}

void qdProgressDialog::run(const std::function<void()> &work)
{
    ProgressBox::run(work, [this] { showState(); });
}

HttpProgress qdProgressDialog::watchingTransfer()
{
    if (isSilent())
        return {};
    showState();
    appear();
    return [this](qint64, qint64) {
        showState();
        return !isCancelled();
    };
}

qdProgressDialog2::qdProgressDialog2(QWidget *owner, const QString &text, int percent)
    : qdProgressDialog(owner, text, percent)
{
    m_detailed = true;
    if (!owner)
        setWindowTitle(u"パーツ・テクスチャ 検索中"_s);
}
